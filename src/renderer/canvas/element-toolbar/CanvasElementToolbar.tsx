import { type ComponentProps, type KeyboardEvent, useEffect, useRef } from 'react'
import type { Editor } from 'tldraw'
import { cn } from '../../controls/cn.ts'
import { passWheelOn } from '../wheel-passthrough.ts'

export interface CanvasElementToolbarProps extends ComponentProps<'div'> {
  /** The accessible name. */
  label: string
  /** With it the wheel over the toolbar moves the canvas, as if nothing lay over it. */
  wheelPassthroughEditor?: Editor
}

/** The bar that stands over selected shapes. */
export function CanvasElementToolbar({
  className,
  label,
  wheelPassthroughEditor,
  ...props
}: CanvasElementToolbarProps) {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const editor = wheelPassthroughEditor
    return editor && passWheelOn(editor, ref.current!, () => editor.getIsFocused())
  }, [wheelPassthroughEditor])
  return (
    <div
      ref={ref}
      role="toolbar"
      aria-label={label}
      className={cn('canvas-element-toolbar', className)}
      onKeyDown={returnToCanvas}
      onMouseDown={event => {
        // Whoever presses a button goes on with the shape: Delete is meant for it.
        if (!(event.target instanceof HTMLInputElement)) event.preventDefault()
      }}
      {...props}
    />
  )
}

function returnToCanvas({ currentTarget, key, target }: KeyboardEvent<HTMLElement>): void {
  // The keys of its menus come by here, too.
  if (key !== 'Escape' || !currentTarget.contains(target as Node)) return
  currentTarget.closest<HTMLElement>('.tl-container')?.focus({ preventScroll: true })
}

/** The way into the bar for whoever works with the keyboard. */
export function focusElementToolbar(editor: Editor): void {
  editor.getContainer().querySelector<HTMLElement>('.canvas-element-toolbar button')?.focus()
}
