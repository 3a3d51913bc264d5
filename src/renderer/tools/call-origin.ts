import { findTaskGroup, groupOfTask } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { TaskGroup } from '../../shared/workspace-record.ts'
import { getWorkspaceOf, type OpenWorkspace } from '../workspace/workspace-store.ts'

/** Where a run's tool calls come from. */
export interface ToolCallOrigin {
  projectId: string
  /** The Task whose agent calls. */
  sourceTabId: string
  workspacePath: string
  /** The group that the run belongs to and may not leave. */
  groupId?: string
  /** The group that was made for what the run creates. */
  taskId?: string
}

/** The open project, only if it is still the one that the run works on. */
export function workspaceOfOrigin({ projectId, workspacePath }: ToolCallOrigin): OpenWorkspace | undefined {
  const workspace = getWorkspaceOf(projectId)
  return workspace?.rootPath === workspacePath ? workspace : undefined
}

/** The group into which a run's new Tasks go. */
export function groupOfOrigin(
  { groups }: OpenWorkspace,
  { sourceTabId, taskId }: ToolCallOrigin,
): TaskGroup | undefined {
  return (
    findTaskGroup(groups, taskId) ??
    groupOfTask(groups, sourceTabId) ??
    groups.find(group => group.reservedForAgentTabId === sourceTabId)
  )
}

/** The chat that calls, while it stands in no group: what it creates is gathered beside it. */
export function looseAgentOf(
  { groups, tabs }: OpenWorkspace,
  { sourceTabId }: ToolCallOrigin,
): string | undefined {
  const isLoose = findTask(tabs, sourceTabId)?.kind === 'agent' && !groupOfTask(groups, sourceTabId)
  return isLoose ? sourceTabId : undefined
}
