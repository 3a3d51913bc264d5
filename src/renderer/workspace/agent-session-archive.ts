import type { AgentConversation, ArchivedAgentTab, SavedConversation } from '../../shared/conversation.ts'
import { agentSessionArchivePlacement, type TaskSpace } from '../../shared/tasks/sidebar-order.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { oneTimeWriter, saveInNextRevision } from './next-revision.ts'

/**
 * Closing a chat archives its conversation, with the place that its Task had. That touches two records (the
 * conversation and the workspace) and a chat that may be at work, so it goes in steps that can be taken back:
 * prepare, archive, save the workspace, commit, and on any failure roll back.
 */

export interface ArchiveHandle {
  conversationId: string
  commit: () => void
  /** Hands the chat its conversation back, if it was restored in a newer revision. */
  cancel: (restored?: SavedConversation) => void
}

export interface ArchivedSession {
  archived: SavedConversation
  original: AgentConversation
  projectPath: string
}

export function agentConversationId(tabId: string): string {
  return `agent-${tabId}`
}

/** Lets the open chat stop its turn and save. Fails, with everything as before, when it can't. */
export async function prepareAgentSessionArchive(tabId: string): Promise<ArchiveHandle> {
  const flushes: (() => Promise<unknown>)[] = []
  const commits: (() => void)[] = []
  const cancels: ((restored?: SavedConversation) => void)[] = []
  sendWindowEvent('corvana:workspace-agent-archive-prepare', { tabId, flushes, commits, cancels })
  const commit = () => {
    for (const step of commits) step()
  }
  const cancel = (restored?: SavedConversation) => {
    for (const step of cancels) step(restored)
  }
  try {
    await Promise.all(flushes.map(flush => flush()))
  } catch (error) {
    cancel()
    throw error
  }
  return { conversationId: agentConversationId(tabId), commit, cancel }
}

export async function archiveAgentSessionConversation({
  archive,
  conversation,
  projectPath,
}: {
  archive: ArchivedAgentTab
  conversation: AgentConversation
  projectPath: string
}): Promise<ArchivedSession> {
  const changed = { ...conversation, archivedAt: new Date().toISOString(), archivedWorkspace: archive }
  const archived = await saveInNextRevision(changed, {
    base: conversation,
    projectPath,
    writerId: oneTimeWriter('archive'),
  })
  if (!archived.archivedAt || archived.archivedWorkspace?.tab.id !== archive.tab.id) {
    throw new Error('The Agent Session was not archived.')
  }
  return { archived, original: conversation, projectPath }
}

export async function rollbackAgentSessionArchive({
  archived,
  original,
  projectPath,
}: ArchivedSession): Promise<SavedConversation> {
  const saved = await saveInNextRevision(original, {
    base: archived,
    projectPath,
    writerId: oneTimeWriter('archive-rollback'),
  })
  if (saved.id !== original.id || saved.revision !== (archived.revision ?? 0) + 1) {
    throw new Error('The Agent Session rollback was not saved.')
  }
  return saved
}

/** Takes back what was archived and lets every prepared chat go on. */
export async function rollbackAgentSessionArchives(
  handles: readonly ArchiveHandle[],
  archives: readonly ArchivedSession[],
): Promise<void> {
  const results = await Promise.allSettled(archives.map(rollbackAgentSessionArchive))
  for (const result of results) {
    if (result.status === 'rejected') console.warn('Failed to take an archived chat back.', result.reason)
  }
  const restored = results.flatMap(result => (result.status === 'fulfilled' ? result.value : []))
  for (const handle of handles) {
    handle.cancel(restored.find(conversation => conversation.id === handle.conversationId))
  }
}

/** Archives the conversations of these chats that hold messages. `archives` grows as it goes, for a rollback. */
export async function archiveAgentSessions(
  chats: readonly WorkspaceTab[],
  space: TaskSpace,
  projectPath: string,
  archives: ArchivedSession[],
): Promise<void> {
  for (const tab of chats) {
    const conversation = await ipc.client.conversations.read({ id: agentConversationId(tab.id), projectPath })
    if (!conversation || conversation.messages.length === 0) continue
    const archive = agentSessionArchivePlacement({ ...space, tab })
    archives.push(await archiveAgentSessionConversation({ archive, conversation, projectPath }))
  }
}
