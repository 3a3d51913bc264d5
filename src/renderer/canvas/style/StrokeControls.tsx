/*
 * Offers the settings of an outline and reports each edit through its own callback, without
 * storing any of them. Which controls appear depends on the caller: width, position and join need
 * their callbacks, and the dash tabs and the join can also be switched off by flags. The width
 * button combines dragging, clicking and arrow keys, so it has to tell a drag from a click.
 */
import { useRef } from 'react'
import type { StrokeAlign, StrokeDash, StrokeJoin } from '../../../shared/canvas/shape-style.ts'
import { Tabs, TabsList, TabsTrigger } from '../../controls/tabs.tsx'
import { OptionSelect } from './OptionSelect.tsx'
import { DASH_OPTIONS, STROKE_ALIGN_OPTIONS, STROKE_JOIN_OPTIONS, shownDash } from './style-options.ts'
import { useDrag } from './use-drag.ts'

export interface StrokeControlsProps {
  align?: StrokeAlign
  /**
   * May be missing or a value that has no tab; `shownDash` then selects the solid one.
   */
  dash?: string | null
  join?: StrokeJoin
  onAlignChange?: (align: StrokeAlign) => void
  onDashChange: (dash: StrokeDash) => void
  onJoinChange?: (join: StrokeJoin) => void
  onWidthChange?: (width: number) => void
  showDash?: boolean
  showJoin?: boolean
  width?: number
}

/** How the outline runs: its dashes, width, place and corners. */
export function StrokeControls({
  align = 'center',
  dash,
  join = 'miter',
  onAlignChange,
  onDashChange,
  onJoinChange,
  onWidthChange,
  showDash = true,
  showJoin = true,
  width = 1,
}: StrokeControlsProps) {
  return (
    <>
      {showDash && (
        <Tabs value={shownDash(dash)} onValueChange={value => onDashChange(value as StrokeDash)}>
          <TabsList aria-label="Stroke style" className="w-full">
            {DASH_OPTIONS.map(({ label, value }) => (
              <TabsTrigger key={value} value={value}>
                {label}
              </TabsTrigger>
            ))}
          </TabsList>
        </Tabs>
      )}
      <div className="flex items-center gap-1.5">
        {onWidthChange && <StrokeWidth value={width} onChange={onWidthChange} />}
        {onAlignChange && (
          <OptionSelect
            label="Stroke position"
            options={STROKE_ALIGN_OPTIONS}
            value={align}
            onChange={onAlignChange}
          />
        )}
        {showJoin && onJoinChange && (
          <OptionSelect
            label="Stroke join"
            options={STROKE_JOIN_OPTIONS}
            value={join}
            onChange={onJoinChange}
          />
        )}
      </div>
    </>
  )
}

const PIXELS_PER_UNIT = 4
/**
 * In pixels. A smaller movement still counts as a click.
 */
const CLICK_TOLERANCE = 2

/** Grows when it is dragged to the right, and by one when it is pressed. */
function StrokeWidth({ onChange, value }: { onChange: (width: number) => void; value: number }) {
  // Shared by the drag and click handlers. A ref is enough, as nothing drawn depends on it.
  const hasMoved = useRef(false)
  const drag = useDrag<number>({
    onMove: (_event, { dx, start }) => {
      // Stays true when the pointer returns to where it began, so the click that ends the drag
      // adds nothing.
      if (Math.abs(dx) >= CLICK_TOLERANCE) hasMoved.current = true
      // From a start of 2, a `dx` of 10 gives 2 + 2.5 = 4.5, which rounds to 5. Dragging far left
      // stops at 0.
      onChange(Math.max(0, Math.round(start + dx / PIXELS_PER_UNIT)))
    },
    onStart: event => {
      event.preventDefault()
      hasMoved.current = false
      return value
    },
  })
  // `Number` drops trailing zeros: 1.5 becomes "1.50" and is shown as "1.5 px".
  const text = `${Number(value.toFixed(2))} px`
  return (
    <button
      type="button"
      aria-label={`Drag to adjust stroke width ${text}`}
      className="canvas-stroke-width focus-ring"
      title="Drag to adjust stroke width"
      onClick={() => {
        if (!hasMoved.current) onChange(value + 1)
      }}
      onKeyDown={event => {
        // Other keys give undefined and keep their usual effect, such as Tab moving the focus.
        const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
        if (!direction) return
        event.preventDefault()
        onChange(Math.max(0, value + direction))
      }}
      {...drag}
    >
      {text}
    </button>
  )
}
