/*
 * Checks grouping, pinning and the placing of new Tasks on the real workspace store, with only the
 * calls to the main process mocked. Each test starts from one chat and three loose documents, acts
 * through the exported functions and compares the whole sidebar as one line of text. Order,
 * membership, titles and zones are thus checked together.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { resolveTaskSidebarOrder } from '../../shared/tasks/sidebar-order.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'

// The movements of new groups would go on after the tests.
vi.stubGlobal('matchMedia', () => ({ matches: true }))
vi.mock('../base/ipc.ts', () => ({
  ipc: { client: { canvasStorage: { saveTabData: async () => ({}), saveWorkspace: async () => true } } },
}))

/**
 * Loaded after the stub of matchMedia, which static imports would run ahead of.
 */
const { createWorkspaceTab } = await import('./create-task.ts')
const {
  groupCreatedTasks,
  groupSelectedTasks,
  reserveTaskGroupForAgent,
  setGroupPinned,
  setTaskPinned,
  ungroupTaskGroup,
} = await import('./group-tasks.ts')
const { getWorkspace, showWorkspace, workspaceFromRecord } = await import('../workspace/workspace-store.ts')

const tab = (id: string, kind: WorkspaceTab['kind'] = 'document'): WorkspaceTab => ({ id, kind, title: id })

/** The sidebar as one text, members in brackets. */
function sidebar(): string {
  const workspace = getWorkspace()!
  const { pinned, regular } = resolveTaskSidebarOrder(workspace)
  // Nodes are 'group:' or 'tab:' with an id. Pinned ones stand left of the bar, as in 'New Group
  // 1[b,c] | chat a'.
  const show = (node: string) => {
    const group = workspace.groups.find(group => node === `group:${group.id}`)
    const titleOf = (id: string) => workspace.tabs.find(tab => tab.id === id)?.title
    return group ? `${group.title}[${group.tabIds.map(titleOf)}]` : titleOf(node.slice('tab:'.length))
  }
  return [...pinned.map(show), '|', ...regular.map(show)].join(' ')
}

beforeEach(() => {
  const tabs = [tab('chat', 'agent'), tab('a'), tab('b'), tab('c')]
  const record = {
    activeTabId: 'chat',
    layout: { looseTabOrder: ['chat', 'a', 'b', 'c'] },
    schemaVersion: 1,
    tabs,
  } as const
  // The store is shared by all tests, so each one replaces what the last one left.
  showWorkspace(workspaceFromRecord('p', '/p', { ...record, tabs }))
})

it('groups chosen Tasks in the place of the first, and dissolves the group there', () => {
  const group = groupSelectedTasks(['c', 'a'])!
  // The group stands where a was, the first of the two in the sidebar, but its members keep the
  // order they were given in.
  expect(sidebar()).toBe('| chat New Group 1[c,a] b')
  ungroupTaskGroup(group.id)
  expect(sidebar()).toBe('| chat c a b')
  expect(groupSelectedTasks(['a'])).toBeUndefined()
  // One unknown id refuses the whole request.
  expect(groupSelectedTasks(['a', 'gone'])).toBeUndefined()
})

it('leaves the Tasks of a dissolved group pinned or not, as the group was', () => {
  for (const id of ['b', 'c']) setTaskPinned(id, true)
  const pinned = groupSelectedTasks(['b', 'c'])!
  expect(sidebar()).toBe('New Group 1[b,c] | chat a')
  // Both are pinned again, though inside the group only the group itself carried the pin.
  ungroupTaskGroup(pinned.id)
  expect(sidebar()).toBe('b c | chat a')

  const released = groupSelectedTasks(['b', 'c'])!
  setGroupPinned(released.id, false)
  ungroupTaskGroup(released.id)
  // Nothing may stand before the bar; the order behind it doesn't matter here.
  expect(sidebar()).toMatch(/^\| /)
})

it('gives a chat one group for what it creates', async () => {
  const groupId = await reserveTaskGroupForAgent({ projectId: 'p', sourceAgentTabId: 'chat' })
  // The first call has put the chat into the group, so the second finds it as the chat's own.
  expect(await reserveTaskGroupForAgent({ projectId: 'p', sourceAgentTabId: 'chat' })).toBe(groupId)
  await createWorkspaceTab('canvas', undefined, { activate: false, sourceAgentTabId: 'chat', title: 'new' })
  expect(sidebar()).toBe('| chat[chat,new] a b c')
  expect(getWorkspace()!.activeTabId).toBe('chat')
})

it('gathers a loose chat with what it created, the chat first', async () => {
  const request = { createdTabIds: ['b', 'c', 'b'], projectId: 'p', sourceAgentTabId: 'chat' }
  expect(await groupCreatedTasks(request)).toBe(true)
  // The repeated b counts once. The group takes its title and place from the chat.
  expect(sidebar()).toBe('| chat[chat,b,c] a')
  expect(await groupCreatedTasks({ ...request, createdTabIds: ['gone'] })).toBe(false)
})

it('puts a new Task behind its source, and into the group that it was made for', async () => {
  await createWorkspaceTab('canvas', undefined, { insertAfterTabId: 'a', title: 'after a' })
  const group = groupSelectedTasks(['b', 'c'])!
  await createWorkspaceTab('canvas', group.id, { insertAfterTabId: 'b', title: 'after b' })
  // The second Task lands between b and c because its source is a member of the group it was made
  // for.
  expect(sidebar()).toBe('| chat a after a New Group 1[b,after b,c]')
  expect(await createWorkspaceTab('canvas', 'gone')).toBeUndefined()
})
