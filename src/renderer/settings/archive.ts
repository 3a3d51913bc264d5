/*
 * Loads the archived chats and closed Tasks of the known projects, and restores or deletes single
 * entries. Restoring, and deleting a closed Task, first offers the change to an open window
 * through a dispatched request; only when that isn't taken up does changeStoredRecord edit the
 * stored record, followed by a window event that announces the new tabs. Chats are stored apart
 * from the workspace record, so bringing back a chat with its Task takes two writes, and
 * restoreChatTask undoes the first if the second fails.
 */
import type { ArchivedAgentTab } from '../../shared/conversation.ts'
import { lastPathSegment } from '../../shared/file-paths.ts'
import {
  isClosedDraftExpired,
  listRestorableClosedDrafts,
  restoreClosedDraft,
  withDraftDeleted,
} from '../../shared/tasks/closed-drafts.ts'
import { restoreArchivedAgentSession } from '../../shared/tasks/sidebar-order.ts'
import { closedDraftTabs, type ProjectRecord, type WorkspaceRecord } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import {
  dispatchAgentArchiveRestoreRequest,
  dispatchClosedDraftArchiveRequest,
  trackClosedDraftContentDeleted,
} from '../tasks/archive-requests.ts'
import { baseRevisionOf, oneTimeWriter, saveInNextRevision } from '../workspace/next-revision.ts'
import { type ArchivedChat, type ArchiveLists, archivedAt, type ClosedTask } from './archive-entries.ts'

/**
 * Reads the archives of all projects and brings things back from them. A project that is open changes by itself, on
 * request: its stored record would be overwritten by what the window holds.
 */

/** Answers what could be read, and whether anything could not. */
export async function loadArchive(
  currentWorkspacePath: string | undefined,
): Promise<ArchiveLists & { isPartial: boolean }> {
  const projects: (ProjectRecord & { isUnlisted?: true })[] = await ipc.client.canvasStorage.listProjects()
  const isListed = projects.some(project => project.workspacePath === currentWorkspacePath)
  if (currentWorkspacePath !== undefined && !isListed) {
    // An open folder that isn't in the list gets a made-up entry at the front, so that its chats
    // still appear. Its id is built from the path and belongs to no stored project.
    projects.unshift({
      id: `current:${currentWorkspacePath}`,
      isUnlisted: true,
      title: lastPathSegment(currentWorkspacePath),
      workspacePath: currentWorkspacePath,
    })
  }
  const archives = await Promise.all(projects.map(loadProjectArchive))
  // Chats of all projects are merged with the newest first. Their times are compared as text,
  // which is right as long as they share one ISO format. Tasks keep the order of their projects.
  return {
    chats: archives
      .flatMap(archive => archive.chats)
      .sort((a, b) => (archivedAt(a) < archivedAt(b) ? 1 : archivedAt(a) > archivedAt(b) ? -1 : 0)),
    isPartial: archives.some(archive => archive.isPartial),
    tasks: archives.flatMap(archive => archive.tasks),
  }
}

/**
 * Reads the two sources of one project independently. If one fails, the entries of the other are
 * still returned and isPartial is set, so one broken project doesn't empty the whole archive.
 */
async function loadProjectArchive({
  id,
  isUnlisted,
  title: projectTitle,
  workspacePath: projectPath = '',
}: ProjectRecord & { isUnlisted?: true }): Promise<ArchiveLists & { isPartial: boolean }> {
  // An unlisted folder has no project id to read a record by. The null in its place counts as a
  // successful read without drafts, so it doesn't make the result partial.
  const [conversations, record] = await Promise.allSettled([
    // Without their messages, which may take hundreds of megabytes.
    ipc.client.conversations.summaries({ projectPath }),
    isUnlisted ? null : ipc.client.canvasStorage.readWorkspaceSnapshot({ projectId: id }),
  ])
  for (const result of [conversations, record]) {
    if (result.status === 'rejected') console.warn('Failed to read an archive.', result.reason)
  }
  // The Tasks of a folder that isn't in the list still know their project.
  const origin = (projectId: string | undefined) => ({
    projectId: (isUnlisted && projectId) || id,
    projectPath,
    projectTitle,
  })
  const archived = conversations.status === 'fulfilled' ? conversations.value : []
  const drafts = (record.status === 'fulfilled' && record.value?.closedDrafts) || []
  // For an unlisted folder the project id comes from the chat's archived tab, if it has one, so
  // that a restore reaches the real project. A listed project keeps its own id throughout.
  return {
    chats: archived
      .filter(conversation => conversation.archivedAt)
      .map(conversation => ({ ...origin(conversation.archivedWorkspace?.tab.projectId), conversation })),
    isPartial: conversations.status === 'rejected' || record.status === 'rejected',
    tasks: listRestorableClosedDrafts(drafts)
      .filter(({ draft }) => !isClosedDraftExpired(draft))
      .map(row => ({ ...origin(closedDraftTabs(row.draft)[0]?.projectId), ...row })),
  }
}

