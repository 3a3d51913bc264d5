/*
 * Mounts the chat provider over a real workspace store and records which components draw again
 * after each change. Every reader selects one value, so a change that leaves that value identical
 * must not draw it. The steps form one long scenario: each starts from the workspace, drafts and
 * chat state that the earlier ones left, so their order matters.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it } from 'vitest'
import { chatScopeKey } from '../../shared/tasks/chat-scope.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import type { AgentBridge } from './agent-bridge.ts'
import { recordTitleDraft } from './title-drafts.ts'
import { useWorkspaceChat, type WorkspaceChat, WorkspaceChatProvider } from './workspace-chat.tsx'
import { showWorkspace, updateWorkspace, workspaceFromRecord } from './workspace-store.ts'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/** What each reader reads, how often it was drawn since it was last asked for, and what it read then. */
const READERS = {
  bridge: (chat: WorkspaceChat) => chat.agentBridge,
  context: (chat: WorkspaceChat) => chat.contextItems,
  file: (chat: WorkspaceChat) => chat.selectedFile,
  messages: (chat: WorkspaceChat) => chat.pendingMessages,
  noteChat: (chat: WorkspaceChat) => chat.isChatOpenForScope(chatScopeKey(undefined, 'p', 'note')),
  open: (chat: WorkspaceChat) => chat.chatOpen,
  scope: (chat: WorkspaceChat) => chat.chatScope,
}
type Reader = keyof typeof READERS
let drawn: Reader[] = []
let chat: WorkspaceChat

function Read({ name }: { name: Reader }) {
  useWorkspaceChat<unknown>(READERS[name])
  drawn.push(name)
  return null
}

/**
 * Reads the whole chat, so `chat` is replaced with each new state. It stays out of `drawn`, as it
 * is drawn far more often than the readers.
 */
function ReadAll() {
  chat = useWorkspaceChat(all => all)
  return null
}

/** Who is drawn because of it. */
async function drawnBy(change: () => unknown): Promise<Reader[]> {
  drawn = []
  // `void` drops what the change returns, such as the function from `registerAgentBridge`.
  await act(async () => void change())
  return drawn.sort()
}

let unmount: (() => void) | undefined
afterEach(() => act(() => unmount?.()))

it('draws a reader when what it reads changes, and only then', async () => {
  const tab = (id: string): WorkspaceTab => ({ id, kind: 'document', title: id })
  const tabs = [tab('note'), tab('other')]
  const open = (projectId: string) =>
    showWorkspace(
      workspaceFromRecord(projectId, `/${projectId}`, {
        activeTabId: 'note',
        layout: {},
        schemaVersion: 1,
        tabs,
      }),
    )
  // The hub reads the open project while it is being made, so the project has to be there before
  // the first drawing.
  open('p')
  const root = createRoot(document.createElement('div'))
  unmount = () => root.unmount()
  await act(async () =>
    root.render(
      <WorkspaceChatProvider hasDock>
        <ReadAll />
        {(Object.keys(READERS) as Reader[]).map(name => (
          <Read key={name} name={name} />
        ))}
      </WorkspaceChatProvider>,
    ),
  )
  const retitle = (id: string, title: string) =>
    updateWorkspace('p', ({ tabs }) => ({ tabs: tabs.map(tab => (tab.id === id ? { ...tab, title } : tab)) }))

  expect(await drawnBy(() => updateWorkspace('p', () => ({ pinnedOpen: false })))).toEqual([])
  expect(await drawnBy(() => retitle('other', 'Elsewhere'))).toEqual([])
  expect(await drawnBy(() => recordTitleDraft({ id: 'note', kind: 'tab' }, 'Typed'))).toEqual(['context'])
  expect(chat.contextItems[0]?.text).toContain('Typed')
  // No title hook is mounted here, so the hub itself ends the draft that the stored title has
  // caught up with. The text stays 'Typed', and equal items keep the old array.
  expect(await drawnBy(() => retitle('note', 'Typed'))).toEqual([])
  // 'Stored' gets through only because the step before ended the draft.
  expect(await drawnBy(() => retitle('note', 'Stored'))).toEqual(['context'])

  const bridge: AgentBridge = {
    createRunToolExecutor: () => () => Promise.reject(new Error('Nobody calls it.')),
    host: 'resource-tab',
    surface: 'blocknote',
  }
  let takeBack = () => {}
  expect(await drawnBy(() => (takeBack = chat.registerAgentBridge(bridge)))).toEqual(['bridge'])
  expect(await drawnBy(() => takeBack())).toEqual(['bridge'])
  expect(await drawnBy(() => chat.closeChat())).toEqual(['noteChat', 'open'])
  // Without `openChat: false` the message would also open the chat that was just closed, and draw
  // 'noteChat' and 'open' too.
  const message = { openChat: false, text: ' Hello ' } as const
  expect(await drawnBy(() => sendWindowEvent('corvana:submit-chat', message))).toEqual(['messages'])
  expect(chat.pendingMessages).toMatchObject([
    { scopeId: chat.chatScope, text: 'Hello', workspacePath: '/p' },
  ])

  // A file is in view until a Task is, and doesn't come back after it.
  const file = { name: 'a.pdf', path: '/p/a.pdf' }
  const show = (activeTabId: string | null) => updateWorkspace('p', () => ({ activeTabId }))
  await drawnBy(() => {
    // The Task has to leave the view first, since a file is dropped while one is active.
    show(null)
    sendWindowEvent('corvana:file-access', { file })
  })
  // Closed this time by default: a file's chat counts as open only after it was opened.
  expect(chat).toMatchObject({ chatOpen: false, selectedFile: file })
  await drawnBy(() => show('other'))
  await drawnBy(() => show(null))
  expect(chat.selectedFile).toBeNull()

  // The path differs, so the hub starts from an empty state: the waiting message is gone, and the
  // chat closed in 'p' is open in 'q'.
  await drawnBy(() => open('q'))
  expect(chat).toMatchObject({ chatOpen: true, pendingMessages: [], workspacePath: '/q' })
})
