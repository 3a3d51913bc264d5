import { redactSensitiveText } from '../../shared/agent-tools/index.ts'
import { retitleMarkdownIfTitled } from '../../shared/document/index.ts'
import { isGitName } from '../../shared/entry-names.ts'
import { SerialQueue } from '../../shared/queue.ts'
import { tabOrderNodeId } from '../../shared/tasks/sidebar-order.ts'
import { findTaskGroup } from '../../shared/tasks/task-groups.ts'
import { findTask, shownTaskTitle } from '../../shared/tasks/task-model.ts'
import type { TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'
import { trackResourceCreatedByAgent } from '../base/analytics.ts'
import { runWithEditOrigin } from '../base/edit-origin.ts'
import { renameTarget } from '../files/rename-target.ts'
import { noteMade } from '../surface/agent-reads.ts'
import { archiveAgentTask, deleteTaskGroup } from '../tasks/archive-tasks.ts'
import { closeTask } from '../tasks/close-task.ts'
import { createWorkspaceTab } from '../tasks/create-task.ts'
import { createTaskGroup, moveTasks } from '../tasks/group-tasks.ts'
import { titleTargetOf } from '../workspace/title-drafts.ts'
import { getWorkspaceOf, type OpenWorkspace } from '../workspace/workspace-store.ts'
import { groupOfOrigin, looseAgentOf, type ToolCallOrigin, workspaceOfOrigin } from './call-origin.ts'
import {
  isTaskToolName,
  parseTaskToolArguments,
  type TaskToolArguments,
  type TaskToolName,
} from './task-arguments.ts'
import { describeTasksForTools, taskDeleteBlocker } from './task-list.ts'
import { openFiles, openUrls } from './task-opening.ts'
import {
  type ToolExecutor,
  toolErrorWithCode,
  toolFailure,
  toolSuccess,
  untilAborted,
} from './tool-executor.ts'

/** The tools that create, change and arrange Tasks, as a person does it in the sidebar. */

const CANCELLED = 'Task mutation was cancelled.'

export interface TaskToolContext {
  origin: ToolCallOrigin
  workspace: OpenWorkspace
  /** The group into which the run's Tasks go. */
  group: TaskGroup | undefined
  runId: string | undefined
}

type TaskTool<Name extends TaskToolName> = (
  args: TaskToolArguments<Name>,
  context: TaskToolContext,
) => ReturnType<ToolExecutor>

const TASK_TOOLS: { [Name in TaskToolName]: TaskTool<Name> } = {
  task_create: (args, context) =>
    args.kind ? createTask(args, args.kind, context) : createGroup(args, context),

  task_delete: async ({ taskId }, { workspace }) => {
    const group = findTaskGroup(workspace.groups, taskId)
    const tab = findTask(workspace.tabs, taskId)
    if (!group && !tab) return taskNotFound(taskId)
    const members = group ? workspace.tabs.filter(({ id }) => group.tabIds.includes(id)) : [tab!]
    const reason = members.map(taskDeleteBlocker).find(blocker => blocker !== undefined)
    if (reason) return toolErrorWithCode('PERMISSION_DENIED', reason)
    const remove = group ? deleteTaskGroup : tab!.kind === 'agent' ? archiveAgentTask : closeTask
    if (!(await remove(taskId))) return toolFailure('The Task could not be deleted.')
    return toolSuccess({ id: taskId }, `Task deleted: ${taskId}.`)
  },

  task_list: (_args, { origin, workspace }) => {
    const list = describeTasksForTools(workspace, origin)
    return toolSuccess(list, `Task space: ${list.groups.length} group(s), ${list.tasks.length} Task(s).`)
  },

  task_move: ({ groupId, taskIds, zone }, { workspace }) => {
    const fault = groupFault(workspace, groupId) ?? tasksFault(workspace, taskIds)
    if (fault) return fault
    if ((groupId === undefined) === (zone === undefined))
      return toolErrorWithCode('INVALID_ARGUMENT', 'Pass either groupId or zone as the place to move to.')
    const targetZone = zone === 'pinned' ? 'pinned' : 'regular'
    if (!moveTasks({ nodeIds: taskIds.map(tabOrderNodeId), targetGroupId: groupId, targetZone }))
      return toolErrorWithCode('CONFLICT', 'The Tasks could not be moved there.')
    return toolSuccess({ moved: taskIds }, `Moved ${taskIds.length} Task(s).`)
  },

  task_open_file: ({ groupId, paths }, context) =>
    groupFault(context.workspace, groupId) ?? openFiles(paths, groupId ?? context.group?.id, context),

  task_open_url: ({ groupId, titles, urls }, context) =>
    groupFault(context.workspace, groupId) ??
    openUrls({ titles, urls }, groupId ?? context.group?.id, context),

  task_update: async ({ taskId, title }, { runId, workspace }) => {
    const tab = findTask(workspace.tabs, taskId)
    const isGroup = findTaskGroup(workspace.groups, taskId) !== undefined
    if (!tab && !isGroup) return taskNotFound(taskId)
    // The title of a file is its name, by which Git would find it.
    if (tab?.filePath && isGitName(title))
      return toolErrorWithCode('INVALID_ARGUMENT', 'The name .git is reserved for Git.')
    const target = tab ? titleTargetOf(tab) : ({ id: taskId, kind: 'group' } as const)
    const before = referenceTo(workspace, taskId)
    await runWithEditOrigin(runId, () => renameTarget({ target, title }))
    const renamed = referenceTo(getWorkspaceOf(workspace.projectId), taskId)
    // A name that is taken leaves the old one, and tells the user by itself.
    if (!renamed || (renamed.title === before?.title && renamed.title !== title))
      return toolFailure('The Task could not be updated.')
    return toolSuccess(renamed, `Task renamed: ${renamed.title}.`)
  },
}

async function createTask(
  { groupId, markdown: text, title }: TaskToolArguments<'task_create'>,
  kind: WorkspaceTab['kind'],
  { group, origin, runId, workspace }: TaskToolContext,
) {
  if (groupId !== undefined && !findTaskGroup(workspace.groups, groupId)) {
    const message = `Task group not found: ${groupId}. Use task_search to confirm the group ID.`
    return toolErrorWithCode('RESOURCE_NOT_FOUND', message)
  }
  const markdown = text && redactSensitiveText(text)
  const destination = groupId ?? group?.id
  let stored: string | undefined
  const created = await createWorkspaceTab(kind, destination, {
    activate: false,
    resolveInitialTabData(name) {
      stored = markdown && retitleMarkdownIfTitled(markdown, title, name)
      return stored
    },
    source: 'agent_tool',
    sourceAgentTabId: looseAgentOf(workspace, origin),
    title,
  })
  if (!created) return toolFailure('The Task could not be created.')
  trackResourceCreatedByAgent(created.kind, runId)
  if (stored) noteMade(created.id, runId, stored)
  const redacted = markdown === text ? '' : ' Sensitive values were redacted before saving.'
  const reference = { ...(destination && { groupId: destination }), ...namedTask(created) }
  return toolSuccess(reference, `Task created: ${reference.title}.${redacted}`)
}

async function createGroup(
  { separateGroup, title }: TaskToolArguments<'task_create'>,
  { group, origin, workspace }: TaskToolContext,
) {
  if (group && !separateGroup)
    return toolSuccess(namedGroup(group), `Using current Task group: ${group.title}.`)
  const reservedForAgentTabId = separateGroup ? undefined : looseAgentOf(workspace, origin)
  const created = await createTaskGroup({ background: true, reservedForAgentTabId, title })
  if (!created) return toolFailure('The Task group could not be created.')
  return toolSuccess(namedGroup(created), `Task group ready: ${created.title}.`)
}

export function namedTask(tab: WorkspaceTab) {
  return { id: tab.id, kind: tab.kind, title: shownTaskTitle(tab) }
}

function namedGroup({ id, title }: TaskGroup) {
  return { id, kind: 'group', title }
}

function referenceTo(workspace: OpenWorkspace | undefined, id: string) {
  const tab = findTask(workspace?.tabs ?? [], id)
  if (tab) return namedTask(tab)
  const group = findTaskGroup(workspace?.groups, id)
  return group && namedGroup(group)
}

function taskNotFound(id: string) {
  return toolErrorWithCode(
    'RESOURCE_NOT_FOUND',
    `Task not found: ${id}. Use task_search to refresh the Task space.`,
  )
}

function groupFault({ groups }: OpenWorkspace, id: string | undefined) {
  if (id === undefined || findTaskGroup(groups, id)) return undefined
  const message = `Task group not found: ${id}. Use task_list to confirm the group ID.`
  return toolErrorWithCode('RESOURCE_NOT_FOUND', message)
}

function tasksFault({ tabs }: OpenWorkspace, ids: readonly string[]) {
  const unknown = ids.filter(id => !findTask(tabs, id))
  if (unknown.length === 0) return undefined
  const message = `Task not found: ${unknown.join(', ')}. Use task_list to refresh the Task space.`
  return toolErrorWithCode('RESOURCE_NOT_FOUND', message)
}

/** One change at a time, whichever chats ask: each is checked against what the one before it left. */
const changes = new SerialQueue()

export function createTaskMutationExecutor(origin: ToolCallOrigin): ToolExecutor {
  return async (toolName, args, { runId, signal }) => {
    const parsed = isTaskToolName(toolName) && parseTaskToolArguments(toolName, args)
    if (!parsed) {
      const message = 'Invalid Task mutation arguments. Check the tool schema and resend.'
      return toolErrorWithCode('INVALID_ARGUMENT', message)
    }
    const change = async () => {
      const workspace = workspaceOfOrigin(origin)
      if (!workspace) {
        const message =
          'The workspace switched, so the Task was not changed. Re-read the Task space before retrying.'
        return toolErrorWithCode('CONFLICT', message)
      }
      if (origin.groupId !== undefined && !findTaskGroup(workspace.groups, origin.groupId)) {
        const message =
          "This Run's task group is no longer available. Start a new query before changing Tasks."
        return toolErrorWithCode('CONFLICT', message)
      }
      const context = { group: groupOfOrigin(workspace, origin), origin, runId, workspace }
      return (TASK_TOOLS[toolName] as TaskTool<TaskToolName>)(parsed, context)
    }
    try {
      return await untilAborted(
        signal,
        CANCELLED,
        changes.run(async () => change(), signal),
      )
    } catch (error) {
      console.warn(`${toolName} failed.`, error)
      return toolFailure('Task mutation failed.')
    }
  }
}
