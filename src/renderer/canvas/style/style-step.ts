import type { Editor } from 'tldraw'

/**
 * What one undo takes back. Everything that changes the looks of a shape marks its step here. While something is being
 * dragged, only the first change does: the whole way of the pointer is one step.
 */

const drags = new WeakMap<Editor, { isMarked: boolean }>()

export function beginStyleDrag(editor: Editor): void {
  drags.set(editor, { isMarked: false })
}

export function endStyleDrag(editor: Editor): void {
  drags.delete(editor)
}

export function markStyleStep(editor: Editor, id: string): void {
  const drag = drags.get(editor)
  if (drag?.isMarked) return
  if (drag) drag.isMarked = true
  editor.markHistoryStoppingPoint(id)
}

/** For one choice that changes several things. */
export function asStyleStep(editor: Editor, change: () => void): void {
  beginStyleDrag(editor)
  try {
    change()
  } finally {
    endStyleDrag(editor)
  }
}
