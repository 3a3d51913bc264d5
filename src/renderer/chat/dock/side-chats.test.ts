import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentConversation, ConversationSaveRequest } from '../../../shared/conversation.ts'
import { AgentDirectory } from '../../agents/agent-directory.ts'
import { sendWindowEvent } from '../../base/window-events.ts'
import { toast } from '../../controls/toast.tsx'
import { showWorkspace, workspaceFromRecord } from '../../workspace/workspace-store.ts'
import { draftOf } from '../composer/index.ts'
import type { ChatClient } from '../messages/chat-client.ts'
import { SideChats } from './side-chats.ts'

const fileScope = (path: string) => JSON.stringify(['file', path])
const NOTES = fileScope('/atlas/old/Notes.md')

const stored = new Map<string, AgentConversation>()
const conversations = {
  read: async ({ id }: { id: string }) => stored.get(id) ?? null,
  remove: async ({ id }: { id: string }) => stored.delete(id),
  save: async ({ conversation }: ConversationSaveRequest) => {
    stored.set(conversation.id, conversation)
    return conversation
  },
  summaries: async () => [...stored.values()].map(({ messages: _, ...summary }) => summary),
}
const agent = {
  getDriverStatuses: async () => [],
  listModels: async () => [],
  releaseSessions: async () => undefined,
}

let chats: SideChats
let disconnect: () => void

beforeEach(async () => {
  vi.useFakeTimers()
  localStorage.clear()
  stored.clear()
  const time = '2026-01-01T00:00:00.000Z'
  for (const id of ['one', 'two']) {
    const messages = [{ content: id, role: 'assistant' as const }]
    stored.set(id, { createdAt: time, id, messages, revision: 1, scopeId: NOTES, title: id, updatedAt: time })
  }
  const record = { activeTabId: null, groups: [], layout: {}, schemaVersion: 1 as const, tabs: [] }
  showWorkspace(workspaceFromRecord('atlas', '/atlas', record))
  const client = { agent, conversations } as unknown as ChatClient
  chats = new SideChats({
    agents: new AgentDirectory(client.agent),
    bridgeOf: () => undefined,
    openChat: () => undefined,
    client,
    projectId: 'atlas',
    workspacePath: '/atlas',
  })
  disconnect = chats.connect()
  await vi.advanceTimersByTimeAsync(0)
})
afterEach(() => {
  disconnect()
  showWorkspace(null)
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a file that moves takes its chats along, open or not', async () => {
  chats.open(NOTES, 'one')
  await vi.advanceTimersByTimeAsync(0)
  sendWindowEvent('corvana:workspace-entry-moved', { newPath: '/atlas/new', oldPath: '/atlas/old' })
  await vi.advanceTimersByTimeAsync(1000)
  const moved = fileScope('/atlas/new/Notes.md')
  expect([...stored.values()].map(({ scopeId }) => scopeId)).toEqual([moved, moved])
  expect(chats.chatBeside(moved).id).toBe('one')
})

test('a deleted conversation is written no more; one that can’t be deleted goes on', async () => {
  vi.spyOn(toast, 'error').mockReturnValue('')
  chats.open(NOTES, 'one')
  await vi.advanceTimersByTimeAsync(0)
  const { conversation } = chats.chatBeside(NOTES)
  conversation.changed()
  await chats.remove('one')
  await vi.advanceTimersByTimeAsync(10_000)
  expect([...stored.keys()]).toEqual(['two'])
  expect(chats.chatBeside(NOTES).id).not.toBe('one')

  vi.spyOn(conversations, 'remove').mockRejectedValue(new Error('Read-only.'))
  chats.open(NOTES, 'two')
  await vi.advanceTimersByTimeAsync(0)
  await chats.remove('two')
  expect(toast.error).toHaveBeenCalledOnce()
  expect(chats.chatBeside(NOTES)).toMatchObject({ conversation: { isOpen: true }, id: 'two' })
})

test('a Task that is closed takes its idle chat along, and has it back when it is opened again', async () => {
  const record = { activeTabId: null, groups: [], layout: {}, schemaVersion: 1 as const }
  const show = (...ids: string[]) => {
    const tabs = ids.map(id => ({ id, kind: 'canvas' as const, title: 'Sketch' }))
    showWorkspace(workspaceFromRecord('atlas', '/atlas', { ...record, tabs }))
  }
  const scope = JSON.stringify(['tab', null, 'sketch'])
  show('sketch', 'other')
  chats.show(scope)
  await vi.advanceTimersByTimeAsync(0)
  const chat = chats.chatBeside(scope)
  show('sketch')
  expect(chats.chatBeside(scope)).toBe(chat)
  show()
  expect(chat.conversation.isOpen).toBe(false)
  show('sketch')
  expect(chats.chatBeside(scope).id).toBe(chat.id)
})

test('what is half written beside a Task goes with it into a group, and out again', async () => {
  const tabs = ['sketch', 'other'].map(id => ({ id, kind: 'canvas' as const, title: 'Sketch' }))
  const show = (...groups: { id: string; tabIds: string[]; title: string }[]) =>
    showWorkspace(
      workspaceFromRecord('atlas', '/atlas', {
        activeTabId: null,
        groups,
        layout: {},
        schemaVersion: 1,
        tabs,
      }),
    )
  show()
  const task = JSON.stringify(['tab', 'atlas', 'sketch'])
  const { id } = chats.chatBeside(task)
  await vi.advanceTimersByTimeAsync(0)
  draftOf(id).setText('Half a')
  show({ id: 'group', tabIds: ['other', 'sketch'], title: 'Group' })
  const scope = JSON.stringify(['group', 'atlas', 'group'])
  expect(chats.chatBeside(scope).id).toBe(id)
  expect(chats.state.get().panels.get(scope)?.tabs).toEqual([id])
  show()
  expect(chats.chatBeside(task)).toMatchObject({ id, scopeId: task })
})
