import { findTool, type ToolHost, type ToolSurface } from '../../shared/agent-tools/index.ts'
import { TASK_KINDS } from '../../shared/tasks/task-kinds.ts'
import type { TabKind } from '../../shared/workspace-record.ts'
import type { ToolExecutor } from './tool-executor.ts'

/** The open editors that can carry out tool calls, by project and Task. */

export interface SurfaceToolRegistration {
  /** Undefined while the editor can't work yet. */
  createExecutor: () => ToolExecutor | undefined
  host: ToolHost
  surface: ToolSurface
}

const SURFACE_TOOL_EXECUTORS = new Map<string, SurfaceToolRegistration>()

function toolExecutorKey(projectId: string, tabId: string): string {
  return JSON.stringify([projectId, tabId])
}

/**
 * The last registration of a Task counts. An editor that is mounted again registers before the old one leaves, so the
 * answered function takes out its own registration only.
 */
export function registerSurfaceToolExecutor(
  projectId: string,
  tabId: string,
  registration: SurfaceToolRegistration,
): () => void {
  const key = toolExecutorKey(projectId, tabId)
  SURFACE_TOOL_EXECUTORS.set(key, registration)
  return () => {
    if (SURFACE_TOOL_EXECUTORS.get(key) === registration) SURFACE_TOOL_EXECUTORS.delete(key)
  }
}

export function surfaceToolRegistration(
  projectId: string,
  tabId: string,
): SurfaceToolRegistration | undefined {
  return SURFACE_TOOL_EXECUTORS.get(toolExecutorKey(projectId, tabId))
}

export function tabSupportsTool({ kind }: { kind: TabKind }, toolName: string): boolean {
  const { tools } = TASK_KINDS[kind]
  return tools !== undefined && findTool(tools.surface, toolName, tools.host) !== undefined
}

/** Whether an editor that is there takes a tool. A canvas takes those of every resource that lies on it. */
export function registrationOffersTool(
  { host, surface }: SurfaceToolRegistration,
  toolName: string,
): boolean {
  return findTool(surface === 'canvas' ? 'group' : surface, toolName, host) !== undefined
}
