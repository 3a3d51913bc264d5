import { isRecord, trimmedText } from '../unknown-values.ts'
import type { PlainRecord } from './snapshot.ts'

/** A mind map as agents see it: topics in topics. The map itself keeps more of each, such as its colour or picture. */
export type MindMapNode = { children: MindMapNode[]; id: string; topic: string }

/** An agent's tree may be this deep, the root included. */
export const MINDMAP_MAX_DEPTH = 50
export const MINDMAP_MAX_CHILDREN = 100

export function newAgentMindMapNodeId(): string {
  return `mcp-node-${Date.now()}-${Math.random().toString(36).slice(2)}`
}

/** The tree that an agent sends, or nothing when any part of it is wrong. */
export function normalizeMindMapNode(
  value: unknown,
  level = 0,
  ancestors: readonly unknown[] = [],
): MindMapNode | undefined {
  if (!isRecord(value) || level >= MINDMAP_MAX_DEPTH || ancestors.includes(value)) return undefined
  const topic = trimmedText(value.topic)
  const { children: given = [] } = value
  if (!topic || !Array.isArray(given) || given.length > MINDMAP_MAX_CHILDREN) return undefined
  const children: MindMapNode[] = []
  for (const entry of given) {
    const child = normalizeMindMapNode(entry, level + 1, [...ancestors, value])
    if (!child) return undefined
    children.push(child)
  }
  return { children, id: trimmedText(value.id) || newAgentMindMapNodeId(), topic }
}

export function cloneMindMapTree({ children, id, topic }: MindMapNode): MindMapNode {
  return { children: children.map(cloneMindMapTree), id, topic }
}

export function countMindMapNodes({ children }: MindMapNode): number {
  return children.reduce((count, child) => count + countMindMapNodes(child), 1)
}

export function summarizeMindMap(root: MindMapNode, shapeId: string) {
  const { children, id: rootId, topic } = cloneMindMapTree(root)
  return { children, nodeCount: countMindMapNodes(root), rootId, shapeId, topic }
}

export function findMindMapNode(tree: MindMapNode, id: string): MindMapNode | undefined {
  if (tree.id === id) return tree
  for (const child of tree.children) {
    const found = findMindMapNode(child, id)
    if (found) return found
  }
  return undefined
}

export function findMindMapParent(tree: MindMapNode, id: string): MindMapNode | undefined {
  if (tree.children.some(child => child.id === id)) return tree
  for (const child of tree.children) {
    const found = findMindMapParent(child, id)
    if (found) return found
  }
  return undefined
}

export function mindMapContainsNode(tree: MindMapNode, id: string): boolean {
  return findMindMapNode(tree, id) !== undefined
}

/** The tree that a mind map holds. Undefined for one whose root can't be made out. */
export function mindMapTreeOf(data: unknown): MindMapNode | undefined {
  return isRecord(data) ? storedTree(data.nodeData) : undefined
}

function storedTree(node: unknown): MindMapNode | undefined {
  if (!isRecord(node) || typeof node.id !== 'string' || typeof node.topic !== 'string') return undefined
  const children = Array.isArray(node.children) ? node.children : []
  return { children: children.flatMap(child => storedTree(child) ?? []), id: node.id, topic: node.topic }
}

/** What a new mind map with these topics holds. Further fields of the tree's nodes are kept. */
export function mindMapDataFromTree<Node extends MindMapNode>(tree: Node) {
  return { nodeData: nodeFromTree(tree) }
}

function nodeFromTree<Node extends MindMapNode>({ children, ...fields }: Node): MindMapNode {
  return { ...fields, children: children.map(nodeFromTree) }
}

/** A mind map with other topics. Those that stay keep their colours, pictures and folded branches, wherever they go. */
export function withMindMapTree(data: unknown, tree: MindMapNode): { nodeData: MindMapNode } {
  const before = isRecord(data) ? data : {}
  const known = new Map<string, PlainRecord>()
  const learn = (node: unknown) => {
    if (!isRecord(node)) return
    if (typeof node.id === 'string') known.set(node.id, node)
    if (Array.isArray(node.children)) node.children.forEach(learn)
  }
  learn(before.nodeData)

  const present = new Map<string, MindMapNode>()
  const write = (node: MindMapNode): MindMapNode => {
    const { children, id, topic } = node
    present.set(id, node)
    return { ...known.get(id), children: children.map(write), id, topic }
  }
  const after = { ...before, nodeData: write(tree) }
  return {
    ...after,
    ...(Array.isArray(before.arrows) && {
      arrows: before.arrows.filter(
        arrow => isRecord(arrow) && [arrow.from, arrow.to].every(id => present.has(String(id))),
      ),
    }),
    ...(Array.isArray(before.summaries) && {
      summaries: before.summaries.flatMap(summary => movedSummary(summary, known, present)),
    }),
  }
}

/** A brace names the places of its topics, which change when others come before them. */
function movedSummary(
  summary: unknown,
  known: ReadonlyMap<string, PlainRecord>,
  present: ReadonlyMap<string, MindMapNode>,
): PlainRecord[] {
  if (!isRecord(summary)) return []
  const siblings = known.get(String(summary.parent))?.children
  const embraced = Array.isArray(siblings)
    ? siblings.slice(Number(summary.start), Number(summary.end) + 1).map(node => isRecord(node) && node.id)
    : []
  const places = (present.get(String(summary.parent))?.children ?? []).flatMap(({ id }, index) =>
    embraced.includes(id) ? index : [],
  )
  return places.length > 0 ? [{ ...summary, end: places.at(-1), start: places[0] }] : []
}
