import { type Box, type Editor, type TLShape, type TLShapeId, Vec, type VecLike } from 'tldraw'
import { shapesAsMade } from '../../page-shapes.ts'
import type { FlowEdgeShape } from '../flow-edges.ts'
import {
  draggedConnection,
  isFlowConnectable,
  isFlowchartGeo,
  nearestFlowHandle,
  pendingConnection,
} from '../flow-handles.ts'
import type { FlowNodeShape } from '../flow-node.ts'

/** What there is to draw of the connections on a canvas, on the page's own scale. */

export type Side = 'bottom' | 'left' | 'right' | 'top'

export interface EdgeEnds {
  isStraight: boolean
  source: { point: VecLike; side: Side }
  target: { point: VecLike; side: Side }
}

const SIDES: ReadonlySet<string> = new Set<Side>(['bottom', 'left', 'right', 'top'])
const sideOf = (handle: string, otherwise: Side): Side => (SIDES.has(handle) ? (handle as Side) : otherwise)

export function sidePoint({ center, maxX, maxY, minX, minY }: Box, side: Side): VecLike {
  if (side === 'left' || side === 'right') return { x: side === 'left' ? minX : maxX, y: center.y }
  return { x: center.x, y: side === 'top' ? minY : maxY }
}

export function flowEdgesOf(editor: Editor): TLShapeId[] {
  return shapesAsMade(editor).flatMap(({ id, type }) => (type === 'flow-edge' ? id : []))
}

export function flowchartNodesOf(editor: Editor): TLShapeId[] {
  return shapesAsMade(editor).flatMap(shape => (isFlowchartGeo(shape) ? shape.id : []))
}

/** Nothing for an edge whose ends aren't both on the page and to be seen. */
export function edgeEnds(editor: Editor, id: TLShapeId): EdgeEnds | undefined {
  const edge = editor.getShape<FlowEdgeShape>(id)
  if (!edge || editor.isShapeHidden(edge)) return undefined
  const { sourceHandle, targetHandle } = edge.props
  const source = endOf(editor, edge.props.source as TLShapeId, sideOf(sourceHandle, 'right'))
  const target = endOf(editor, edge.props.target as TLShapeId, sideOf(targetHandle, 'left'))
  if (!source || !target) return undefined
  return { isStraight: isFlowchartGeo(source.shape) && isFlowchartGeo(target.shape), source, target }
}

function endOf(editor: Editor, id: TLShapeId, side: Side) {
  const shape = editor.getShape(id)
  const isThere = shape && isFlowConnectable(shape) && !editor.isShapeHidden(shape)
  const bounds = isThere ? editor.getShapePageBounds(shape) : undefined
  if (!shape || !bounds || editor.getAncestorPageId(shape) !== editor.getCurrentPageId()) return undefined
  return { point: sidePoint(bounds, side), shape, side }
}

/** A connection that is being pulled out of a card, and the point that it would jump to. */
export function connectionInProgress(editor: Editor) {
  const shape = editor.getOnlySelectedShape()
  if (shape?.type !== 'flow-node' && shape?.type !== 'context-node') return undefined
  const dragged = draggedConnection(shape.props)
  if (!dragged) return undefined
  const transform = editor.getShapePageTransform(shape)
  const { h, w } = shape.props
  const to = transform.applyToPoint(dragged)
  return {
    from: transform.applyToPoint({ x: dragged.handle === 'right' ? w : 0, y: h / 2 }),
    side: dragged.handle,
    target: nearestFlowHandle(shape, to, editor)?.point,
    to,
  }
}

/** A card whose connection was let go over empty canvas, and still waits for what it is to lead to. */
export function nodeWithPendingConnection(editor: Editor) {
  for (const { id, type } of shapesAsMade(editor)) {
    const shape = type === 'flow-node' ? editor.getShape(id) : undefined
    const pending = shape?.type === 'flow-node' ? pendingConnection(shape.props) : undefined
    if (pending) return { pending, shape: shape as FlowNodeShape }
  }
  return undefined
}

/** How near to a point of a flowchart's node one has to let go. */
const DOT_REACH = 24

/** The node and side that a line of a flowchart is let go over. */
export function flowchartTarget(editor: Editor, source: TLShapeId, pagePoint: VecLike) {
  let nearest: { distance: number; shape: TLShape; side: Side } | undefined
  for (const id of flowchartNodesOf(editor)) {
    const shape = editor.getShape(id)!
    const bounds = editor.getShapePageBounds(id)
    if (id === source || !bounds) continue
    const isOver = bounds.containsPoint(pagePoint)
    for (const side of ['left', 'top'] as const) {
      const distance = Vec.Dist(sidePoint(bounds, side), pagePoint)
      if ((isOver || distance <= DOT_REACH) && distance < (nearest?.distance ?? Number.POSITIVE_INFINITY)) {
        nearest = { distance, shape, side }
      }
    }
  }
  return nearest
}
