import { applyMindMapTool } from '../../../shared/canvas/mind-map-tools.ts'
import {
  mindMapDataFromTree,
  mindMapTreeOf,
  normalizeMindMapNode,
  summarizeMindMap,
  withMindMapTree,
} from '../../../shared/canvas/mind-map-tree.ts'
import type { PlainRecord } from '../../../shared/canvas/snapshot.ts'
import { toolFailure, toolSuccess } from '../../tools/tool-executor.ts'
import { insertCanvasShape } from '../insert-shape.ts'
import type { CanvasToolContext } from './canvas-agent.ts'
import { assertUnlocked, targetShape } from './canvas-elements.ts'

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
  return edit(() => {
    const { root, shape } = targetMindMap(context, args)
    assertUnlocked(editor, [shape.id])
    // The topics of a whole tree may have no IDs: they are those that the agent knows.
    const isAnew = toolName === 'mindmap_replace_tree'
    const known = isAnew ? mindMapTreeOf(context.asKnown(shape).props.data) : undefined
    const result = applyMindMapTool(known ?? root, toolName, args)
    if (!result.success) return toolFailure(result.message)
    const data = withMindMapTree(shape.props.data, result.root)
    const written = context.write(shape, { data }, { isAnew })
    const tree = mindMapTreeOf(written.props.data)!
    return toolSuccess({ ...summarizeMindMap(tree, shape.id), ...result.receipt }, result.message)
  })
}

function targetMindMap(context: CanvasToolContext, args: PlainRecord) {
  const shape = targetShape(context, args, 'mind-elixir', LABEL)
  const root = mindMapTreeOf(shape.props.data)
  if (!root) throw new Error(`Target ${LABEL} not found.`)
  return { root, shape }
}
