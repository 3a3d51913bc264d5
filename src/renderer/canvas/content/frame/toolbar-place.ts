import type { Editor, TLShapeId } from 'tldraw'

/** Between a shape and the toolbar above it, on the screen. */
export const EMBEDDED_TOOLBAR_GAP = 16
/** With the room above it. */
const TOOLBAR_HEIGHT = 44

export interface ToolbarPlace {
  x: number
  y: number
}

/**
 * Where the middle of a toolbar's lower edge stands in the canvas's box. Of a shape that reaches over the upper edge it
 * stays in view, as long as there is something of the shape below it.
 */
export function toolbarPlace(editor: Editor, id: TLShapeId): ToolbarPlace | undefined {
  const shape = editor.getShape(id)
  if (!shape) return undefined
  const { midX, maxY, minY } = editor.getShapeGeometry(shape).bounds
  const transform = editor.getShapePageTransform(shape)
  const top = editor.pageToViewport(transform.applyToPoint({ x: midX, y: minY }))
  const bottom = editor.pageToViewport(transform.applyToPoint({ x: midX, y: maxY }))
  const above = top.y - EMBEDDED_TOOLBAR_GAP
  return { x: top.x, y: Math.max(above, Math.min(TOOLBAR_HEIGHT, bottom.y - EMBEDDED_TOOLBAR_GAP)) }
}
