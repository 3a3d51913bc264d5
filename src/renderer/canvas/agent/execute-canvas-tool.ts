import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import type { PlainRecord } from '../../../shared/canvas/snapshot.ts'
import { membersOf, trimmedText } from '../../../shared/unknown-values.ts'
import { toolFailure } from '../../tools/tool-executor.ts'
import type { CanvasToolContext } from './canvas-agent.ts'
import { runDocumentTool } from './document-tools.ts'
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
  const args = membersOf(given)
  if (Object.hasOwn(SHAPE_TOOLS, toolName)) return SHAPE_TOOLS[toolName]!(context, args)
  if (toolName.startsWith('mindmap_')) return runMindMapTool(context, toolName, args)
  const isInDocument = toolName.startsWith('multitable_') && trimmedText(args.blockId) !== ''
  if (toolName.startsWith('blocknote_') || isInDocument) return runDocumentTool(context, toolName, args)
  if (toolName.startsWith('multitable_')) return runTableTool(context, toolName, args)
  return toolFailure(`The current tool is not wired to the canvas executor: ${toolName}`)
}
