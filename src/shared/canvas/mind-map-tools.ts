/*
 * Carries out named changes of a mind map tree for an agent. The name is looked up in a table of
 * tools, and the tool found gets a clone of the tree along with unchecked arguments. It answers a
 * string to refuse, or an object with the changed tree to accept. A refusal goes back with the
 * caller's own tree, so whatever was done to the clone is dropped with it.
 */
import { isRecord, trimmedText } from '../unknown-values.ts'
import {
  cloneMindMapTree,
  findMindMapNode,
  findMindMapParent,
  MINDMAP_MAX_CHILDREN,
  type MindMapNode,
  mindMapContainsNode,
  newAgentMindMapNodeId,
  normalizeMindMapNode,
  withKnownIds,
} from './mind-map-tree.ts'
import type { PlainRecord } from './snapshot.ts'

/** What a tool has made of a tree. After a refusal it is the tree as it was. */
export interface MindMapToolResult {
  message: string
  /** Which topics the change concerned. */
  receipt?: PlainRecord
  root: MindMapNode
  success: boolean
}

export function buildMindMapToolResult(
  root: MindMapNode,
  message: string,
  success = true,
  receipt?: PlainRecord,
): MindMapToolResult {
  return { message, ...(receipt && { receipt }), root, success }
}

/** Changes the given tree, which is a copy, or says why it doesn't. */
type Tool = (root: MindMapNode, args: PlainRecord) => string | Omit<MindMapToolResult, 'success'>

/** Carries out an agent's change of a tree. The given one stays as it is. */
export function applyMindMapTool(root: MindMapNode, toolName: string, args: unknown): MindMapToolResult {
  // A plain lookup would also find what objects inherit, so that a tool named toString would run a
  // function from the prototype. Own keys alone count.
  const tool = Object.hasOwn(TOOLS, toolName) ? TOOLS[toolName]! : undefined
  // A name without a tool makes the optional call undefined, and the sentence after it takes its
  // place. Known tools return a string or an object on every path.
  const outcome =
    tool?.(cloneMindMapTree(root), isRecord(args) ? args : {}) ??
    `Current tool is not handled by the mind map adapter: ${toolName}`
  return typeof outcome === 'string'
    ? buildMindMapToolResult(root, outcome, false)
    : buildMindMapToolResult(outcome.root, outcome.message, true, outcome.receipt)
}

const TOOLS: Readonly<Record<string, Tool>> = {
  // The tree sent replaces the clone entirely. The clone serves just to give topics sent without
  // an ID the one they had before.
  mindmap_replace_tree(known, args) {
    const root = normalizeMindMapNode(args.root)
    if (!root) return 'root must contain a non-empty topic.'
    return { message: 'Mind map tree replaced.', root: withKnownIds(root, known) }
  },

  mindmap_add_node(root, args) {
    const topic = trimmedText(args.topic)
    const targetId = trimmedText(args.targetNodeId)
    const relation = trimmedText(args.relation) || 'child'
    // Without a target the root is meant. That suits a child, but a sibling is then refused below,
    // since the root has no parent.
    const target = targetId ? findMindMapNode(root, targetId) : root
    if (!topic || !target || !['child', 'sibling'].includes(relation))
      return 'Invalid topic, targetNodeId, or relation.'
    const parent = relation === 'child' ? target : findMindMapParent(root, target.id)
    if (!parent || isFull(parent)) return 'Insert position not found or child limit reached.'
    const node = { children: [], id: newAgentMindMapNodeId(), topic }
    // The position counts among all children of the parent, for a sibling too: one added beside
    // the first of two children without a position comes third, not second.
    insert(parent, node, args.position)
    return { message: 'Mind map node added.', receipt: { createdNodeId: node.id }, root }
  },

  mindmap_update_node(root, args) {
    const node = findMindMapNode(root, trimmedText(args.nodeId))
    const topic = trimmedText(args.topic)
    if (!node || !topic) return 'Node not found or topic is empty.'
    node.topic = topic
    return { message: 'Mind map node updated.', receipt: { updatedNodeId: node.id }, root }
  },

  mindmap_delete_nodes(root, args) {
    const ids = new Set(Array.isArray(args.nodeIds) ? args.nodeIds.map(trimmedText).filter(Boolean) : [])
    if (ids.has(root.id)) return 'The root node cannot be deleted.'
    const deletedNodeIds: string[] = []
    const prune = (node: MindMapNode) => {
      node.children = node.children.filter(child => {
        // A removed topic takes its branch along, so the walk doesn't go below it. The receipt
        // names a but not b when both were asked for and b lies in a.
        if (ids.has(child.id)) deletedNodeIds.push(child.id)
        else prune(child)
        return !ids.has(child.id)
      })
    }
    prune(root)
    if (deletedNodeIds.length === 0) return 'None of the nodes was found.'
    return { message: 'Mind map node deleted.', receipt: { deletedNodeIds }, root }
  },

  mindmap_move_node(root, args) {
    const node = findMindMapNode(root, trimmedText(args.nodeId))
    const parentId = trimmedText(args.parentNodeId)
    const parent = parentId ? findMindMapNode(root, parentId) : root
    const before = node && findMindMapParent(root, node.id)
    if (!node || !parent || !before) return 'The root node cannot be moved, or the target node was not found.'
    // The containment check covers the node itself too. Without it the branch would be cut off
    // from the root and hang in its own descendants.
    if (mindMapContainsNode(node, parent.id) || isFull(parent))
      return 'Cannot move a node into itself or its own descendant.'
    // Removal comes first, so the position counts places without the node: in a, b, c, moving a to
    // 2 gives b, c, a. It also replaces the array, which insert must read afterwards when the
    // parent stays the same.
    before.children = before.children.filter(child => child !== node)
    insert(parent, node, args.position)
    return { message: 'Mind map node moved.', receipt: { movedNodeId: node.id }, root }
  },
}

const isFull = ({ children }: MindMapNode) => children.length >= MINDMAP_MAX_CHILDREN

function insert({ children }: MindMapNode, node: MindMapNode, position: unknown): void {
  // Negative positions become 0, and splice puts a place beyond the end at the end. A missing or
  // fractional position appends.
  const place = Number.isInteger(position) ? Math.max(0, position as number) : children.length
  children.splice(place, 0, node)
}
