import { TASK_KINDS } from '../tasks/task-kinds.ts'
import { BROWSER_TOOLS } from './browser-tools.ts'
import { CANVAS_TOOLS } from './canvas-tools.ts'
import { DOCUMENT_TOOLS } from './document-tools.ts'
import type { EditorTools } from './editor-tools.ts'
import { MINDMAP_TOOLS } from './mindmap-tools.ts'
import { MULTITABLE_TOOLS } from './multitable-tools.ts'
import type { JsonSchema } from './schema-check.ts'
import { type AgentToolDefinition, nonBlank } from './tool-definition.ts'
import type { ToolFamily, ToolHost, ToolSurface } from './tool-surfaces.ts'
import { WORKSPACE_TOOLS } from './workspace-tools.ts'

/** Every tool by which an agent acts on the user's workspace. Pages and main process read the same list. */
export const TOOL_FAMILIES = {
  multitable: MULTITABLE_TOOLS,
  blocknote: DOCUMENT_TOOLS,
  browser: BROWSER_TOOLS,
  canvas: CANVAS_TOOLS,
  mindmap: MINDMAP_TOOLS,
  workspace: WORKSPACE_TOOLS,
} as const satisfies Record<ToolFamily, readonly AgentToolDefinition[]>

export const ALL_TOOLS: readonly AgentToolDefinition[] = Object.values(TOOL_FAMILIES).flat()
const toolsByName = new Map(ALL_TOOLS.map(tool => [tool.name, tool]))

export function getToolDefinition(name: string): AgentToolDefinition | undefined {
  return toolsByName.get(name)
}

export const SURFACE_TOOL_FAMILIES: Record<Exclude<ToolSurface, 'none'>, readonly ToolFamily[]> = {
  group: ['canvas', 'blocknote', 'mindmap', 'multitable', 'workspace'],
  blocknote: ['blocknote', 'multitable', 'workspace'],
  browser: ['browser', 'workspace'],
  canvas: ['blocknote', 'canvas', 'mindmap', 'multitable', 'workspace'],
  design: ['canvas', 'workspace'],
  mindmap: ['mindmap', 'workspace'],
  multitable: ['multitable', 'workspace'],
  workspace: ['workspace'],
}

const DESIGN_TOOLS = [
  'canvas_create_dom_component',
  'canvas_get_shape',
  'canvas_insert_asset',
  'canvas_update_shape',
  'workspace_create_container',
  'workspace_close_tab',
]

/** Reading other resources is for conversations about the workspace; an editor's agent works on what it has open. */
const RESOURCE_READING_TOOLS = ['workspace_search_resources', 'workspace_read_resource']
const RESOURCE_READING_SURFACES: readonly ToolSurface[] = ['workspace', 'browser']

const COMMON_RESOURCE_TAB_TOOLS = [
  'task_schedule_create',
  'task_create',
  'task_list',
  'task_move',
  'task_open_file',
  'task_open_url',
  'task_search',
  'task_update',
  'workspace_create_container',
  'workspace_close_tab',
  'workspace_delete_directory',
  'workspace_delete_file',
  'workspace_read_resource',
  'workspace_search_resources',
  'workspace_write_file',
]
const namesOf = (tools: readonly AgentToolDefinition[], except: string) =>
  tools.map(tool => tool.name).filter(name => name !== except)
/** What creates a shape needs a canvas around it. */
const RESOURCE_TAB_TABLE_TOOLS = namesOf(MULTITABLE_TOOLS, 'multitable_create')

export const RESOURCE_TAB_TOOL_ALLOWLIST: Partial<Record<ToolSurface, ReadonlySet<string>>> = {
  multitable: new Set([...RESOURCE_TAB_TABLE_TOOLS, ...COMMON_RESOURCE_TAB_TOOLS]),
  blocknote: new Set([
    ...namesOf(DOCUMENT_TOOLS, 'blocknote_create_document'),
    ...RESOURCE_TAB_TABLE_TOOLS,
    ...COMMON_RESOURCE_TAB_TOOLS,
  ]),
  workspace: new Set([...COMMON_RESOURCE_TAB_TOOLS, 'task_delete']),
}

const GROUP_HINT =
  " In a task group, workspaceTabId selects the containing resource. For a standalone document or table, shapeId is that tab's ID; for canvas shapes, use the shape ID returned by canvas tools."
const workspaceTabId = nonBlank('Exact tab ID of a resource in the selected task group.')

