import {
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
  type PointerEvent,
  type SyntheticEvent,
  useEffect,
  useRef,
} from 'react'
import type { Editor, TLShape } from 'tldraw'
import { keptFromCanvas } from './EmbeddedShapeFullScreen.tsx'
import { consumeCanvasEvent, moveEmbeddedShape } from './move-embedded-shape.ts'
import type { EmbeddedShapeState } from './use-embedded-shape.ts'

/** Handlers for the box of a document or table: what is done in it belongs to it, and not to the canvas around it. */

const TEXT_FIELDS = 'input, textarea, select, [contenteditable="true"], [role="textbox"]'

export interface SurfaceInputOptions {
  editor: Editor
  shape: Pick<TLShape, 'id'>
  state: Pick<EmbeddedShapeState, 'activate' | 'expanded' | 'isActive' | 'stopEditing'>
  /** What has presses of its own. The rest of the surface is a handle that the shape is moved by. */
  interactive: string
  /** Something in the surface is selected that Delete would remove there. */
  ownsDelete?: (target: Element) => boolean
}

export function useSurfaceInput(options: SurfaceInputOptions) {
  const { editor, shape, state } = options
  const cancelMove = useRef<() => void>(undefined)
  useEffect(() => () => cancelMove.current?.(), [])

  const mark = (event: SyntheticEvent) => editor.markEventAsHandled(event)
  const stop = (event: ClipboardEvent | KeyboardEvent) => {
    mark(event)
    event.stopPropagation()
  }
  const press = (event: PointerEvent) => {
    mark(event)
    if (event.button !== 0 || !state.isActive) return
    const isInUse = state.activate({ selectShape: true })
    if (state.expanded || !isInUse || !isBackground(event, options.interactive)) return
    cancelMove.current?.()
    cancelMove.current = moveEmbeddedShape({ editor, event, shape })
  }
  const pressKey = (event: KeyboardEvent) => {
    mark(event)
    const isDelete = event.key === 'Delete' || event.key === 'Backspace'
    if (!isDelete || state.expanded || !(event.target instanceof Element)) return
    // In a menu, too, nobody means the shape.
    if (!event.currentTarget.contains(event.target) || event.target.closest(TEXT_FIELDS)) return
    if (options.ownsDelete?.(event.target)) return
    consumeCanvasEvent(editor, event)
    editor.markHistoryStoppingPoint('delete')
    editor.deleteShapes(editor.getSelectedShapeIds())
  }
  const leaveByEscape = (event: KeyboardEvent) => {
    const isFree = event.key === 'Escape' && !event.defaultPrevented && !event.nativeEvent.isComposing
    if (!isFree || state.expanded || !event.currentTarget.contains(event.target as Node)) return
    event.preventDefault()
    state.stopEditing()
  }
  return {
    ...keptFromCanvas(editor),
    onCopy: stop,
    onCut: stop,
    onDragOverCapture: markDrag(editor),
    onDropCapture: markDrag(editor),
    onFocus: () => {
      if (state.isActive) state.activate()
    },
    onKeyDown: leaveByEscape,
    onKeyDownCapture: pressKey,
    onKeyUpCapture: mark,
    onMouseDown: (event: SyntheticEvent) => {
      // A press beside the text must not take the keyboard from it.
      if (state.isActive && isBackground(event as unknown as PointerEvent, options.interactive))
        event.preventDefault()
    },
    onPaste: stop,
    onPointerDownCapture: press,
  }
}

function isBackground(event: PointerEvent, interactive: string): boolean {
  const { currentTarget, nativeEvent, target } = event
  if (!(target instanceof HTMLElement) || !currentTarget.contains(target)) return false
  return !target.closest(interactive) && !isOnScrollbar(target, nativeEvent)
}

function isOnScrollbar(element: HTMLElement, { offsetX, offsetY }: MouseEvent): boolean {
  return (
    offsetX > element.clientWidth + element.clientLeft || offsetY > element.clientHeight + element.clientTop
  )
}

/** The kit takes every drop in its box to the canvas, except those that it has sent there itself. */
function markDrag(editor: Editor) {
  return (event: DragEvent) => {
    editor.markEventAsHandled(event)
    Object.assign(event.nativeEvent, { isSpecialRedispatchedEvent: true })
  }
}
