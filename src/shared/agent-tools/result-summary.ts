import { getToolDefinition, TOOL_FAMILIES } from './catalogue.ts'
import type { JsonSchema } from './schema-check.ts'
import type { ToolResult } from './tool-result.ts'

const changes = (family: 'blocknote' | 'multitable') =>
  TOOL_FAMILIES[family].filter(tool => !tool.annotations.readOnlyHint).map(tool => tool.name)

/**
 * Tools that answer with all of what they changed a part of. Moved and copied shapes are left out: their answers are
 * lists; so are whole mind maps, whose new node ids the agent needs.
 */
export const MUTATING_TOOL_NAMES: ReadonlySet<string> = new Set([
  ...changes('blocknote'),
  ...changes('multitable'),
  'canvas_create_shape',
  'canvas_connect_shapes',
  'canvas_insert_asset',
  'canvas_create_dom_component',
  'canvas_update_shape',
  'canvas_delete_shapes',
  'canvas_resize_shape',
  'mindmap_add_node',
  'mindmap_update_node',
  'mindmap_delete_nodes',
  'mindmap_move_node',
])

const resultFields = new Map<string, readonly string[]>()

function resultFieldsOf(toolName: string): readonly string[] {
  let fields = resultFields.get(toolName)
  if (!fields) {
    const output = getToolDefinition(toolName)?.outputSchema.properties as { data?: JsonSchema } | undefined
    fields = Object.keys((output?.data?.properties as object | undefined) ?? {})
    resultFields.set(toolName, fields)
  }
  return fields
}

/** A small edit of a long document would otherwise send the whole document back into the conversation. */
export function summarizeToolResult(toolName: string, result: ToolResult): ToolResult {
  if (!result.success || !MUTATING_TOOL_NAMES.has(toolName)) return result
  const { data } = result
  if (typeof data !== 'object' || data === null || Array.isArray(data)) return result
  const kept = resultFieldsOf(toolName).filter(field => Object.hasOwn(data, field))
  return { ...result, data: Object.fromEntries(kept.map(field => [field, (data as JsonSchema)[field]])) }
}
