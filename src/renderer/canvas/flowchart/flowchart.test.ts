/*
 * Tests the helpers for stored flowcharts on the nodes and edges of the default shape: connecting,
 * removing, fitting into view and reading damaged data. The expected ids and counts depend on that
 * default chart, so a change to it can break them.
 */
import type { Edge, Node } from '@xyflow/react'
import { expect, test } from 'vitest'
import { defaultShapeProps } from '../../../shared/canvas/shape-defaults.ts'
import { connect, fittedView, readableEdges, readableNodes, withoutSelected } from './flowchart.ts'

const { edges: storedEdges, h, nodes: storedNodes, w } = defaultShapeProps('react-flow')
const nodes = readableNodes(storedNodes)
const edges = readableEdges(storedEdges)

test('two nodes are connected once, by an arrow with right angles', () => {
  const connection = {
    source: 'flow-node-start',
    sourceHandle: null,
    target: 'flow-node-end',
    targetHandle: null,
  }
  const connected = connect(edges, connection)
  expect(connected.at(-1)).toMatchObject({ markerEnd: { type: 'arrowclosed' }, type: 'smoothstep' })
  // The default chart has 3 edges and the first call adds the fourth; the same connection again
  // adds none.
  expect(connect(connected, connection)).toHaveLength(4)
})

test('a node that is removed takes its edges along', () => {
  const selected = nodes.map(node => ({ ...node, selected: node.id === 'flow-node-intake' }))
  const left = withoutSelected(selected, edges)
  expect(left.nodes.map(({ id }) => id)).toEqual(['flow-node-start', 'flow-node-review', 'flow-node-end'])
  // The other two edges touch the removed node, though they weren't selected themselves.
  expect(left.edges.map(({ id }) => id)).toEqual(['flow-edge-review-complete'])
})

test('all nodes are in view at first', () => {
  const { x, zoom } = fittedView(nodes, { h, w })
  for (const { position } of nodes) {
    expect(position.x * zoom + x).toBeGreaterThan(0)
    // 164 is the width of all kinds but the decision, which is narrower at 128, so the check is
    // strict enough for each.
    expect((position.x + 164) * zoom + x).toBeLessThan(w)
  }
  expect(fittedView([], { h, w }).zoom).toBe(1)
})

test('what another program has left out or spoilt keeps nobody from seeing the rest', () => {
  const spoilt = [
    null,
    { id: 'a' },
    { id: 'b', position: { x: 1, y: 'top' } },
    { id: 'c', position: { x: 1, y: 2 } },
  ]
  expect(readableNodes(spoilt).map(({ data, id }: Node) => [id, data])).toEqual([['c', {}]])
  // The added edge has no target and is dropped, which leaves the 3 of the default chart.
  expect(readableEdges([{ id: 'e', source: 'a' }, ...edges]).map(({ id }: Edge) => id)).toHaveLength(3)
  expect(readableEdges('none')).toEqual([])
})
