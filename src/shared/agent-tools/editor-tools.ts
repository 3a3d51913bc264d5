import type { TabKind } from '../workspace-record.ts'
import type { ToolFamily, ToolHost, ToolSurface } from './tool-surfaces.ts'

/** What the editor of a kind of Task does for agents. */
export interface EditorTools {
  surface: ToolSurface
  host: ToolHost
  /** The families that the editor carries out by now. Agents see no tool that nobody carries out. */
  carriedOut: readonly ToolFamily[]
}

export const TOOLS_BY_KIND: { readonly [Kind in TabKind]?: EditorTools } = {
  browser: { surface: 'browser', host: 'canvas', carriedOut: [] },
  canvas: { surface: 'canvas', host: 'canvas', carriedOut: [] },
  document: { surface: 'blocknote', host: 'resource-tab', carriedOut: [] },
  'multi-table': { surface: 'multitable', host: 'resource-tab', carriedOut: [] },
}

export function carriedOutSurfaces(): readonly EditorTools[] {
  return Object.values(TOOLS_BY_KIND).filter(({ carriedOut }) => carriedOut.length > 0)
}
