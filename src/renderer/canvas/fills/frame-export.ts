import type { Editor, TLShape, TLShapeId } from 'tldraw'

/**
 * The kit leaves a frame out of its own picture and draws only what lies in it. Here a frame has colours, so whoever saves
 * or copies one wants to see them. Named twice it counts as a shape like any other. The outline of documents, tables and
 * maps, which stands around their box, would be cut off.
 */
export function exportFramesWhole(editor: Editor): void {
  const draw = editor.getSvgElement.bind(editor)
  editor.getSvgElement = async (shapes, options) => {
    const [only, ...others]: (TLShape | TLShapeId)[] = shapes
    const shape = only && others.length === 0 ? editor.getShape(only) : undefined
    const picture = await draw(shape?.type === 'frame' ? [shape.id, shape.id] : shapes, options)
    for (const box of picture?.svg.querySelectorAll('foreignObject') ?? []) {
      box.style.overflow = 'visible'
      // The kit leaves out what a field has in common with its surroundings. Browsers give it looks of its own.
      for (const field of box.querySelectorAll('textarea'))
        field.style.cssText = `border:0;font:inherit;padding:0;${field.style.cssText}`
    }
    return picture
  }
}
