import type { TLShape } from 'tldraw'
import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import { mindMapTreeOf } from '../../../shared/canvas/mind-map-tree.ts'
import type { PlainRecord } from '../../../shared/canvas/snapshot.ts'
import { membersOf, trimmedText } from '../../../shared/unknown-values.ts'
import { NOT_CHANGED_YET } from '../../surface/agent-reads.ts'
import { toolFailure, toolSuccess } from '../../tools/tool-executor.ts'
import type { CanvasToolContext } from './canvas-agent.ts'
import { fittingElements, toCanvasElement } from './canvas-elements.ts'
import { runDocumentTool } from './document-tools.ts'
import { UntoldShapes } from './known-shapes.ts'
import { runMindMapTool } from './mind-map-tools.ts'
import { SHAPE_TOOLS } from './shape-tools.ts'
import { runTableTool } from './table-tools.ts'

/** Carries out one tool. Whatever it throws is what the agent reads. */
export type CanvasTool = (context: CanvasToolContext, args: PlainRecord) => ToolResult | Promise<ToolResult>

export async function executeCanvasTool(
  context: CanvasToolContext,
  toolName: string,
  given: unknown,
): Promise<ToolResult> {
  try {
    return await runTool(context, toolName, membersOf(given))
  } catch (error) {
    if (!(error instanceof UntoldShapes)) throw error
    return toolSuccess(standing(toolName, error.shapes), NOT_CHANGED_YET)
  }
}

function runTool(context: CanvasToolContext, toolName: string, args: PlainRecord) {
  if (Object.hasOwn(SHAPE_TOOLS, toolName)) return SHAPE_TOOLS[toolName]!(context, args)
  if (toolName.startsWith('mindmap_')) return runMindMapTool(context, toolName, args)
  const isInDocument = toolName.startsWith('multitable_') && trimmedText(args.blockId) !== ''
  if (toolName.startsWith('blocknote_') || isInDocument) return runDocumentTool(context, toolName, args)
  if (toolName.startsWith('multitable_')) return runTableTool(context, toolName, args)
  return toolFailure(`The current tool is not wired to the canvas executor: ${toolName}`)
}

/** What stands in the shapes that a tool would have changed, for an agent that has something else in mind. */
function standing(toolName: string, shapes: readonly TLShape[]): object {
  const [shape] = shapes
  if (toolName.startsWith('blocknote_') && shape?.type === 'blocknote')
    return { currentMarkdown: shape.props.markdown, id: shape.id }
  const currentTree = shape?.type === 'mind-elixir' ? mindMapTreeOf(shape.props.data) : undefined
  if (toolName.startsWith('mindmap_') && currentTree)
    return { currentTree, rootId: currentTree.id, shapeId: shape!.id, topic: currentTree.topic }
  const elements = shapes.map(shape => toCanvasElement(shape))
  // One shape was to be changed, or some to be deleted.
  return { ...elements[0], currentShapes: fittingElements(elements), deletedShapeIds: [] }
}
