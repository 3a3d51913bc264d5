import { type ComponentProps, type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { Group, Panel, Separator } from 'react-resizable-panels'
import { cn } from './cn.ts'

export interface ResizablePanelGroupProps extends ComponentProps<typeof Group> {
  /** Another name for `orientation`. */
  direction?: 'horizontal' | 'vertical'
}

export function ResizablePanelGroup({
  direction,
  orientation = direction,
  ...props
}: ResizablePanelGroupProps) {
  return <Group data-slot="resizable-panel-group" orientation={orientation} {...props} />
}

/** Sizes given as numbers are pixels, as texts per cent of the group. */
export function ResizablePanel(props: ComponentProps<typeof Panel>) {
  return <Panel data-slot="resizable-panel" {...props} />
}

/** A line one pixel wide; the kit around it makes the part that can be grabbed wider. */
export function ResizableHandle({ className, ...props }: ComponentProps<typeof Separator>) {
  return (
    <Separator
      data-slot="resizable-handle"
      aria-label="Resize"
      className={cn(
        'relative shrink-0 bg-border outline-none transition-colors duration-100',
        'aria-[orientation=horizontal]:h-px aria-[orientation=vertical]:w-px',
        'after:absolute after:inset-0 after:transition-colors aria-[orientation=horizontal]:after:-inset-y-px aria-[orientation=vertical]:after:-inset-x-px',
        'hover:after:bg-ring/60 focus-visible:after:bg-ring data-[separator=active]:after:bg-ring data-[separator=hover]:after:bg-ring/60',
        className,
      )}
      {...props}
    />
  )
}

const edges = {
  top: { className: 'inset-x-0 top-0 h-1.5 -translate-y-1/2 cursor-row-resize', vertical: true, sign: -1 },
  right: { className: 'inset-y-0 right-0 w-1.5 translate-x-1/2 cursor-col-resize', vertical: false, sign: 1 },
  bottom: {
    className: 'inset-x-0 bottom-0 h-1.5 translate-y-1/2 cursor-row-resize',
    vertical: true,
    sign: 1,
  },
  left: { className: 'inset-y-0 left-0 w-1.5 -translate-x-1/2 cursor-col-resize', vertical: false, sign: -1 },
}

const KEYBOARD_STEP_PX = 16

export interface ResizableEdgeHandleProps extends Omit<ComponentProps<'div'>, 'onChange'> {
  /** The edge of the surrounding box that moves. The box must be the positioning reference. */
  edge?: keyof typeof edges
  max?: number
  min?: number
  /** Width or height of the box in pixels. */
  value?: number
  onValueChange?: (size: number) => void
  /** Once a drag or a key press is over: the moment to store the size. */
  onValueCommit?: (size: number) => void
}

/** Lets the user set the size of one box that is in no panel group, such as a side panel. */
export function ResizableEdgeHandle({
  className,
  edge = 'right',
  max = Number.POSITIVE_INFINITY,
  min = 0,
  onValueChange,
  onValueCommit,
  value = 0,
  ...props
}: ResizableEdgeHandleProps) {
  const drag = useRef<{ from: number; size: number; latest: number } | null>(null)
  const { className: edgeClass, sign, vertical } = edges[edge]
  const within = (size: number) => Math.round(Math.min(max, Math.max(min, size)))

  function startDrag(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0) return
    event.preventDefault()
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { from: vertical ? event.clientY : event.clientX, size: value, latest: value }
  }

  function moveDrag(event: PointerEvent<HTMLDivElement>) {
    if (!drag.current) return
    const moved = (vertical ? event.clientY : event.clientX) - drag.current.from
    drag.current.latest = within(drag.current.size + sign * moved)
    onValueChange?.(drag.current.latest)
  }

  function endDrag() {
    if (!drag.current) return
    const { latest } = drag.current
    drag.current = null
    onValueCommit?.(latest)
  }

  function resizeByKey(event: KeyboardEvent<HTMLDivElement>) {
    const [shrink, grow] = vertical ? ['ArrowUp', 'ArrowDown'] : ['ArrowLeft', 'ArrowRight']
    const direction = event.key === grow ? 1 : event.key === shrink ? -1 : 0
    if (direction === 0) return
    event.preventDefault()
    const size = within(value + direction * sign * KEYBOARD_STEP_PX)
    onValueChange?.(size)
    onValueCommit?.(size)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be focused and moved
    <div
      data-slot="resizable-edge-handle"
      role="separator"
      tabIndex={0}
      aria-label="Resize"
      aria-orientation={vertical ? 'horizontal' : 'vertical'}
      aria-valuemax={Number.isFinite(max) ? max : undefined}
      aria-valuemin={min}
      aria-valuenow={value}
      className={cn(
        'absolute z-10 touch-none outline-none transition-colors duration-100 hover:bg-ring/40 focus-visible:bg-ring active:bg-ring/60',
        edgeClass,
        className,
      )}
      onKeyDown={resizeByKey}
      onLostPointerCapture={endDrag}
      onPointerDown={startDrag}
      onPointerMove={moveDrag}
      {...props}
    />
  )
}
