import { groupOfTask, groupProjectId } from '../../shared/tasks/task-groups.ts'
import { getWorkspaceOf } from '../shell/index.ts'
import {
  createGroupToolExecutor,
  createWorkspaceToolExecutor,
  type ToolExecutor,
  toolFailure,
} from '../tools/index.ts'

/** Nothing can edit documents, tables or canvases for an agent yet, so a chat offers the workspace's own tools. */
export const AGENT_TAB_TOOLS = {
  promptProfile: 'agent-tab',
  toolHost: 'canvas',
  toolSurface: 'workspace',
} as const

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
    if (!group || groupProjectId(group, workspace.tabs) !== projectId)
      return create.createWorkspaceToolExecutor(origin)(toolName, args, options)
    let execute = groupExecutors.get(group.id)
    if (!execute) {
      execute = create.createGroupToolExecutor({ ...origin, groupId: group.id })
      groupExecutors.set(group.id, execute)
    }
    return execute(toolName, args, options)
  }
}
