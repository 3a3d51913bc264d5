/*
 * Carries out tool calls of a chat on the members of its tab group. Calls pass through one serial
 * queue to `execute`, which takes the target ID out of the arguments and picks a route: workspace
 * tools go to a workspace executor whose origin names the group, other tools to the editor of the
 * target member once it has mounted. Membership is looked up in the store each time it matters and
 * not remembered, so a tab that leaves the group is refused even in the middle of a call. Errors
 * thrown on the way end as failure results.
 */
import { surfaceTakesTool } from '../../shared/agent-tools/index.ts'
import { groupProjectId } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { AgentBridge } from '../workspace/agent-bridge.ts'
import { subscribeWorkspace, wakeTasks } from '../workspace/workspace-store.ts'
import { type ToolCallOrigin, workspaceOfOrigin } from './call-origin.ts'
import { createSerialQueue } from './serial-queue.ts'
import { tabSupportsTool, waitForSurface } from './surface-executors.ts'
import { type ToolCallOptions, type ToolExecutor, toolFailure } from './tool-executor.ts'
import { createWorkspaceToolExecutor, isWorkspaceToolName } from './workspace-executor.ts'

export interface GroupToolCallOrigin extends ToolCallOrigin {
  groupId: string
}

const EDITOR_WAIT_MS = 10_000
const REVOKED = 'Group resource access was revoked.'

/** These two act on one Task of the group; the other workspace tools on the group as a whole. */
const MEMBER_WORKSPACE_TOOLS = ['workspace_close_tab', 'workspace_create_container']

/** The tools of a chat that stands in a group: they reach every member, and run one after another. */
export function createGroupToolExecutor(origin: GroupToolCallOrigin): ToolExecutor {
  const { groupId, projectId, sourceTabId } = origin
  const queue = createSerialQueue()
  // Keyed by the mounted surface: calls to the same one share a run executor, and an editor that
  // mounts again gets a new one.
  const executors = new Map<AgentBridge, ToolExecutor>()

  // Gives undefined when the workspace or group is gone, and also when the group's tabs now belong
  // to another project.
  const findGroup = () => {
    const workspace = workspaceOfOrigin(origin)
    const group = workspace?.groups.find(({ id }) => id === groupId)
    return group && workspace && groupProjectId(group, workspace.tabs) === projectId
      ? { group, tabs: workspace.tabs }
      : undefined
  }
  // Without an ID this means the calling chat itself, so callers that need an explicit target must
  // check for undefined first.
  const findMember = (tabId: string | undefined): WorkspaceTab | undefined => {
    const found = findGroup()
    const id = tabId ?? sourceTabId
    return found?.group.tabIds.includes(id) ? findTask(found.tabs, id) : undefined
  }
  const workspaceOrigin = (): ToolCallOrigin => {
    const found = findGroup()
    if (!found) throw new Error(REVOKED)
    // A chat that has left the group is replaced by the first tab that is still a member, and a
    // group without tabs by the group's own ID. Only a missing group counts as revoked here.
    const source = findMember(undefined) ?? found.tabs.find(({ id }) => found.group.tabIds.includes(id))
    return { ...origin, sourceTabId: source?.id ?? groupId, taskId: groupId }
  }

  /** Waits for the member's editor, which mounts when it is first needed. */
  const waitForEditor = async (member: WorkspaceTab, toolName: string, signal: AbortSignal) => {
    // A second controller beside the caller's, so that losing the member ends the wait with its
    // own message.
    const revoked = new AbortController()
    // Subscribed before the wake below, so that no store change from then on is missed.
    const unsubscribe = subscribeWorkspace(() => {
      if (!findMember(member.id)) revoked.abort(new Error(REVOKED))
    })
    try {
      wakeTasks(projectId, [member.id])
      const surface = await waitForSurface(projectId, member.id, {
        signal: AbortSignal.any([signal, revoked.signal]),
        timeoutMs: EDITOR_WAIT_MS,
      })
      if (!surface)
        throw new Error('The group resource editor did not become ready. Its saved content was not changed.')
      // The tab passed a check before the wait, but what has really mounted, and in which host,
      // can still refuse the tool.
      if (!surfaceTakesTool(surface.surface, toolName, surface.host))
        throw new Error('The loaded resource does not support this tool.')
      const executor = executors.get(surface) ?? surface.createRunToolExecutor()
      executors.set(surface, executor)
      return executor
    } finally {
      // Also runs after a timeout or an abort; otherwise each call would leave a listener on the
      // store.
      unsubscribe()
    }
  }

  const execute = async (toolName: string, args: unknown, options: ToolCallOptions) => {
    const { signal } = options
    if (typeof args !== 'object' || args === null || Array.isArray(args))
      throw new Error('Invalid group tool arguments.')
    const { workspaceTabId, ...rest } = args as Record<string, unknown>
    // `workspace_close_tab` names its target in `tabId`, which stays in `rest` and is passed on.
    // `workspaceTabId` is removed for every tool.
    const targetId = toolName === 'workspace_close_tab' ? rest.tabId : workspaceTabId
    if (targetId !== undefined && typeof targetId !== 'string') throw new Error('Invalid group resource ID.')
    // The run may have been stopped while this call stood in the queue.
    signal.throwIfAborted()
    if (isWorkspaceToolName(toolName)) {
      const own = workspaceOrigin()
      // A call without a target isn't refused here; it goes on to the workspace executor with the
      // group's origin.
      if (MEMBER_WORKSPACE_TOOLS.includes(toolName) && targetId !== undefined && !findMember(targetId))
        throw new Error("The resource is no longer in this Run's task group or workspace.")
      return createWorkspaceToolExecutor(own)(toolName, rest, options)
    }
    // Has to come before `findMember`, which would take undefined for the chat itself.
    if (targetId === undefined) throw new Error('Select a group resource with workspaceTabId.')
    const member = findMember(targetId)
    if (!member) throw new Error("The resource is no longer in this Run's task group or workspace.")
    if (!tabSupportsTool(member, toolName))
      throw new Error('This tool is not supported by the target resource.')
    // Also handed to the editor with the options, so that it can check again during its own work.
    const assertAccess = () => {
      signal.throwIfAborted()
      if (!findMember(member.id)) throw new Error(REVOKED)
    }
    const editor = await waitForEditor(member, toolName, signal)
    // The group can change, or the run stop, between the mounting of the editor and this point.
    assertAccess()
    return editor(toolName, rest, { ...options, assertAccess })
  }

  // The catch stands behind the queue, so a rejection by the queue itself becomes a failure result
  // too. Thrown values that aren't errors, and errors with no message, get the general text.
  return (toolName, args, options) =>
    queue(options.signal, () => execute(toolName, args, options)).catch(error =>
      toolFailure((error instanceof Error && error.message) || 'Group tool execution failed.'),
    )
}
