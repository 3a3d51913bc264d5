import type { ArchivedAgentTab } from '../../shared/conversation.ts'
import {
  addClosedDrafts,
  closedDraftTimes,
  closedGroupDraft,
  unexpiredClosedDrafts,
  withoutDraftsOf,
} from '../../shared/tasks/closed-drafts.ts'
import {
  nextTabAfterClose,
  restoreArchivedAgentSession,
  withResolvedOrder,
} from '../../shared/tasks/sidebar-order.ts'
import { findTaskGroup, groupOfTask, removeTaskGroup } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { ClosedDraft, TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'
import { trackContentDeleted, trackTabClosed } from '../base/analytics.ts'
import { awaitChange } from '../base/keyboard.ts'
import { toast } from '../controls/toast.tsx'
import {
  type ArchivedSession,
  type ArchiveHandle,
  archiveAgentSessions,
  prepareAgentSessionArchive,
  rollbackAgentSessionArchives,
} from '../workspace/agent-session-archive.ts'
import { requestFocusFileTask } from '../workspace/editor-requests.ts'
import { markUnsaved, runInSaveChain, workspaceSaved, writeWorkspace } from '../workspace/workspace-saving.ts'
import {
  getWorkspace,
  getWorkspaceOf,
  type OpenWorkspace,
  setGroupExpanded,
  updateWorkspace,
} from '../workspace/workspace-store.ts'
import { confirmed } from './confirm-close.ts'
import { leaveClosedTask } from './show-task.ts'

/** The open project without some of its Tasks. The neighbour of the shown one takes its place. */
export function withoutTasks(workspace: OpenWorkspace, closingIds: ReadonlySet<string>): OpenWorkspace {
  const { activeTabId } = workspace
  const next =
    activeTabId !== null && closingIds.has(activeTabId)
      ? nextTabAfterClose({ ...workspace, closingIds, tabId: activeTabId })
      : undefined
  const stays = (id: string) => !closingIds.has(id)
  return {
    ...workspace,
    activeTabId: activeTabId !== null && closingIds.has(activeTabId) ? (next?.id ?? null) : activeTabId,
    awakeTabIds: new Set([...workspace.awakeTabIds].filter(stays)),
    groups: workspace.groups.map(group =>
      group.tabIds.every(stays) ? group : { ...group, tabIds: group.tabIds.filter(stays) },
    ),
    tabs: workspace.tabs.filter(tab => stays(tab.id)),
  }
}

/** The chats that are on their way to the archive. Each may take as long as its agent needs to stop, and keeps no other. */
const archiving = new Map<string, Promise<unknown>>()
const areLeaving = (tabs: readonly WorkspaceTab[]) => tabs.some(({ id }) => archiving.has(id))
const haveLeft = (tabs: readonly WorkspaceTab[]) =>
  Promise.allSettled(tabs.map(({ id }) => archiving.get(id)))

interface ArchiveBatch {
  workspace: OpenWorkspace
  chats: readonly WorkspaceTab[]
  /** Which chats the change is about now. When they are others than the prepared ones, nothing is done. */
  currentChats: (workspace: OpenWorkspace) => readonly WorkspaceTab[]
  changedMessage: string
  change: (workspace: OpenWorkspace) => OpenWorkspace
}

const idsOf = (tabs: readonly WorkspaceTab[]) =>
  tabs
    .map(tab => tab.id)
    .sort()
    .join('\n')

/**
 * Archives chats and removes them from the project in one go. When any step fails, the conversations, the stored
 * record and the window are as they were, and the failure reaches the caller.
 */
async function archiveInOneGo(batch: ArchiveBatch): Promise<boolean> {
  const going = goToArchive(batch)
  for (const { id } of batch.chats) archiving.set(id, going)
  try {
    return await going
  } finally {
    for (const { id } of batch.chats) archiving.delete(id)
  }
}

async function goToArchive({
  chats,
  change,
  changedMessage,
  currentChats,
  workspace,
}: ArchiveBatch): Promise<boolean> {
  const { projectId, rootPath } = workspace
  const handles: ArchiveHandle[] = []
  const archives: ArchivedSession[] = []
  let replaced: OpenWorkspace | undefined
  try {
    for (const chat of chats) handles.push(await prepareAgentSessionArchive(chat.id))
    const done = await runInSaveChain(async () => {
      const current = getWorkspaceOf(projectId)
      if (!current) return false
      if (idsOf(currentChats(current)) !== idsOf(chats)) throw new Error(changedMessage)
      await archiveAgentSessions(chats, current, rootPath, archives)
      // What the user changed while the conversations were being saved goes along.
      const latest = getWorkspaceOf(projectId) ?? current
      const stored = await writeWorkspace(change(latest))
      replaced = { ...latest, stored }
      for (const handle of handles) handle.commit()
      updateWorkspace(projectId, change)
      return true
    })
    if (!done) for (const handle of handles) handle.cancel()
    return done
  } catch (error) {
    if (replaced) markUnsaved(replaced)
    await rollbackAgentSessionArchives(handles, archives)
    if (replaced) await workspaceSaved()
    throw error
  }
}

function archiveChats(
  workspace: OpenWorkspace,
  chats: readonly WorkspaceTab[],
  sparesShown = false,
): Promise<boolean> {
  const closingIds = new Set(chats.map(({ id }) => id))
  return archiveInOneGo({
    change: current => ({
      ...withoutTasks(current, closingIds),
      closedDrafts: withoutDraftsOf(current.closedDrafts, closingIds),
    }),
    changedMessage: sparesShown ? 'The user has turned to a chat.' : 'The Task is no longer open.',
    chats,
    currentChats: current =>
      current.tabs.filter(({ id }) => closingIds.has(id) && !(sparesShown && id === current.activeTabId)),
    workspace,
  })
}

/**
 * Archives chats that their scheduled task has left, without a word. What fails stays in the list. Who takes one back
 * from the Archive has it for himself: it would be gone again at the next start.
 */
export async function archiveLeftChats(left: readonly WorkspaceTab[]): Promise<void> {
  const workspace = getWorkspace()
  if (!workspace || left.length === 0 || areLeaving(left)) return
  const chats = left.map(({ scheduledTaskId: _, ...chat }) => chat)
  // He may have come to one of them in the last moment.
  if (await archiveChats(workspace, chats, true)) leaveClosedTask(workspace.projectId)
}

/** Archives a chat. One that is at work is asked about first. */
export async function archiveAgentTask(
  tabId: string,
  isRunning = false,
  assertAllowed?: () => void,
): Promise<boolean> {
  const workspace = getWorkspace()
  const tab = findTask(workspace?.tabs ?? [], tabId)
  if (!workspace || tab?.kind !== 'agent' || areLeaving([tab])) return false
  const question = { kind: 'agent-archive', title: tab.title } as const
  if (isRunning && !(await confirmed(question, assertAllowed !== undefined))) return false
  assertAllowed?.()
  try {
    if (!(await archiveChats(workspace, [tab]))) return false
  } catch (error) {
    const reason = error instanceof Error && error.message
    toast.error("Agent Session wasn't archived", {
      description: `The Session is still in Tasks. ${reason || 'Stopping or saving the Session failed. Try again.'}`,
    })
    return false
  }
  trackTabClosed(tab)
  trackContentDeleted('conversation', 'user')
  leaveClosedTask(workspace.projectId)
  return true
}

function membersOf(workspace: OpenWorkspace, groupId: string): WorkspaceTab[] {
  const group = findTaskGroup(workspace.groups, groupId)
  return workspace.tabs.filter(tab => group?.tabIds.includes(tab.id))
}

const isChat = (tab: WorkspaceTab) => tab.kind === 'agent'
const isNoChat = (tab: WorkspaceTab) => tab.kind !== 'agent'

/** A group draft of the Tasks that can come back; a group of chats only leaves none. */
function groupDrafts(group: TaskGroup, members: readonly WorkspaceTab[]): ClosedDraft[] {
  const restorable = members.filter(isNoChat)
  return restorable.length > 0 ? [closedGroupDraft(group, restorable)] : []
}

/** Deletes a group with its Tasks, without a question. */
export async function deleteTaskGroup(groupId: string): Promise<boolean> {
  const before = getWorkspace()
  const chosen = before ? membersOf(before, groupId) : []
  // Who presses again meanwhile waits for this one, too.
  while (areLeaving(chosen)) await haveLeft(chosen)
  const workspace = before && getWorkspaceOf(before.projectId)
  if (!workspace || !findTaskGroup(workspace.groups, groupId)) return false
  const members = membersOf(workspace, groupId)
  try {
    const done = await archiveInOneGo({
      change: current => {
        const group = findTaskGroup(current.groups, groupId)
        if (!group) return current
        const closing = membersOf(current, groupId)
        const closingIds = new Set(closing.map(tab => tab.id))
        const remaining = withoutTasks(current, closingIds)
        return {
          ...remaining,
          activeGroupId: current.activeGroupId === groupId ? undefined : current.activeGroupId,
          closedDrafts: addClosedDrafts(
            groupDrafts(group, closing),
            withoutDraftsOf(current.closedDrafts, closingIds),
          ),
          groups: removeTaskGroup(remaining.groups, groupId),
        }
      },
      changedMessage: 'The Taskspace changed while its Agent Sessions were preparing.',
      chats: members.filter(isChat),
      currentChats: current => membersOf(current, groupId).filter(isChat),
      workspace,
    })
    if (!done) return false
  } catch (error) {
    console.warn('Failed to delete a Task group.', error)
    toast.error("Group wasn't deleted", {
      description: 'Its Agent Sessions are still in Tasks because stop or archive failed.',
    })
    return false
  }
  members.forEach(trackTabClosed)
  setGroupExpanded(workspace.projectId, groupId, false)
  leaveClosedTask(workspace.projectId)
  return true
}

/** Deletes a group as the user asks for it. */
export async function requestDeleteGroup(groupId: string): Promise<boolean> {
  const workspace = getWorkspace()
  const group = workspace && findTaskGroup(workspace.groups, groupId)
  if (!group) return false
  const members = membersOf(workspace, groupId)
  for (const { filePath, id } of members) {
    if (filePath && requestFocusFileTask({ filePath, tabId: id })) return false
  }
  const request = {
    hasFileBackedMembers: members.some(tab => tab.filePath !== undefined),
    kind: 'group' as const,
    title: group.title,
  }
  if (members.length > 0 && !(await confirmed(request))) return false
  return awaitChange(deleteTaskGroup(groupId))
}

/** Clears the whole Task list after a question. Files on disk stay as they are. */
export async function clearTasks(): Promise<boolean> {
  const workspace = getWorkspace()
  if (!workspace || workspace.tabs.length === 0) return false
  for (const { filePath, id } of workspace.tabs) {
    if (filePath && requestFocusFileTask({ filePath, tabId: id })) return false
  }
  if (!(await confirmed({ kind: 'clear-all', title: 'All Tasks' }))) return false
  while (areLeaving(workspace.tabs)) await haveLeft(workspace.tabs)
  try {
    const current = getWorkspaceOf(workspace.projectId)
    if (!current) return false
    const clearing = archiveInOneGo({
      change: clearedWorkspace,
      changedMessage: 'The Tasks list changed while its Agent Sessions were preparing.',
      chats: current.tabs.filter(isChat),
      currentChats: latest => latest.tabs.filter(isChat),
      workspace: current,
    })
    const done = await awaitChange(clearing)
    if (!done) return false
  } catch (error) {
    console.warn('Failed to clear the Tasks.', error)
    toast.error("Tasks weren't cleared", {
      description: 'Your Tasks are still available because one or more sessions could not be saved.',
    })
    return false
  }
  leaveClosedTask(workspace.projectId)
  return true
}

function clearedWorkspace(workspace: OpenWorkspace): OpenWorkspace {
  const { closedDrafts, groups, tabs } = workspace
  const times = closedDraftTimes()
  const loose = tabs.filter(tab => isNoChat(tab) && !groupOfTask(groups, tab.id))
  const drafts = [
    ...groups.flatMap(group => groupDrafts(group, membersOf(workspace, group.id))),
    ...loose.map(tab => ({ ...times, tab })),
  ]
  const empty = { groups: [], tabs: [] }
  return {
    ...workspace,
    ...withResolvedOrder({ ...empty, layout: workspace.layout }),
    activeGroupId: undefined,
    activeTabId: null,
    awakeTabIds: new Set(),
    closedDrafts: addClosedDrafts(drafts, withoutDraftsOf(closedDrafts, new Set(tabs.map(tab => tab.id)))),
    expandedGroupIds: new Set(),
  }
}

/** Puts an archived chat back, with its conversation. When either can't be saved, neither is changed. */
export async function restoreArchivedAgentTask({
  archive,
  projectId,
  restoreConversation,
}: {
  archive: ArchivedAgentTab
  projectId: string
  restoreConversation: () => Promise<unknown>
}): Promise<void> {
  if (!getWorkspaceOf(projectId)) throw new Error('The target workspace is not active.')
  await runInSaveChain(async () => {
    const before = getWorkspaceOf(projectId)
    if (!before) throw new Error('The target workspace changed before it was restored.')
    const restore = (workspace: OpenWorkspace): OpenWorkspace => {
      const record = { ...workspace, schemaVersion: 1 as const }
      const {
        groups = [],
        layout,
        tabs = [],
      } = restoreArchivedAgentSession({ archive, projectId, workspace: record })
      return {
        ...workspace,
        closedDrafts: unexpiredClosedDrafts(workspace.closedDrafts),
        groups,
        layout,
        tabs,
      }
    }
    const stored = await writeWorkspace(restore(before))
    try {
      await restoreConversation()
    } catch (error) {
      await writeWorkspace(getWorkspaceOf(projectId) ?? { ...before, stored })
      throw error
    }
    updateWorkspace(projectId, restore)
  })
}
