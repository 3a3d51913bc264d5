import type { ToolFamily, ToolHost, ToolSurface } from './tool-surfaces.ts'

/** What the editor of a kind of Task does for agents. */
export interface EditorTools {
  surface: ToolSurface
  host: ToolHost
  /** The families that the editor carries out by now. Agents see no tool that nobody carries out. */
  carriedOut: readonly ToolFamily[]
}
