import type { Editor, TLShapeId } from 'tldraw'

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
  const { maxX, maxY, midX, minY } = editor.getShapeGeometry(shape).bounds
  const transform = editor.getShapePageTransform(shape)
  const onScreen = (x: number, y: number) => editor.pageToViewport(transform.applyToPoint({ x, y }))
  const top = onScreen(midX, minY)
  const above = top.y - EMBEDDED_TOOLBAR_GAP
  const inView = Math.min(TOOLBAR_HEIGHT, onScreen(midX, maxY).y - EMBEDDED_TOOLBAR_GAP)
  if (above >= inView) return { x: top.x, y: above }
  const end = Math.min(onScreen(maxX, minY).x, editor.getViewportScreenBounds().w)
  return { x: Math.max(top.x, end - TOOLBAR_MIDDLE), y: inView }
}
