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

/** An agent's tree may lack the IDs of topics that it has read. They are known by their text below the same topic. */
export function withKnownIds(tree: MindMapNode, known: MindMapNode): MindMapNode {
  const given = new Set<string>()
  const learn = ({ children, id }: MindMapNode) => {
    given.add(id)
    children.forEach(learn)
  }
  learn(tree)
  const name = (node: MindMapNode, same: MindMapNode | undefined): MindMapNode => {
    const free = (same?.children ?? []).filter(({ id }) => !given.has(id))
    const children = node.children.map(child => {
      const place = free.findIndex(({ topic }) => topic === child.topic)
      const found = findMindMapNode(known, child.id) ?? (place === -1 ? undefined : free.splice(place, 1)[0])
      return name(child, found)
    })
    return { ...node, children, id: same?.id ?? node.id }
  }
  return name(tree, findMindMapNode(known, tree.id) ?? (given.has(known.id) ? undefined : known))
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
  const known = topicsOf(data)
  const write = ({ children, id, topic }: MindMapNode): MindMapNode => ({
    ...known.get(id),
    children: children.map(write),
    id,
    topic,
  })
  return withTopics(data, write(tree))
}

function topicsOf(data: unknown): Map<string, PlainRecord> {
  const topics = new Map<string, PlainRecord>()
  const learn = (node: unknown) => {
    if (!isRecord(node)) return
    if (typeof node.id === 'string') topics.set(node.id, node)
    if (Array.isArray(node.children)) node.children.forEach(learn)
  }
  if (isRecord(data)) learn(data.nodeData)
  return topics
}

/** Without the arrows and braces of topics that are gone. */
export function withTopics<Node extends MindMapNode>(data: unknown, nodeData: Node): { nodeData: Node } {
  const before = isRecord(data) ? data : {}
  const known = topicsOf(before)
  const present = topicsOf({ nodeData })
  return {
    ...before,
    nodeData,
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
  present: ReadonlyMap<string, PlainRecord>,
): PlainRecord[] {
  if (!isRecord(summary)) return []
  const idsBelow = (topics: ReadonlyMap<string, PlainRecord>) => {
    const children = topics.get(String(summary.parent))?.children
    return Array.isArray(children) ? children.map(node => isRecord(node) && node.id) : []
  }
  const embraced = idsBelow(known).slice(Number(summary.start), Number(summary.end) + 1)
  const places = idsBelow(present).flatMap((id, index) => (embraced.includes(id) ? index : []))
  return places.length > 0 ? [{ ...summary, end: places.at(-1), start: places[0] }] : []
}
