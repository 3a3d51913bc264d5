import {
  Box,
  type BoxLike,
  type Editor,
  type Geometry2d,
  type TLArrowBinding,
  type TLArrowShape,
  Vec,
} from 'tldraw'

/** So much of an arrow has to be seen beside its label, or nobody takes it for an arrow. */
const LEAST_SEEN = 28
const GAP = 4
const SAMPLES = 24

/** How long the part of the line is that the label leaves free. */
function seenLength(line: Geometry2d, label: Box): number {
  const points = Array.from({ length: SAMPLES }, (_, at) => line.interpolateAlongEdge((at + 0.5) / SAMPLES))
  return (points.filter(point => !label.containsPoint(point)).length / SAMPLES) * line.length
}

/** Where the label lies when there is no room for it on the line: above it, or at the right of one that runs up or down. */
export function labelBesideArrow(
  editor: Editor,
  arrow: TLArrowShape,
  line: Geometry2d,
  label: Box,
): BoxLike | undefined {
  if (seenLength(line, label) >= LEAST_SEEN * arrow.props.scale) return undefined
  const { bounds } = line
  const gap = GAP * arrow.props.scale
  if (bounds.h > bounds.w) return { ...label.toJson(), x: bounds.maxX + gap }
  const moved = Box.From({ ...label.toJson(), y: bounds.minY - gap - label.h })
  for (const end of connectedBounds(editor, arrow)) {
    // It has words of its own, unless the arrow lies in it.
    if (moved.collides(end) && !end.contains(bounds)) moved.y = end.minY - gap - label.h
  }
  return moved.toJson()
}

/** In the arrow's own space. */
function connectedBounds(editor: Editor, arrow: TLArrowShape): Box[] {
  const toArrow = editor.getShapePageTransform(arrow).clone().invert()
  return editor
    .getBindingsFromShape<TLArrowBinding>(arrow, 'arrow')
    .flatMap(({ toId }) => editor.getShapePageBounds(toId) ?? [])
    .map(bounds => Box.FromPoints(toArrow.applyToPoints(bounds.corners.map(corner => Vec.From(corner)))))
}
