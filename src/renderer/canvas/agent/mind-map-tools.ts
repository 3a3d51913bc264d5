import { mergeMindMaps } from '../../../shared/canvas/merge-mind-maps.ts'
import { applyMindMapTool } from '../../../shared/canvas/mind-map-tools.ts'
import {
  findMindMapNode,
  type MindMapNode,
  mindMapDataFromTree,
  mindMapTreeOf,
  normalizeMindMapNode,
  summarizeMindMap,
  withMindMapTree,
} from '../../../shared/canvas/mind-map-tree.ts'
import type { PlainRecord } from '../../../shared/canvas/snapshot.ts'
import { isEqual, mergeKnown } from '../../../shared/merge-lists.ts'
import { trimmedText } from '../../../shared/unknown-values.ts'
import { toolFailure, toolSuccess } from '../../tools/tool-executor.ts'
import { insertCanvasShape } from '../insert-shape.ts'
import { mergeWords } from '../merge-props.ts'
import type { CanvasToolContext } from './canvas-agent.ts'
import { assertUnlocked, targetShape } from './canvas-elements.ts'
import { tellKeptWords } from './known-shapes.ts'

const LABEL = 'mind map'

export async function runMindMapTool(context: CanvasToolContext, toolName: string, args: PlainRecord) {
  const { edit, editor } = context
  if (toolName === 'mindmap_create') {
    const root = normalizeMindMapNode(args.root)
    if (!root) return toolFailure('Invalid mind map root node.')
    const id = await edit(() => {
      const id = insertCanvasShape(editor, 'mind-elixir', { data: mindMapDataFromTree(root) })
      if (!editor.getShape(id)) throw new Error('Mind map not found after creation.')
      return id
    })
    return toolSuccess(summarizeMindMap(root, id), 'Mind map created.')
  }
  if (toolName === 'mindmap_get') {
    const { root, shape } = targetMindMap(context, args)
    context.noteRead(shape)
    return toolSuccess(summarizeMindMap(root, shape.id), 'Mind map read.')
  }
  const target = targetMindMap(context, args).shape
  context.knownProps(target)
  const changed = await edit(() => {
    const { root, shape } = targetMindMap(context, args)
    assertUnlocked(editor, [shape.id])
    const { data: mine } = shape.props
    const [known, ...older] = context.knownProps(shape).map(({ data }): unknown => data)
    // A whole tree is a change of the one that the agent has read.
    const isTree = toolName === 'mindmap_replace_tree'
    const given = isTree ? args : withKeptWords(root, [known, ...older], args)
    const result = applyMindMapTool(isTree ? (mindMapTreeOf(known) ?? root) : root, toolName, given)
    if (!result.success) return toolFailure(result.message)
    const data = isTree
      ? mergeKnown(mergeMindMaps, { base: known, mine, theirs: withMindMapTree(known, result.root) }, older)
      : withMindMapTree(mine, result.root)
    editor.updateShape({ id: shape.id, props: { data: data as typeof mine }, type: shape.type })
    const tree = mindMapTreeOf(data)!
    const isWhole = isEqual(tree, result.root) && given.topic === args.topic
    const view = { ...summarizeMindMap(tree, shape.id), ...result.receipt }
    return toolSuccess(view, tellKeptWords(result.message, isWhole))
  })
  // It tells all topics.
  const shape = editor.getShape(target.id)
  if (changed.success && shape) context.noteRead(shape)
  return changed
}

/** What the user has written in a topic since the agent has read it stays beside the agent's words. */
function withKeptWords(root: MindMapNode, known: readonly unknown[], args: PlainRecord): PlainRecord {
  const id = trimmedText(args.nodeId)
  const theirs = trimmedText(args.topic)
  const topicIn = (tree: MindMapNode | undefined) => tree && findMindMapNode(tree, id)?.topic
  const mine = topicIn(root)
  const [base, ...older] = known.map(data => topicIn(mindMapTreeOf(data)))
  if (!theirs || base === undefined || mine === undefined || mine === base) return args
  const words = older.filter(topic => topic !== undefined)
  return { ...args, topic: mergeWords({ base, mine, theirs }, words) }
}

function targetMindMap(context: CanvasToolContext, args: PlainRecord) {
  const shape = targetShape(context, args, 'mind-elixir', LABEL)
  const root = mindMapTreeOf(shape.props.data)
  if (!root) throw new Error(`Target ${LABEL} not found.`)
  return { root, shape }
}
