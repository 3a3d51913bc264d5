/*
 * Tells where connections leave and enter cards, and reads the state of a pull from a card's
 * props. Two spaces meet here: connectionX and connectionY are in the card's own, pendingNodeX and
 * pendingNodeY on the page. Whatever concerns other shapes is measured on the page, through the
 * editor.
 */
import { type Editor, type IndexKey, type TLHandle, type TLShape, Vec, type VecLike } from 'tldraw'
import type { ContextNodeShape, FlowNodeShape } from './flow-node.ts'

/** The points at a card's sides, from which it is joined to others. */

export const FLOW_CONNECTION_HANDLES = ['right', 'left'] as const
export type FlowHandleId = (typeof FLOW_CONNECTION_HANDLES)[number]

/**
 * In units of the page, so at half zoom it spans 12 pixels on the screen.
 */
const FLOW_HANDLE_SNAP_DISTANCE = 24

export type PullableNode = ContextNodeShape | FlowNodeShape
export type PendingProps = Pick<
  FlowNodeShape['props'],
  | 'connectionHandle'
  | 'connectionX'
  | 'connectionY'
  | 'h'
  | 'pendingNodeHandle'
  | 'pendingNodeX'
  | 'pendingNodeY'
  | 'w'
>

export const isFlowchartGeo = ({ meta, type }: TLShape): boolean =>
  type === 'geo' && meta.corvanaFlowchart === true

export const isFlowConnectable = (shape: TLShape): boolean =>
  shape.type === 'flow-node' || shape.type === 'context-node' || isFlowchartGeo(shape)

export const isFlowHandle = (id: unknown): id is FlowHandleId => id === 'right' || id === 'left'

export const oppositeHandle = (id: FlowHandleId): FlowHandleId => (id === 'right' ? 'left' : 'right')

/** Where a connection is being pulled to, in the node's own space. */
export function draggedConnection({ connectionHandle, connectionX, connectionY }: PendingProps) {
  // Compared with undefined, because 0 is a valid coordinate: the card's left side.
  if (!isFlowHandle(connectionHandle) || connectionX === undefined || connectionY === undefined)
    return undefined
  return { handle: connectionHandle, x: connectionX, y: connectionY }
}

/** Where a connection was let go over empty canvas, on the page. */
export function pendingConnection({ pendingNodeHandle, pendingNodeX, pendingNodeY }: PendingProps) {
  if (!isFlowHandle(pendingNodeHandle) || pendingNodeX === undefined || pendingNodeY === undefined)
    return undefined
  return { handle: pendingNodeHandle, x: pendingNodeX, y: pendingNodeY }
}

export function flowHandlesOf(props: PendingProps): TLHandle[] {
  const dragged = draggedConnection(props)
  // A card of 300 by 300 has them at 300, 150 and 0, 150. The one being pulled sits at its loose
  // end instead, while the other stays.
  return FLOW_CONNECTION_HANDLES.map((id, index) => ({
    id,
    index: `a${index + 1}` as IndexKey,
    label: `${id} connection point`,
    snapType: 'point',
    type: 'vertex',
    x: id === 'right' ? props.w : 0,
    y: props.h / 2,
    ...(dragged?.handle === id && { x: dragged.x, y: dragged.y }),
  }))
}

export interface NearFlowHandle {
  handle: FlowHandleId
  /**
   * On the page, not in the shape's space.
   */
  point: Vec
  shape: TLShape
}

/** The point of another node that a connection jumps to. */
export function nearestFlowHandle(
  { id }: Pick<TLShape, 'id'>,
  pagePoint: VecLike,
  editor: Editor,
): NearFlowHandle | undefined {
  let nearest: NearFlowHandle | undefined
  let distance = FLOW_HANDLE_SNAP_DISTANCE
  for (const shape of editor.getCurrentPageShapes()) {
    if (shape.id === id || !isFlowConnectable(shape)) continue
    // The type of a shape in general has no size, but the connectable ones are read as having
    // both.
    const { h, w } = shape.props as { h: number; w: number }
    for (const handle of FLOW_CONNECTION_HANDLES) {
      const point = editor
        .getShapePageTransform(shape)
        .applyToPoint({ x: handle === 'right' ? w : 0, y: h / 2 })
      const away = Vec.Dist(point, pagePoint)
      // The distance shrinks with each find. The second condition lets a handle exactly 24 away
      // count while there is none yet; later ties keep the first one found.
      if (away < distance || (!nearest && away === distance)) {
        nearest = { handle, point, shape }
        distance = away
      }
    }
  }
  return nearest
}

/** The half of a node that a connection is let go over is the side where it enters. */
export function targetHandleForPoint(
  target: Pick<TLShape, 'id'>,
  pagePoint: VecLike,
  editor: Editor,
): FlowHandleId {
  const bounds = editor.getShapePageBounds(target.id)
  // On a node from 400 to 700, x 420 gives 0.07 and enters left, 680 gives 0.93 and enters right;
  // the exact middle counts as right. The lower limit of 1 avoids a division by zero, and a node
  // without bounds is entered at the left.
  return bounds && (pagePoint.x - bounds.x) / Math.max(1, bounds.w) >= 0.5 ? 'right' : 'left'
}
