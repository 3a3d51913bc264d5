import { type Editor, react } from 'tldraw'
import { isKeyboardInUse } from '../../controls/keyboard-in-use.ts'

/**
 * Whether the pointer is down on the canvas. A change then would tear the line that is being drawn, or throw away the
 * shape that is being dragged.
 */
export function isPointerDown({ inputs }: Editor): boolean {
  return inputs.getIsPointing() || inputs.getIsPinching()
}

/** Resolves at once while nothing is pressed. Throws the signal's reason. */
export async function pointerUp(editor: Editor, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted()
  if (!isPointerDown(editor)) return
  let end = () => {}
  const released = new Promise<void>((resolve, reject) => {
    const cancel = () => reject(signal.reason)
    signal.addEventListener('abort', cancel)
    const stop = react('pointer of the canvas', () => {
      if (!isPointerDown(editor)) resolve()
    })
    end = () => {
      signal.removeEventListener('abort', cancel)
      stop()
    }
  })
  await released.finally(end)
}

/** Somebody writes in a shape, or crops a picture: what is selected and in view is his. */
export function isWritingOnCanvas(editor: Editor): boolean {
  if (editor.getEditingShapeId() || editor.getCroppingShapeId()) return true
  return isKeyboardInUse() && editor.getContainer().contains(document.activeElement)
}

/** Runs a step that selects what it makes and shows it, and takes both back while the user writes. */
export function besideTheUser<Result>(editor: Editor, step: () => Result): Result {
  if (!isWritingOnCanvas(editor)) return step()
  const camera = editor.getCamera()
  const selected = editor.getSelectedShapeIds()
  const result = step()
  editor.stopCameraAnimation()
  editor.setCamera(camera, { immediate: true })
  editor.setSelectedShapes(selected.filter(id => editor.getShape(id)))
  return result
}
