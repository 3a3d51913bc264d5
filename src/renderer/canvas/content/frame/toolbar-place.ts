import type { Editor, TLShapeId } from 'tldraw'
import { aboveTools } from '../../covered-edges.ts'

/** Between a shape and the toolbar above it, on the screen. */
export const EMBEDDED_TOOLBAR_GAP = 16
/** With the room above it. */
const TOOLBAR_HEIGHT = 44

/** Half the width that most of them have. */
const TOOLBAR_MIDDLE = 130

export interface ToolbarPlace {
  x: number
  y: number
}

/**
 * Where the middle of a toolbar's lower edge stands in the canvas's box. Of a shape that reaches over the upper edge it
 * stays in view, as long as there is something of the shape below it, and lies at the right, where titles don't begin.
 */
export function toolbarPlace(editor: Editor, id: TLShapeId): ToolbarPlace | undefined {
  const shape = editor.getShape(id)
  if (!shape) return undefined
  const { maxX, maxY, midX, minX, minY } = editor.getShapeGeometry(shape).bounds
  const transform = editor.getShapePageTransform(shape)
  const onScreen = (x: number, y: number) => editor.pageToViewport(transform.applyToPoint({ x, y }))
  const top = onScreen(midX, minY)
  const above = aboveTools(editor, top.y - EMBEDDED_TOOLBAR_GAP)
  const inView = Math.min(TOOLBAR_HEIGHT, onScreen(midX, maxY).y - EMBEDDED_TOOLBAR_GAP)
  const { w } = editor.getViewportScreenBounds()
  const start = onScreen(minX, minY).x
  const end = onScreen(maxX, minY).x
  // Beside a shape that reaches over an edge, none of its buttons is cut off.
  const besideEdges = (x: number) =>
    start < w && end > 0 ? Math.max(TOOLBAR_MIDDLE, Math.min(x, w - TOOLBAR_MIDDLE)) : x
  if (above >= inView) return { x: besideEdges(top.x), y: above }
  return { x: besideEdges(Math.max(top.x, Math.min(end, w) - TOOLBAR_MIDDLE)), y: inView }
}
