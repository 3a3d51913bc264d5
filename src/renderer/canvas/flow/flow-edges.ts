/*
 * Makes the edges, cards and flowchart outlines of a flow, and keeps an edge's props in step with
 * its bindings. An edge is held twice: its props name both shapes and handles, and two bindings
 * tie it to the same shapes. createFlowEdge writes both, and a pulled connection ends in it either
 * way: over a node by createBoundFlowEdge, over empty canvas by createPendingFlowNode, which makes
 * the card first. followFlowEdgeBindings goes the other way and corrects the props from the
 * bindings.
 */
import {
  createShapeId,
  type Editor,
  type TLBinding,
  type TLGeoShapeGeoStyle,
  type TLParentId,
  type TLShape,
  type TLShapeId,
  toRichText,
  type VecLike,
} from 'tldraw'
import { defaultShapeProps } from '../../../shared/canvas/shape-defaults.ts'
import { newOutline } from '../fills/GeoFillShapeUtil.tsx'
import { type FlowHandleId, isFlowHandle, oppositeHandle, targetHandleForPoint } from './flow-handles.ts'
import {
  FLOW_NODE_CONTENT_LABELS,
  FLOW_NODE_HEIGHT,
  FLOW_NODE_WIDTH,
  type FlowNodeShape,
  flowNodeContentType,
  flowNodeOutputType,
} from './flow-node.ts'

export type FlowEdgeShape = Extract<TLShape, { type: 'flow-edge' }>
export type FlowEdgeBinding = Extract<TLBinding, { type: 'flow-edge' }>

export const FLOWCHART_HANDLE_SIDES = ['top', 'right', 'bottom', 'left'] as const

/**
 * The size stays 1 by 1 however far apart the ends are, and the handles are taken as plain strings
 * without a check.
 */
export const flowEdgeProps = (
  source: TLShapeId,
  sourceHandle: string,
  target: TLShapeId,
  targetHandle: string,
): FlowEdgeShape['props'] => ({ h: 1, source, sourceHandle, target, targetHandle, w: 1 })

export function createFlowEdge(
  editor: Editor,
  source: TLShape,
  target: Pick<TLShape, 'id'>,
  sourceHandle: string = 'right',
  targetHandle: string = 'left',
): TLShapeId {
  const id = createShapeId()
  editor.createShape({
    id,
    parentId: source.parentId,
    props: flowEdgeProps(source.id, sourceHandle, target.id, targetHandle),
    type: 'flow-edge',
    x: 0,
    y: 0,
  })
  // They start from the edge, so it has to exist by now. Source goes first, the order that
  // followFlowEdgeBindings falls back on for unmarked bindings.
  editor.createBindings([
    // A copy of the edge knows by it which of its ends is which.
    { fromId: id, meta: { end: 'source' }, toId: source.id, type: 'flow-edge' },
    { fromId: id, meta: { end: 'target' }, toId: target.id, type: 'flow-edge' },
  ])
  return id
}

/** The edge of a connection that was pulled onto a node. */
export function createBoundFlowEdge(
  editor: Editor,
  source: TLShape,
  sourceHandle: FlowHandleId,
  target: TLShape,
  pagePoint: VecLike,
): void {
  createFlowEdge(editor, source, target, sourceHandle, targetHandleForPoint(target, pagePoint, editor))
  if (source.type === 'flow-node' && target.type === 'flow-node') {
    // An output card takes over what its source gives: 'image' from a file card with an image,
    // 'text' from a prompt card.
    if (flowNodeContentType(target.props) === 'output') {
      const outputType = flowNodeOutputType(source.props)
      editor.updateShape({ id: target.id, props: { outputType }, type: 'flow-node' })
    }
  }
  editor.select(target.id)
}

/**
 * A copied edge still names the nodes that the first one joins, while its bindings lead to their copies. Called whenever
 * an edge is bound.
 */
