import {
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
  type PointerEvent,
  type SyntheticEvent,
  useCallback,
  useEffect,
  useRef,
} from 'react'
import type { Editor, TLShape } from 'tldraw'
import { canvasSessionOf } from '../../canvas-task.tsx'
import { keepUsedWheel, keptFromCanvas } from './EmbeddedShapeFullScreen.tsx'
import { consumeCanvasEvent, moveEmbeddedShape } from './move-embedded-shape.ts'
import type { EmbeddedShapeState } from './use-embedded-shape.ts'

/** Handlers for the box of a document or table: what is done in it belongs to it, and not to the canvas around it. */

/** Text fields take Delete for themselves, and on a button nobody means the shape around it. */
const OTHERS_DELETE =
  'a, button, input, textarea, select, [contenteditable="true"], [role="button"], [role="checkbox"], [role="textbox"]'

/** What lies over a surface until Escape closes it. The bar beside selected words comes back with them, so it may stay. */
const MENUS =
  ':is([role="menu"], [role="listbox"], [role="dialog"], .bn-panel, .bn-form-popover, .bn-suggestion-menu)'

export interface SurfaceInputOptions {
  editor: Editor
  shape: Pick<TLShape, 'id'>
  state: Pick<EmbeddedShapeState, 'activate' | 'expanded' | 'isActive' | 'stopEditing'>
  /** What has presses of its own. The rest of the surface is a handle that the shape is moved by. */
  interactive: string
  /** The surface takes Escape in any case, and not only for something that it closes. */
  takesEscape?: boolean
  /** Something in the surface is selected that Delete would remove there. */
  ownsDelete?: (target: Element) => boolean
}

export function useSurfaceInput(options: SurfaceInputOptions) {
  const { editor, shape, state } = options
  const cancelMove = useRef<() => void>(undefined)
  useEffect(() => () => cancelMove.current?.(), [])
  const box = useRef<HTMLElement>(null)
  const ref = useCallback((element: HTMLElement | null) => {
    box.current = element
    return keepUsedWheel(element)
  }, [])
  const { expanded, isActive } = state
  // biome-ignore lint/correctness/useExhaustiveDependencies: going into full screen and back ends the button that was pressed
  useEffect(() => {
    if (isActive && document.activeElement === document.body) box.current?.focus()
  }, [expanded, isActive])

  // A menu that Escape closes may be gone before React tells of the key, which the canvas would then take for itself.
  useEffect(() => {
    if (!isActive) return
    const keep = (event: Event) => {
      if (event.target instanceof Element && event.target.closest(MENUS)) editor.markEventAsHandled(event)
    }
    window.addEventListener('keydown', keep, true)
    return () => window.removeEventListener('keydown', keep, true)
  }, [editor, isActive])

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
    if (!event.currentTarget.contains(event.target) || event.target.closest(OTHERS_DELETE)) return
    // The surface has the keyboard only because nothing in it has, as after the last Delete took that away.
    if (!event.target.closest(options.interactive)) return
    if (options.ownsDelete?.(event.target)) return
    consumeCanvasEvent(editor, event)
    // Whoever takes it back wants all that was written. A save that fails has its own message.
    canvasSessionOf(editor)
      ?.resource.save()
      .catch(() => undefined)
    editor.markHistoryStoppingPoint('delete')
    editor.deleteShapes(editor.getSelectedShapeIds())
  }
  const leaveByEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing || state.expanded) return
    if (!event.currentTarget.contains(event.target as Node)) return
    const isTaken = options.takesEscape
      ? editor.getContainer().querySelector(MENUS) !== null
      : event.defaultPrevented
    if (isTaken) return
    event.preventDefault()
    state.stopEditing()
  }
  return {
    ...keptFromCanvas(editor),
    onCopy: stop,
    onCut: stop,
    onDragOverCapture: markDrag(editor),
    onDropCapture: markDrag(editor),
    // In its place nothing in it gets the keyboard before it is in use.
    onFocus: () => {
      if (state.expanded) state.activate()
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
    ref,
    tabIndex: -1,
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
export function markDrag(editor: Editor) {
  return (event: DragEvent) => {
    editor.markEventAsHandled(event)
    Object.assign(event.nativeEvent, { isSpecialRedispatchedEvent: true })
  }
}
