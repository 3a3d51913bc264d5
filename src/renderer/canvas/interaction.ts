import type { Editor } from 'tldraw'

const BUSY_STATES = [
  'select.brushing',
  'select.dragging_handle',
  'select.resizing',
  'select.rotating',
  'select.scribble_brushing',
  'select.translating',
]

/** While the user drags something on the canvas. Bars that belong to the selection are out of the way then. */
export function isCanvasInteractionBusy(editor: Editor): boolean {
  return editor.isInAny(...BUSY_STATES) || editor.getPath().startsWith('select.crop.')
}

/** Keeps an event of a control that lies over the canvas from the canvas. */
export function consumeCanvasPointer(
  editor: Editor,
  event: Parameters<Editor['markEventAsHandled']>[0] & { stopPropagation: () => void },
): void {
  editor.markEventAsHandled(event)
  event.stopPropagation()
}
