import { groupOfTask, groupProjectId } from '../../../shared/tasks/task-groups.ts'
import { reserveTaskGroupForAgent, ungroupTaskGroup } from '../../tasks/group-tasks.ts'
import type { ToolCallOrigin } from '../../tools/call-origin.ts'
import { createGroupToolExecutor } from '../../tools/group-executor.ts'
import { type ToolExecutor, toolFailure } from '../../tools/tool-executor.ts'
import { createWorkspaceToolExecutor } from '../../tools/workspace-executor.ts'
import { getWorkspaceOf } from '../../workspace/workspace-store.ts'
import type { RunBinding } from './run-binding.ts'

/** What a chat Task asks for, in a group or not: it may be gathered in one while it runs. */
export const AGENT_TAB_TOOLS = {
  promptProfile: 'agent-tab',
  toolHost: 'canvas',
  toolSurface: 'group',
} as const

export function bindAgentTask(source: ToolSource): RunBinding {
  return { createExecutor: () => createRunToolExecutor(source), session: AGENT_TAB_TOOLS }
}

export interface ToolSource {
  tabId: string
  projectId: string | undefined
  workspacePath: string
}

/**
 * The tools of one run. Each call goes where the chat stands by then: a chat that creates a canvas is gathered in a
 * group with it, and its next call must reach that canvas. A group's executor does one call after another, so the
 * run keeps the one that it has.
 */
export function createRunToolExecutor(
  source: ToolSource,
  create = { createGroupToolExecutor, createWorkspaceToolExecutor },
): ToolExecutor {
  const groupExecutors = new Map<string, ToolExecutor>()
  return (toolName, args, options) => {
    const { projectId, tabId: sourceTabId, workspacePath } = source
    const workspace = projectId === undefined ? undefined : getWorkspaceOf(projectId)
    if (projectId === undefined || workspace?.rootPath !== workspacePath) {
      return toolFailure('The source workspace container is unavailable.')
    }
    const origin = { projectId, sourceTabId, workspacePath }
    const group = groupOfTask(workspace.groups, sourceTabId)
    if (!group || groupProjectId(group, workspace.tabs) !== projectId) {
      return executeForLooseChat(origin, toolName, args, options.signal, origin =>
        create.createWorkspaceToolExecutor(origin)(toolName, args, options),
      )
    }
    let execute = groupExecutors.get(group.id)
    if (!execute) {
      execute = create.createGroupToolExecutor({ ...origin, groupId: group.id })
      groupExecutors.set(group.id, execute)
    }
    return execute(toolName, args, options)
  }
}

const TASK_CREATING_TOOLS = ['task_open_file', 'task_open_url', 'workspace_create_container']

/**
 * A call of a chat that stands in no group yet. What it creates belongs together with the chat, in one group: the one
 * that the agent asks for by name, or one that is made first. Nothing created, nothing grouped.
 */
async function executeForLooseChat(
  origin: ToolCallOrigin,
  toolName: string,
  args: unknown,
  signal: AbortSignal,
  execute: (origin: ToolCallOrigin) => ReturnType<ToolExecutor>,
) {
  const { projectId, sourceTabId: sourceAgentTabId } = origin
  const joinGroup = () => reserveTaskGroupForAgent({ projectId, sourceAgentTabId })
  const { kind, separateGroup } = toolName === 'task_create' ? { ...(args as TaskRequest) } : {}
  if (toolName === 'task_create' && kind === undefined) {
    const result = await execute(origin)
    if (result.success && !separateGroup) await joinGroup()
    return result
  }
  if (kind === undefined && !TASK_CREATING_TOOLS.includes(toolName)) return execute(origin)

  const taskId = await joinGroup()
  if (taskId === undefined) return toolFailure('The source Task group is unavailable.')
  const result = signal.aborted
    ? toolFailure('Task creation was canceled.')
    : await execute({ ...origin, taskId })
  const group = getWorkspaceOf(projectId)?.groups.find(({ id }) => id === taskId)
  if (!result.success && group?.tabIds.join() === sourceAgentTabId) ungroupTaskGroup(taskId)
  return result
}

interface TaskRequest {
  kind?: unknown
  separateGroup?: unknown
}
