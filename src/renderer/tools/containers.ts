import { SerialQueue } from '../../shared/queue.ts'
import { groupOfTask } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import { trackResourceCreatedByAgent } from '../base/analytics.ts'
import { requestClose } from '../tasks/close-task.ts'
import { createWorkspaceTab } from '../tasks/create-task.ts'
import { getWorkspace } from '../workspace/workspace-store.ts'
import { groupOfOrigin, looseAgentOf, type ToolCallOrigin, workspaceOfOrigin } from './call-origin.ts'
import { closeArguments, containerArguments } from './task-arguments.ts'
import { namedTask } from './task-changes.ts'
import { type ToolExecutor, toolFailure, toolSuccess, untilAborted } from './tool-executor.ts'

/** Whether the shown page is the file preview that a chat beside it was asked from: it is no stored Task. */
const isPreviewTabId = (id: string) => id.startsWith('preview:')

const NO_SHELL = 'The workspace shell is not available.'

/** Closes a Task as the user would, with the questions that they would get. */
export function createCloseTabExecutor(origin: ToolCallOrigin): ToolExecutor {
  return async (_toolName, args, { signal }) => {
    const parsed = closeArguments.safeParse(args)
    if (!parsed.success) return toolFailure('Invalid workspace tab close arguments.')
    if (!getWorkspace()) return toolFailure(NO_SHELL)
    const { tabId: id = origin.sourceTabId } = parsed.data
    const hasBoth = () => {
      const tabs = workspaceOfOrigin(origin)?.tabs ?? []
      return findTask(tabs, id) !== undefined && findTask(tabs, origin.sourceTabId) !== undefined
    }
    if (signal.aborted || !hasBoth()) {
      return toolFailure(
        'The workspace or source/target tab is no longer available, or the request was cancelled.',
      )
    }
    const assertAllowed = () => {
      const workspace = workspaceOfOrigin(origin)
      if (signal.aborted || !workspace || !findTask(workspace.tabs, origin.sourceTabId))
        throw new Error('Workspace tab close access was revoked.')
      if (origin.groupId === undefined) return
      const members = workspace.groups.find(group => group.id === origin.groupId)?.tabIds ?? []
      if (!members.includes(id) || !members.includes(origin.sourceTabId))
        throw new Error("The resource is no longer in this Run's task group.")
    }
    const close = async () => {
      assertAllowed()
      const closed = await requestClose(id, assertAllowed)
      return closed
        ? toolSuccess({ id, status: 'closed' }, 'Workspace tab closed.')
        : toolSuccess(
            { id, status: 'confirmation-required' },
            'The tab is still open; closing has not been confirmed or completed.',
          )
    }
    const failure = (error: unknown) =>
      toolFailure((error instanceof Error && error.message) || 'Workspace tab close failed.')
    return untilAborted(signal, 'Workspace tab close was cancelled.', close().catch(failure))
  }
}

const creations = new SerialQueue()

/** Creates an empty canvas or document for the agent to fill. */
export function createContainerExecutor(origin: ToolCallOrigin): ToolExecutor {
  return async (_toolName, args, { runId, signal }) => {
    const parsed = containerArguments.safeParse(args)
    if (!parsed.success) return toolFailure('Invalid workspace container creation arguments.')
    if (!getWorkspace()) return toolFailure(NO_SHELL)
    const { kind, title } = parsed.data
    const create = async () => {
      const workspace = workspaceOfOrigin(origin)
      if (!workspace) return toolFailure('The workspace switched, so the container was not created.')
      if (!isPreviewTabId(origin.sourceTabId) && !findTask(workspace.tabs, origin.sourceTabId))
        return toolFailure('The source container was closed, so a new workspace container was not created.')
      if (
        origin.groupId !== undefined &&
        groupOfTask(workspace.groups, origin.sourceTabId)?.id !== origin.groupId
      )
        return toolFailure("The source resource is no longer in this Run's task group.")
      const created = await createWorkspaceTab(kind, groupOfOrigin(workspace, origin)?.id, {
        activate: false,
        source: 'agent_tool',
        sourceAgentTabId: looseAgentOf(workspace, origin),
        title,
      })
      if (!created) return toolFailure('The workspace container could not be created.')
      trackResourceCreatedByAgent(created.kind, runId)
      return toolSuccess(
        namedTask(created),
        kind === 'canvas' ? 'Canvas container created.' : 'Document container created.',
      )
    }
    try {
      const cancelled = 'Workspace container creation was cancelled.'
      return await untilAborted(signal, cancelled, creations.run(create, signal))
    } catch (error) {
      console.warn('An agent could not create a container.', error)
      return toolFailure('The workspace container could not be created.')
    }
  }
}
