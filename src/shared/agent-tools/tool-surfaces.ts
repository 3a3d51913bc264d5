/** What a run works on; it decides which tool families the agent sees. `none` offers no tools. */
export const TOOL_SURFACES = [
  'blocknote',
  'browser',
  'canvas',
  'design',
  'mindmap',
  'multitable',
  'workspace',
  'group',
  'none',
] as const
export type ToolSurface = (typeof TOOL_SURFACES)[number]

/** Tools that work on the same thing. */
export type ToolFamily = 'blocknote' | 'browser' | 'canvas' | 'mindmap' | 'multitable' | 'workspace'

/** Where the tools are carried out: on a canvas with its shapes, or in the one resource that a Task shows. */
export const TOOL_HOSTS = ['canvas', 'resource-tab'] as const
export type ToolHost = (typeof TOOL_HOSTS)[number]

const RESOURCE_TAB_SURFACES: readonly ToolSurface[] = ['blocknote', 'multitable', 'workspace']

export function isSurfaceSupported(host: ToolHost, surface: ToolSurface): boolean {
  return surface === 'none' || host === 'canvas' || RESOURCE_TAB_SURFACES.includes(surface)
}
