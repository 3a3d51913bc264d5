/*
 * Tests the agent's tools and the functions that read, check and write mind map trees. Trees are
 * mostly compared as one line of text, in which brackets hold the children of a topic. Many cases
 * share one constant tree, so they also depend on the tools leaving their input alone.
 */
import { expect, test } from 'vitest'
import { applyMindMapTool } from './mind-map-tools.ts'
import {
  type MindMapNode,
  mindMapDataFromTree,
  mindMapTreeOf,
  normalizeMindMapNode,
  summarizeMindMap,
  withMindMapTree,
} from './mind-map-tree.ts'

/**
 * The topic repeats the ID, so a printed line shows which node stands where.
 */
const node = (id: string, ...children: MindMapNode[]): MindMapNode => ({ children, id, topic: id })
/**
 * The IDs run from n0 upwards and differ, which lets lists of any length be built around the limit
 * of 100 children.
 */
const many = (count: number) => Array.from({ length: count }, (_, index) => node(`n${index}`))

/** root > a > (b > c), d */
const root = node('root', node('a', node('b', node('c'))), node('d'))
/** A tree on one line. */
const line = ({ children, topic }: MindMapNode): string =>
  children.length > 0 ? `${topic}(${children.map(line).join(' ')})` : topic

// Accepted calls, each with the line expected afterwards. The positions show the clamping: -3 goes
// to the front, 500 to the end, and 0.5 is no integer and appends. The two sibling cases show that
// the place counts among the parent's children, not from the target: beside a without a position,
// the new topic still comes after d.
test.each<[string, object, string]>([
  ['mindmap_add_node', { topic: ' new ' }, 'root(a(b(c)) d new)'],
  ['mindmap_add_node', { position: -3, topic: 'new' }, 'root(new a(b(c)) d)'],
  ['mindmap_add_node', { position: 500, topic: 'new' }, 'root(a(b(c)) d new)'],
  ['mindmap_add_node', { position: 0.5, topic: 'new' }, 'root(a(b(c)) d new)'],
  ['mindmap_add_node', { relation: 'sibling', targetNodeId: 'a', topic: 'new' }, 'root(a(b(c)) d new)'],
  [
    'mindmap_add_node',
    { position: 1, relation: 'sibling', targetNodeId: 'd', topic: 'new' },
    'root(a(b(c)) new d)',
  ],
  ['mindmap_update_node', { nodeId: 'c', topic: 'new' }, 'root(a(b(new)) d)'],
  ['mindmap_delete_nodes', { nodeIds: ['a', 'b', 'gone'] }, 'root(d)'],
  ['mindmap_move_node', { nodeId: 'c', position: 0 }, 'root(c a(b) d)'],
  ['mindmap_move_node', { nodeId: 'a', parentNodeId: 'd' }, 'root(d(a(b(c))))'],
  ['mindmap_replace_tree', { root: { topic: 'x', children: [{ topic: 'y' }] } }, 'x(y)'],
])('%s %o', (toolName, args, changed) => {
  const result = applyMindMapTool(root, toolName, args)
  expect(result.success).toBe(true)
  expect(line(result.root)).toBe(changed)
  // The shared tree must read as before, since the next case starts from it. This would fail if a
  // tool got the tree itself in place of a clone.
  expect(line(root)).toBe('root(a(b(c)) d)')
})

// Refused calls with the exact message. A sibling without a target fails for want of a parent, as
// the target falls back to the root. A deletion that includes the root is refused whole, so d
// stays too. The 101 children are one more than normalizeMindMapNode accepts, which the tool
// reports with its one message for any bad tree.
test.each<[string, object, string]>([
  [
    'mindmap_add_node',
    { relation: 'sibling', topic: 'x' },
    'Insert position not found or child limit reached.',
  ],
  ['mindmap_add_node', { targetNodeId: 'gone', topic: 'x' }, 'Invalid topic, targetNodeId, or relation.'],
  ['mindmap_update_node', { nodeId: 'a', topic: ' ' }, 'Node not found or topic is empty.'],
  ['mindmap_delete_nodes', { nodeIds: ['d', 'root'] }, 'The root node cannot be deleted.'],
  ['mindmap_delete_nodes', { nodeIds: ['gone'] }, 'None of the nodes was found.'],
  [
    'mindmap_move_node',
    { nodeId: 'root', parentNodeId: 'd' },
    'The root node cannot be moved, or the target node was not found.',
  ],
  [
    'mindmap_move_node',
    { nodeId: 'a', parentNodeId: 'c' },
    'Cannot move a node into itself or its own descendant.',
  ],
  [
    'mindmap_replace_tree',
    { root: { children: many(101), topic: 'x' } },
    'root must contain a non-empty topic.',
  ],
  ['mindmap_fold', {}, 'Current tool is not handled by the mind map adapter: mindmap_fold'],
])('%s refuses %o', (toolName, args, message) => {
  // A refusal brings back the tree as it was, and no receipt.
  expect(applyMindMapTool(root, toolName, args)).toEqual({ message, root, success: false })
})