/** Changes a project that no window has open. Answers the record as it was. */
async function changeStoredRecord(
  projectId: string,
  change: (record: WorkspaceRecord) => WorkspaceRecord,
): Promise<WorkspaceRecord> {
  // Read afresh for each change, so that the change applies to what is stored now and not to what
  // was loaded for the list.
  const before = await ipc.client.canvasStorage.readWorkspaceSnapshot({ projectId })
  if (!before) throw new Error("This project's workspace is unavailable.")
  // The record as read goes along as the base, which tells the store what the change was built on.
  await ipc.client.canvasStorage.saveWorkspace({ base: before, projectId, workspace: change(before) })
  return before
}

/**
 * The event goes out only after everything has succeeded; any failure rejects and reaches the
 * caller.
 */
export async function restoreArchivedChat({
  conversation,
  projectId,
  projectPath,
}: ArchivedChat): Promise<void> {
  const { archivedWorkspace, id } = conversation
  // Kept as a function because a chat with an archived Task must not be restored on its own:
  // restoreChatTask, or the window that takes the request, decides when it runs.
  const restoreConversation = async () => {
    // The listed entry is a summary without messages, so the full chat has to be read before it is
    // written back.
    const stored = await ipc.client.conversations.read({ id, projectPath })
    if (!stored) throw new Error('The chat is gone.')
    // Leaving out these two fields is what takes the chat out of the archive; everything else is
    // saved unchanged.
    const { archivedAt: _at, archivedWorkspace: _workspace, ...kept } = stored
    const saved = await saveInNextRevision(kept, {
      base: conversation,
      projectPath,
      writerId: oneTimeWriter('settings'),
    })
    // A save can resolve and still answer with an archived chat. Throwing here makes that a
    // failure, which also lets restoreChatTask take the Task back.
    if (saved.archivedAt) throw new Error('The chat is still archived.')
  }
  if (archivedWorkspace) await restoreChatTask(archivedWorkspace, projectId, restoreConversation)
  else await restoreConversation()
  sendWindowEvent('corvana:workspace-conversations-changed', { projectPath })
}

/** The Task and its conversation come back together, or neither does. */
async function restoreChatTask(
  archive: ArchivedAgentTab,
  projectId: string,
  restoreConversation: () => Promise<void>,
): Promise<void> {
  // When an open window has taken the request, it has been given the conversation step too, so
  // nothing may be written here.
  if (await dispatchAgentArchiveRestoreRequest({ archive, projectId, restoreConversation })) return
  // The Task goes first, and the record from before is kept for the way back.
  const before = await changeStoredRecord(projectId, workspace =>
    restoreArchivedAgentSession({ archive, projectId, workspace }),
  )
  try {
    await restoreConversation()
  } catch (error) {
    // Puts the old record back through a new read, so that the base is the record with the Task in
    // it. If this fails too, that is only logged, and the caller still gets the error that started
    // it.
    await changeStoredRecord(projectId, () => before).catch(failure => {
      console.warn('Failed to take a restored chat back.', failure)
    })
    throw error
  }
  sendWindowEvent('corvana:workspace-tabs-change', { projectId })
}

/**
 * Sends the revision of the listed chat along, so that the request says which state of the chat it
 * is meant for.
 */
export async function deleteArchivedChat({ conversation, projectPath }: ArchivedChat): Promise<void> {
  await ipc.client.conversations.removeArchived({
    baseRevision: baseRevisionOf(conversation),
    id: conversation.id,
    projectPath,
  })
}

/**
 * Unlike a chat with its Task, this is a single write, so there is nothing to undo when it fails.
 */
export async function restoreClosedTask({ draft, projectId }: ClosedTask): Promise<void> {
  if (await dispatchClosedDraftArchiveRequest({ action: 'restore', draft, projectId })) return
  await changeStoredRecord(
    projectId,
    record => restoreClosedDraft({ draft, projectId, workspace: record }).workspace,
  )
  sendWindowEvent('corvana:workspace-tabs-change', { projectId })
}

export async function deleteClosedTask({ draft, projectId }: ClosedTask): Promise<void> {
  // The stored record is edited only when no window has taken the request. Its other fields are
  // copied as they are, and a record without closed drafts is treated as having an empty list.
  if (!(await dispatchClosedDraftArchiveRequest({ action: 'delete', draft, projectId }))) {
    await changeStoredRecord(projectId, record => ({
      ...record,
      closedDrafts: withDraftDeleted(draft, record.closedDrafts ?? []),
    }))
    sendWindowEvent('corvana:workspace-tabs-change', { projectId })
  }
  // Runs after either way of deleting, but not after a failure, since a rejection leaves the
  // function earlier.
  trackClosedDraftContentDeleted(draft)
}
