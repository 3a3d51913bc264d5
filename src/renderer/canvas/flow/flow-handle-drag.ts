/*
 * Keeps a connection that is being pulled in the props of its own card, and settles it once it is
 * let go. dragFlowHandle notes the loose end in the card's space, and endFlowHandleDrag reads that
 * note back instead of asking for the pointer. Over a connectable shape it makes an edge;
 * elsewhere it leaves the place on the page as the pending node's.
 */
import type { Editor, TLHandleDragInfo, TLShape } from 'tldraw'
import { createBoundFlowEdge } from './flow-edges.ts'
import {
  draggedConnection,
  isFlowConnectable,
  isFlowHandle,
  nearestFlowHandle,
  type PendingProps,
  type PullableNode,
} from './flow-handles.ts'

/** Pulling a connection out of a card, until it is let go over another one or over empty canvas. */

const NO_CONNECTION = { connectionHandle: undefined, connectionX: undefined, connectionY: undefined }
const NO_PENDING_NODE = { pendingNodeHandle: undefined, pendingNodeX: undefined, pendingNodeY: undefined }

/** What is only being pulled is no edit: it is neither undone nor saved by itself. */
function note(editor: Editor, { id, type }: PullableNode, props: Partial<PendingProps>): void {
  // The store marks these changes as remote, and the editor's history records only those of the
  // user.
  editor.store.mergeRemoteChanges(() => editor.updateShape({ id, props, type }))
}

export function clearFlowConnection(editor: Editor, shape: PullableNode): void {
  note(editor, shape, { ...NO_CONNECTION, ...NO_PENDING_NODE })
}

export function dragFlowHandle(
  editor: Editor,
  shape: PullableNode,
  { handle }: Pick<TLHandleDragInfo<TLShape>, 'handle'>,
): void {
  if (!isFlowHandle(handle.id)) return
  const pagePoint = editor.getShapePageTransform(shape).applyToPoint(handle)
  const near = nearestFlowHandle(shape, pagePoint, editor)
  // The point of a near handle lies on the page and is brought into the card's space, where the
  // dragged handle already is.
  const { x, y } = near ? editor.getPointInShapeSpace(shape, near.point) : handle
  note(editor, shape, { connectionHandle: handle.id, connectionX: x, connectionY: y })
}

export function endFlowHandleDrag(editor: Editor, shape: PullableNode): void {
  const dragged = draggedConnection(shape.props)
  // Clears half-filled props too, which draggedConnection reads as no connection.
  if (!dragged) {
    clearFlowConnection(editor, shape)
    return
  }
  const point = editor.getShapePageTransform(shape).applyToPoint(dragged)
  const target = editor.getShapeAtPoint(point, {
    // The card itself is left out, or a short pull would end on its own source.
    filter: other => other.id !== shape.id && isFlowConnectable(other),
    hitFrameInside: true,
    hitInside: true,
    margin: 0,
  })
  if (target) {
    clearFlowConnection(editor, shape)
    createBoundFlowEdge(editor, shape, dragged.handle, target, point)
    return
  }
  const { x, y } = point
  // Unlike the connection's, these coordinates are the page's.
  note(editor, shape, {
    ...NO_CONNECTION,
    pendingNodeHandle: dragged.handle,
    pendingNodeX: x,
    pendingNodeY: y,
  })
}
