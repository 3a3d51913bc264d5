import {
  Box,
  type BoxLike,
  type Editor,
  Mat,
  type TLFrameShape,
  type TLParentId,
  type TLShapeId,
  Vec,
} from 'tldraw'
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
  const lowest = lowestEdge(editor)
  const x = center.x - w / 2
  const y = lowest === undefined ? center.y - h / 2 : lowest + GAP
  return { pageBounds: { x, y, w, h }, parentId: editor.getCurrentPageId(), x, y }
}

/** Where the lowest shape ended when somebody last asked: only what reaches down to there has to be looked at again. */
const lastLowestEdges = new WeakMap<Editor, number>()

/** What lies in another shape doesn't reach beyond it. */
function lowestEdge(editor: Editor): number | undefined {
  const last = lastLowestEdges.get(editor)
  const below =
    last === undefined ? [] : [...editor.getShapeIdsInsideBounds(new Box(-FAR, last, 2 * FAR, FAR))]
  const lowest =
    lowestEdgeOf(editor, below) ??
    lowestEdgeOf(editor, editor.getSortedChildIdsForParent(editor.getCurrentPageId()))
  if (lowest !== undefined) lastLowestEdges.set(editor, lowest)
  return lowest
}

const FAR = 1e9

function lowestEdgeOf(editor: Editor, ids: readonly TLShapeId[]): number | undefined {
  let lowest: number | undefined
  for (const id of ids) {
    const isOnPage = editor.getShape(id)?.parentId === editor.getCurrentPageId()
    const bounds = !isOnPage || editor.isShapeHidden(id) ? undefined : editor.getShapePageBounds(id)
    if (bounds && bounds.maxY > (lowest ?? Number.NEGATIVE_INFINITY)) lowest = bounds.maxY
  }
  return lowest
}

/** With more shapes each step on the way would take so long that nobody could draw meanwhile. */
const MAX_SHAPES_IN_MOTION = 1000

/** In the middle of what panels leave of the view. */
export function centerCameraOnBounds(editor: Editor, { x, y, w, h }: BoxLike): void {
  const isSlow = editor.getCurrentPageShapeIds().size > MAX_SHAPES_IN_MOTION
  // The shortest way still begins with the next frame, by itself.
  const animation = { duration: isSlow ? 1 : editor.options.animationMediumMs }
  const { left, right } = coveredEdges(editor)
  const aside = (right - left) / 2 / editor.getZoomLevel()
  editor.centerOnPoint({ x: x + w / 2 + aside, y: y + h / 2 }, { animation })
}
