import type { Editor, TLShape, TLShapeId } from 'tldraw'

/**
 * The kit leaves a frame out of its own picture and draws only what lies in it. Here a frame has colours, so whoever saves
 * or copies one wants to see them. Named twice it counts as a shape like any other.
 */
export function exportFramesWhole(editor: Editor): void {
  const draw = editor.getSvgElement.bind(editor)
  editor.getSvgElement = (shapes, options) => {
    const [only, ...others]: (TLShape | TLShapeId)[] = shapes
    const shape = only && others.length === 0 ? editor.getShape(only) : undefined
    return draw(shape?.type === 'frame' ? [shape.id, shape.id] : shapes, options)
  }
}
