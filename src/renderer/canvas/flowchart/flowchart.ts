/*
 * Turns the stored nodes and edges of a flowchart into what React Flow can draw, and holds the
 * pure steps that edit them. Reading comes first: entries without the needed fields are dropped,
 * and for drawing the styles are filtered as well. Connecting and removing return lists for the
 * caller to store, and fittedView works out the first view from the sizes in the style table.
 */
import {
  addEdge,
  type Connection,
  type Edge,
  getViewportForBounds,
  MarkerType,
  type Node,
} from '@xyflow/react'
import { isRecord } from '../../../shared/unknown-values.ts'
import { withoutLoadingStyles } from '../web/web-addresses.ts'

/** A stored flowchart, and what is done in it. */

export const FLOWCHART_NODE_STYLES = {
  decision: { border: '#d97706', fill: '#fef3c7', h: 128, radius: 0, w: 128 },
  end: { border: '#dc2626', fill: '#fee2e2', h: 76, radius: 999, w: 164 },
  process: { border: '#2563eb', fill: '#eff6ff', h: 76, radius: 8, w: 164 },
  start: { border: '#16a34a', fill: '#dcfce7', h: 76, radius: 999, w: 164 },
} as const

export type FlowchartKind = keyof typeof FLOWCHART_NODE_STYLES

export const EDGE_LOOK = { markerEnd: { type: MarkerType.ArrowClosed }, type: 'smoothstep' } as const

/**
 * Object.hasOwn keeps inherited names out: a kind of "toString" becomes a process, as does a
 * missing one.
 */
export const kindOf = ({ kind }: Record<string, unknown>): FlowchartKind =>
  typeof kind === 'string' && Object.hasOwn(FLOWCHART_NODE_STYLES, kind) ? (kind as FlowchartKind) : 'process'

export const labelOf = ({ label }: Record<string, unknown>): string =>
  typeof label === 'string' ? label : ''

/** Without what the kit can't draw, whoever wrote it. */
export function readableNodes(nodes: unknown): Node[] {
  if (!Array.isArray(nodes)) return []
  return nodes.flatMap(node => {
    if (!isRecord(node) || typeof node.id !== 'string' || !isRecord(node.position)) return []
    const { x, y } = node.position
    if (typeof x !== 'number' || typeof y !== 'number') return []
    // Data is made a record here because kindOf and labelOf take it apart without a check of their
    // own.
    return [{ ...node, data: isRecord(node.data) ? node.data : {} } as unknown as Node]
  })
}

export function readableEdges(edges: unknown): Edge[] {
  const isEdge = (edge: unknown) =>
    isRecord(edge) && [edge.id, edge.source, edge.target].every(id => typeof id === 'string')
  return Array.isArray(edges) ? edges.filter(isEdge) : []
}

/** The kit draws whatever styles they bring along. */
export const drawnNodes = (stored: unknown): Node[] =>
  readableNodes(stored).map(({ data, id, ...node }) => ({ ...withoutLoadingStyles(node), data, id }))

/**
 * The fields named here bypass the style filter and stay as stored; all others pass through it.
 */
export const drawnEdges = (stored: unknown): Edge[] =>
  readableEdges(stored).map(({ id, label, source, target, ...edge }) => ({
    ...withoutLoadingStyles(edge),
    id,
    label,
    source,
    target,
  }))

export function connect(edges: Edge[], connection: Connection): Edge[] {
  // addEdge returns the list without an addition if the same ends and handles are already
  // connected, so a caller can tell by the length whether there is something to store.
  return addEdge({ ...connection, ...EDGE_LOOK }, edges)
}

/** Takes the selected nodes and edges away, and the edges that would lead nowhere. */
export function withoutSelected(nodes: Node[], edges: Edge[]): { edges: Edge[]; nodes: Node[] } {
  const left = nodes.filter(({ selected }) => !selected)
  // Built from the nodes that stay, so an edge whose end was never in the list goes as well.
  const ids = new Set(left.map(({ id }) => id))
  return {
    edges: edges.filter(({ selected, source, target }) => !selected && ids.has(source) && ids.has(target)),
    nodes: left,
  }
}

/** The place and zoom at which all nodes are to be seen. */
export function fittedView(nodes: Node[], { h, w }: { h: number; w: number }) {
  if (nodes.length === 0) return { x: 0, y: 0, zoom: 1 }
  const boxes = nodes.map(({ data, measured, position: { x, y } }) => {
    // The table's size stands in until the kit has measured a node. Two process nodes at (0, 0)
    // and (300, 100) reach to 464 and 176, which gives bounds of 464 by 176.
    const size = FLOWCHART_NODE_STYLES[kindOf(data)]
    return { bottom: y + (measured?.height ?? size.h), right: x + (measured?.width ?? size.w), x, y }
  })
  const x = Math.min(...boxes.map(box => box.x))
  const y = Math.min(...boxes.map(box => box.y))
  const width = Math.max(...boxes.map(box => box.right)) - x
  const height = Math.max(...boxes.map(box => box.bottom)) - y
  // The zoom is held between the two limits, so a chart that would need 0.3 is shown at 0.5 and
  // reaches beyond the frame.
  return getViewportForBounds({ height, width, x, y }, w, h, MIN_ZOOM, MAX_ZOOM, '5%')
}

/**
 * Limits in the chart's own scale; the view multiplies them by the canvas's zoom before the kit
 * gets them.
 */
export const MIN_ZOOM = 0.5
export const MAX_ZOOM = 2