test('a node takes a hundredth child and no further one', () => {
  const add = (tree: MindMapNode) => applyMindMapTool(tree, 'mindmap_add_node', { topic: 'new' })
  // 99 children plus the one added make 100, the last that fits. The second call starts from that
  // result and meets the limit.
  const full = add(node('root', ...many(99)))
  expect(full.root.children).toHaveLength(100)
  expect(add(full.root).success).toBe(false)
})

test('a deletion names what it has removed itself', () => {
  // b lies in a and goes with it, and gone is in no place, so a is the one ID reported.
  const { receipt } = applyMindMapTool(root, 'mindmap_delete_nodes', { nodeIds: ['a', 'b', 'gone'] })
  expect(receipt).toEqual({ deletedNodeIds: ['a'] })
})

test('an agent’s tree is taken whole or not at all', () => {
  // The length counts topics from the outermost to the end, so chain(50) has its last topic at
  // level 49, the deepest allowed, and chain(51) has one at level 50.
  const chain = (length: number): object =>
    length === 1 ? { topic: 'end' } : { children: [chain(length - 1)], topic: 'next' }
  expect(normalizeMindMapNode(chain(50))).toBeDefined()
  expect(normalizeMindMapNode(chain(51))).toBeUndefined()
  // The topic becomes its own child. It is refused at the second visit because it is already among
  // the ancestors.
  const loop = { children: [] as object[], topic: 'loop' }
  loop.children.push(loop)
  expect(normalizeMindMapNode(loop)).toBeUndefined()
  // The same object twice side by side is no loop, as the ancestors hold just the path from the
  // root. Both copies come out, with trimmed texts and the same ID, while the parent without an ID
  // gets a generated one.
  const twice = { id: ' leaf ', topic: 'leaf' }
  expect(normalizeMindMapNode({ children: [twice, twice], topic: ' Plan ' })).toEqual({
    children: [node('leaf'), node('leaf')],
    id: expect.stringMatching(/^mcp-node-\d+-[\da-z]+$/),
    topic: 'Plan',
  })
})

test('topics that stay keep what the user gave them', () => {
  // Holds things that the agent's view of a tree leaves out: arrows, a colour, a folded branch, a
  // picture and a brace. The brace covers place 1 below the root, which is d.
  const stored = {
    arrows: [
      { from: 'a', id: 'kept', to: 'd' },
      { from: 'a', id: 'loose', to: 'b' },
    ],
    direction: 1,
    nodeData: {
      children: [
        {
          branchColor: 'red',
          children: [{ children: [], id: 'b', topic: 'b' }],
          expanded: false,
          id: 'a',
          topic: 'a',
        },
        { children: [], id: 'd', image: { url: 'data:,' }, topic: 'd' },
      ],
      id: 'root',
      topic: 'root',
    },
    summaries: [{ end: 1, id: 'brace', parent: 'root', start: 1 }],
  }
  const tree = mindMapTreeOf(stored)!
  expect(line(tree)).toBe('root(a(b) d)')
  const [a, d] = tree.children
  // Three changes at once: a new topic in front, a renamed and without its child b, and d
  // untouched.
  const changed = withMindMapTree(stored, {
    ...tree,
    children: [node('new'), { ...a!, children: [], topic: 'A' }, d!],
  })
  // The arrow to b goes with b. The colour and folded state of a are found by its ID, so the new
  // name doesn't matter. The brace follows d from place 1 to place 2.
  expect(changed).toEqual({
    arrows: [{ from: 'a', id: 'kept', to: 'd' }],
    direction: 1,
    nodeData: {
      children: [
        node('new'),
        { branchColor: 'red', children: [], expanded: false, id: 'a', topic: 'A' },
        { children: [], id: 'd', image: { url: 'data:,' }, topic: 'd' },
      ],
      id: 'root',
      topic: 'root',
    },
    summaries: [{ end: 2, id: 'brace', parent: 'root', start: 2 }],
  })
})

test('a new map holds the tree, and is told in short', () => {
  // Writing a tree into map data and reading it back must give an equal tree. The count of 5
  // includes the root.
  const data = mindMapDataFromTree(root)
  expect(mindMapTreeOf(data)).toEqual(root)
  expect(summarizeMindMap(root, 'shape:map')).toEqual({
    children: root.children,
    nodeCount: 5,
    rootId: 'root',
    shapeId: 'shape:map',
    topic: 'root',
  })
  // Reading doesn't make up an ID for a stored root, unlike the check of an agent's tree.
  expect(mindMapTreeOf({ nodeData: { topic: 'without an ID' } })).toBeUndefined()
})