export function followFlowEdgeBindings(editor: Editor, { fromId }: FlowEdgeBinding): void {
  const edge = editor.getShape(fromId)
  if (edge?.type !== 'flow-edge') return
  const bindings = editor.getBindingsFromShape<FlowEdgeBinding>(edge, 'flow-edge')
  // With one end bound, the two can't be told apart yet, so the props wait for the second binding.
  if (bindings.length !== 2) return
  // Edges of older canvases were bound to their source first.
  const from = bindings.find(({ meta }) => meta.end === 'source') ?? bindings[0]!
  // Found by identity and not by its shape, so two bindings to one shape still count as two ends.
  const to = bindings.find(binding => binding !== from)!
  const { source, target } = edge.props
  // An edge from a to b, copied with both nodes, is bound to their copies: neither a nor b is
  // found, and the props are rewritten. When both are found, nothing is written.
  const isRight = [source, target].every(id => id === from.toId || id === to.toId)
  if (isRight) return
  editor.updateShape({ id: edge.id, props: { source: from.toId, target: to.toId }, type: 'flow-edge' })
}

/** The card that a connection was pulled to empty canvas for. */
export function createPendingFlowNode(
  contentType: string,
  source: FlowNodeShape,
  designSystemTabId: string | undefined,
  editor: Editor,
  pagePoint: VecLike,
  sourceHandle: string,
): TLShapeId | undefined {
  const { x, y } = pointInParent(editor, source.parentId, pagePoint)
  // Checked before anything is created, so a refusal leaves the canvas untouched.
  if (!Number.isFinite(x) || !Number.isFinite(y) || !isFlowHandle(sourceHandle)) return undefined
  // Anything but a file or an image becomes a prompt card, 'output' included.
  const type = contentType === 'file' || contentType === 'image' ? 'file' : 'prompt'
  const id = createShapeId()
  // The point becomes the card's middle: let go at 700, 150, a card of 300 by 300 lies at 550, 0.
  editor.createShape({
    id,
    parentId: source.parentId,
    props: newFlowNodeProps(type, designSystemTabId),
    type: 'flow-node',
    x: x - FLOW_NODE_WIDTH / 2,
    y: y - FLOW_NODE_HEIGHT / 2,
  })
  // Pulled out of the right side, the connection enters the new card at its left.
  createFlowEdge(editor, source, { id }, sourceHandle, oppositeHandle(sourceHandle))
  editor.select(id)
  return id
}

/**
 * The defaults come first, so that what follows wins over them. An empty tab id counts as none:
 * the label then follows the content type.
 */
export function newFlowNodeProps(
  contentType: 'file' | 'prompt',
  designSystemTabId?: string,
): FlowNodeShape['props'] {
  return {
    ...defaultShapeProps('flow-node'),
    contentType,
    h: FLOW_NODE_HEIGHT,
    label: designSystemTabId ? 'Component' : FLOW_NODE_CONTENT_LABELS[contentType],
    w: FLOW_NODE_WIDTH,
    ...(designSystemTabId && { designSystemTabId }),
  }
}

export type FlowchartGeo = 'diamond' | 'ellipse' | 'rectangle'

const FLOWCHART_NEW_NODE_SHAPES: Record<FlowchartGeo, { h: number; label: string; w: number }> = {
  diamond: { h: 128, label: '判断', w: 128 },
  ellipse: { h: 72, label: '新节点', w: 140 },
  rectangle: { h: 86, label: '新步骤', w: 180 },
}

/** Around the given point of its parent. */
export function createFlowchartNode(
  editor: Editor,
  geo: FlowchartGeo,
  parentId: TLParentId,
  x: number,
  y: number,
): TLShapeId {
  const { h, label, w } = FLOWCHART_NEW_NODE_SHAPES[geo]
  const id = createShapeId()
  // Without the mark in meta, isFlowchartGeo takes this for an ordinary outline that no connection
  // can enter. The geo comes after the outline's props to win over theirs.
  editor.createShape({
    id,
    meta: { corvanaFlowchart: true },
    parentId,
    props: { ...newOutline(editor), geo: geo as TLGeoShapeGeoStyle, h, richText: toRichText(label), w },
    type: 'geo',
    x: x - w / 2,
    y: y - h / 2,
  })
  return id
}

/**
 * A page is no shape, so nothing is found for its id, and the point is already in the right space.
 */
export function pointInParent(editor: Editor, parentId: TLParentId, pagePoint: VecLike): VecLike {
  const parent = editor.getShape(parentId as TLShapeId)
  return parent ? editor.getPointInShapeSpace(parent, pagePoint) : pagePoint
}