/** The tools of an agent Task, which reach every member of its group and therefore name the member. */
export const GROUP_CANVAS_TOOLS: readonly AgentToolDefinition[] = SURFACE_TOOL_FAMILIES.group
  .flatMap(family => [...TOOL_FAMILIES[family]])
  .map(tool =>
    /^(workspace|task)_/.test(tool.name)
      ? tool
      : {
          ...tool,
          description: tool.description + GROUP_HINT,
          inputSchema: withWorkspaceTabId(tool.inputSchema),
        },
  )

/**
 * Adds the argument to a schema. Alternatives are checked by themselves, so each needs the argument too, and those
 * that leave the outer properties to the outside would refuse them without a copy.
 */
export function withWorkspaceTabId(schema: JsonSchema): JsonSchema {
  const { additionalProperties, anyOf, properties = {}, required = [] } = schema
  const rewritten = {
    ...schema,
    properties: { ...(properties as JsonSchema), workspaceTabId },
    required: [...(required as string[]), 'workspaceTabId'],
  }
  if (!Array.isArray(anyOf)) return rewritten
  return {
    ...rewritten,
    anyOf: anyOf.map((alternative: JsonSchema) =>
      withWorkspaceTabId({
        ...(additionalProperties !== undefined && { additionalProperties }),
        ...alternative,
        properties:
          alternative.additionalProperties === false
            ? alternative.properties
            : { ...(properties as JsonSchema), ...(alternative.properties as JsonSchema | undefined) },
      }),
    ),
  }
}

const EDITORS = Object.values(TASK_KINDS).flatMap(({ tools }) => tools ?? [])

const listsBySurface = new Map<string, readonly AgentToolDefinition[]>()

/** The tools that a run sees. The same list object each time, so that callers can compare and cache. */
export function toolsForSurface(
  surface: ToolSurface,
  host: ToolHost = 'canvas',
): readonly AgentToolDefinition[] {
  const key = `${host} ${surface}`
  let tools = listsBySurface.get(key)
  if (!tools) {
    tools = carriedOutTools(surface, host, EDITORS)
    listsBySurface.set(key, tools)
  }
  return tools
}

/**
 * What is left of a surface's tools when only these editors work. One that many editors share, such as a group, has
 * what any of them takes.
 */
export function carriedOutTools(
  surface: ToolSurface,
  host: ToolHost,
  editors: readonly EditorTools[],
): readonly AgentToolDefinition[] {
  const isShared = !EDITORS.some(editor => editor.surface === surface)
  const carriedOut = new Set(WORKSPACE_TOOLS.map(tool => tool.name))
  for (const editor of editors) {
    if (!isShared && editor.surface !== surface) continue
    const families = editor.carriedOut.flatMap(
      (family): readonly AgentToolDefinition[] => TOOL_FAMILIES[family],
    )
    for (const { name } of families) {
      if (surfaceTakesTool(editor.surface, name, editor.host)) carriedOut.add(name)
    }
  }
  return allToolsForSurface(surface, host).filter(tool => carriedOut.has(tool.name))
}

/** The tools that a surface is meant for, whether or not there is an editor yet that carries them out. */
export function allToolsForSurface(
  surface: ToolSurface,
  host: ToolHost = 'canvas',
): readonly AgentToolDefinition[] {
  if (surface === 'none') return []
  if (surface === 'group') return host === 'canvas' ? GROUP_CANVAS_TOOLS : []
  const tools = SURFACE_TOOL_FAMILIES[surface].flatMap(
    (family): readonly AgentToolDefinition[] => TOOL_FAMILIES[family],
  )
  if (host === 'resource-tab') {
    const allowed = RESOURCE_TAB_TOOL_ALLOWLIST[surface]
    return tools.filter(tool => allowed?.has(tool.name))
  }
  if (surface === 'design') return tools.filter(tool => DESIGN_TOOLS.includes(tool.name))
  if (RESOURCE_READING_SURFACES.includes(surface)) return tools
  return tools.filter(tool => !RESOURCE_READING_TOOLS.includes(tool.name))
}

export function surfaceTakesTool(surface: ToolSurface, name: string, host: ToolHost): boolean {
  return allToolsForSurface(surface, host).some(tool => tool.name === name)
}

/** A tool that a run sees. */
export function findTool(
  surface: ToolSurface,
  name: string,
  host: ToolHost = 'canvas',
): AgentToolDefinition | undefined {
  return toolsForSurface(surface, host).find(tool => tool.name === name)
}
