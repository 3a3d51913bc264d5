import { type Editor, type TLShape, unsafe__withoutCapture as withoutCapture } from 'tldraw'

/**
 * All shapes of the page as they were made, in no order. For what a shape is as long as it is there, such as its type:
 * whoever asks while something is drawn hears only of shapes that come and go, and not of each that moves.
 */
export function shapesAsMade(editor: Editor): TLShape[] {
  editor.getCurrentPageShapeIds()
  return withoutCapture(() => editor.getCurrentPageShapesSorted())
}
