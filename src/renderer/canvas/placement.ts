import { type BoxLike, type Editor, Mat, type TLFrameShape, type TLParentId, Vec } from 'tldraw'
import { coveredEdges } from './covered-edges.ts'

/** Where new content goes that nobody has placed. */
export interface Placement {
  /** Where it lies on the page. */
  pageBounds: BoxLike
  parentId: TLParentId
  /** In its parent. */
  x: number
  y: number
}

const GAP = 32
const FRAME_PADDING = 16

type Size = Pick<BoxLike, 'h' | 'w'>

/** Into the selected frame, or else below everything that is there. */
export function placeInsertedContent(editor: Editor, size: Size): Placement {
  const frame = editor.getSelectedShapes().find((shape): shape is TLFrameShape => shape.type === 'frame')
  return frame ? placeInFrame(editor, frame, size) : placeBelowOccupied(editor, size)
}

function placeInFrame(editor: Editor, frame: TLFrameShape, { w, h }: Size): Placement {
  const x = Math.max(FRAME_PADDING, (frame.props.w - w) / 2)
  const y = Math.max(FRAME_PADDING, (frame.props.h - h) / 2)
  // Around its middle, which stays where it is in a frame that was turned.
  const centre = Mat.applyToPoint(editor.getShapePageTransform(frame), new Vec(x + w / 2, y + h / 2))
  return { pageBounds: { x: centre.x - w / 2, y: centre.y - h / 2, w, h }, parentId: frame.id, x, y }
}

export function placeBelowOccupied(editor: Editor, { w, h }: Size): Placement {
  const { center } = editor.getViewportPageBounds()
  const occupied = editor.getCurrentPageBounds()
  const x = center.x - w / 2
  const y = occupied ? occupied.maxY + GAP : center.y - h / 2
  return { pageBounds: { x, y, w, h }, parentId: editor.getCurrentPageId(), x, y }
}

/** In the middle of what panels leave of the view. */
export function centerCameraOnBounds(editor: Editor, { x, y, w, h }: BoxLike): void {
  const animation = { duration: editor.options.animationMediumMs }
  const { left, right } = coveredEdges(editor)
  const aside = (right - left) / 2 / editor.getZoomLevel()
  editor.centerOnPoint({ x: x + w / 2 + aside, y: y + h / 2 }, { animation })
}
