import { beforeEach, expect, it, vi } from 'vitest'
import type { AgentConversation } from '../../shared/conversation.ts'
import type { WorkspaceRecord, WorkspaceTab } from '../../shared/workspace-record.ts'

/** What the main process has stored. */
const main = vi.hoisted(() => ({
  conversations: new Map<string, unknown>(),
  record: undefined as unknown,
}))

vi.mock('../base/ipc.ts', () => ({
  ipc: {
    client: {
      canvasStorage: {
        saveWorkspace: async ({ workspace }: { workspace: unknown }) => {
          main.record = structuredClone(workspace)
        },
      },
      conversations: {
        read: async ({ id }: { id: string }) => main.conversations.get(id) ?? null,
        save: async ({ conversation }: { conversation: AgentConversation }) => {
          main.conversations.set(conversation.id, conversation)
          return conversation
        },
      },
    },
  },
}))

const { agentConversationId } = await import('../workspace/agent-session-archive.ts')
const { dispatchAgentArchiveRestoreRequest, dispatchClosedDraftArchiveRequest } = await import(
  './archive-requests.ts'
)
const { archiveAgentTask, archiveLeftChats, deleteTaskGroup, restoreArchivedAgentTask } = await import(
  './archive-tasks.ts'
)
const { onWindowEvent } = await import('../base/window-events.ts')
const { getWorkspace, showWorkspace, workspaceFromRecord } = await import('../workspace/workspace-store.ts')

const tab = (id: string, kind: WorkspaceTab['kind']): WorkspaceTab => ({ id, kind, title: id })
const conversation = (tabId: string) =>
  main.conversations.get(agentConversationId(tabId)) as AgentConversation | undefined
const storedIds = () => (main.record as WorkspaceRecord | undefined)?.tabs?.map(tab => tab.id)

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  main.record = undefined
  const messages = [{ content: 'Hello', role: 'user' }]
  main.conversations = new Map(
    ['one', 'two'].map(id => [
      agentConversationId(id),
      { createdAt: '', id: agentConversationId(id), messages, title: id, updatedAt: '' },
    ]),
  )
  const tabs = [tab('one', 'agent'), tab('two', 'agent'), tab('note', 'document')]
  const groups = [{ id: 'g', tabIds: ['one', 'two', 'note'], title: 'Group' }]
  showWorkspace(
    workspaceFromRecord('p', '/p', { activeTabId: 'one', groups, layout: {}, schemaVersion: 1, tabs }),
  )
})

it('leaves no half of a deletion behind when it fails after the record was written', async () => {
  const restored: (string | undefined)[] = []
  const stop = onWindowEvent('corvana:workspace-agent-archive-prepare', ({ cancels, commits, tabId }) => {
    cancels.push(conversation => restored.push(conversation?.id))
    commits.push(() => {
      if (tabId === 'two') throw new Error('The chat could not be closed.')
    })
  })
  expect(await deleteTaskGroup('g')).toBe(false)
  stop()
  expect(getWorkspace()?.tabs.map(tab => tab.id)).toEqual(['one', 'two', 'note'])
  expect(storedIds()).toEqual(['one', 'two', 'note'])
  expect([conversation('one'), conversation('two')].map(chat => chat?.archivedAt)).toEqual([
    undefined,
    undefined,
  ])
  expect(restored).toEqual(['one', 'two'].map(agentConversationId))
})

it('archives chats that are closed right behind each other, and each of them once', async () => {
  const closed = await Promise.all(['one', 'two', 'two'].map(id => archiveAgentTask(id)))
  expect(closed).toEqual([true, true, false])
  expect(storedIds()).toEqual(['note'])
  expect([conversation('one'), conversation('two')].every(chat => chat?.archivedAt)).toBe(true)
})

it('deletes a group also while one of its chats is still leaving, and once where it is asked twice', async () => {
  vi.mocked(console.warn).mockClear()
  const deeds = [archiveAgentTask('one'), deleteTaskGroup('g'), deleteTaskGroup('g')]
  expect(await Promise.all(deeds)).toEqual([true, true, false])
  expect(console.warn).not.toHaveBeenCalled()
  expect([storedIds(), getWorkspace()?.groups]).toEqual([[], []])
  expect([conversation('one'), conversation('two')].every(chat => chat?.archivedAt)).toBe(true)
})

it('puts an archived chat back into its place, or nothing when its conversation can’t be saved', async () => {
  expect(await archiveAgentTask('two')).toBe(true)
  expect(storedIds()).toEqual(['one', 'note'])
  const archive = conversation('two')!.archivedWorkspace!
  const restore = (restoreConversation: () => Promise<void>) =>
    restoreArchivedAgentTask({ archive, projectId: 'p', restoreConversation })

  await expect(restore(() => Promise.reject(new Error('The disk is full.')))).rejects.toThrow('disk')
  expect(storedIds()).toEqual(['one', 'note'])
  await restore(async () => undefined)
  expect(getWorkspace()?.groups[0]?.tabIds).toEqual(['one', 'two', 'note'])
  expect(storedIds()).toEqual(['one', 'note', 'two'])
})

it('gives a chat that its scheduled task has left to whoever takes it back', async () => {
  await archiveLeftChats([{ ...tab('two', 'agent'), scheduledTaskId: 'summary' }])
  expect(storedIds()).toEqual(['one', 'note'])
  expect(conversation('two')!.archivedWorkspace!.tab).toEqual(tab('two', 'agent'))
})

it('lets one open workspace answer the archive', async () => {
  const draft = { closedAt: '', expiresAt: '', tab: tab('x', 'canvas') }
  const ask = () => dispatchClosedDraftArchiveRequest({ action: 'restore', draft, projectId: 'p' })
  expect(await ask()).toBe(false)
  const handled = vi.fn(async () => undefined)
  const accept = () =>
    onWindowEvent('corvana:workspace-closed-draft-archive-request', ({ handlers }) => handlers.push(handled))
  const stops = [accept()]
  expect(await ask()).toBe(true)
  stops.push(accept())
  await expect(ask()).rejects.toThrow('More than one workspace accepted the Archive request.')
  expect(handled).toHaveBeenCalledOnce()
  for (const stop of stops) stop()
  const request = {
    archive: { index: 0, tab: { id: 'x', kind: 'agent' as const, title: 'x' } },
    projectId: 'p',
    restoreConversation: handled,
  }
  expect(await dispatchAgentArchiveRestoreRequest(request)).toBe(false)
})
