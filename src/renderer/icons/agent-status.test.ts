/*
 * Checks how agent statuses are gathered into the row that shows them, for task groups and for
 * folders. The maps are built with the shared key functions, so the tests also rely on file keys
 * being parsed back to the same path.
 */
import { expect, it } from 'vitest'
import { chatScopeKey, fileChatScopeKey } from '../../shared/tasks/chat-scope.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import {
  directoryAgentStatus,
  fileStatusesFromChatScopes,
  fileTreeEntryStatus,
  taskGroupStatus,
  taskRowStatus,
} from './agent-status.ts'

it('a group speaks for its chats while it is closed, and for Tasks that share its chat', () => {
  const group = { id: 'g', projectId: 'p', tabIds: ['chat', 'note'], title: 'Trip' }
  const note: WorkspaceTab = { id: 'note', kind: 'document', projectId: 'p', title: 'Note' }
  // The note has a running status under its ungrouped key, which shows whether that key was looked
  // up.
  const maps = {
    agentSessionStatuses: new Map([['chat', 'failed' as const]]),
    chatScopeStatuses: new Map([
      [chatScopeKey(group, 'p', ''), 'completed' as const],
      [chatScopeKey(undefined, 'p', 'note'), 'running' as const],
    ]),
  }
  // Closed, the group weighs its own completed against the failed of its member chat, and failed
  // ranks higher. Open, its own status is left.
  expect(taskGroupStatus({ ...maps, group, isExpanded: false })).toBe('failed')
  expect(taskGroupStatus({ ...maps, group, isExpanded: true })).toBe('completed')
  expect(taskRowStatus({ ...maps, groups: [group], tab: note })).toBeUndefined()
  expect(taskRowStatus({ ...maps, groups: [], tab: note })).toBe('running')
  expect(taskRowStatus({ ...maps, groups: [group], tab: { ...note, id: 'chat', kind: 'agent' } })).toBe(
    'failed',
  )
})

it('a closed folder shows what goes on in its files, and in no others', () => {
  const statusByFilePath = fileStatusesFromChatScopes(
    new Map([
      [fileChatScopeKey({ path: '/a/b/one.md' }), 'completed'],
      [fileChatScopeKey({ path: '/a/b/deep/two.md' }), 'running'],
      [fileChatScopeKey({ path: '/a/bc/x.md' }), 'failed'],
      [fileChatScopeKey({ path: 'C:\\w\\y.md' }), 'failed'],
      [chatScopeKey(undefined, 'p', 'note'), 'failed'],
    ]),
  )
  // Under /a/b lie one completed and one running file, so running shows; the trailing slash makes
  // no difference.
  const folder = (directoryPath: string) => directoryAgentStatus({ directoryPath, statusByFilePath })
  expect([folder('/a/b'), folder('/a/b/'), folder('C:\\w'), folder('/a/c'), folder('/')]).toEqual([
    'running',
    'running',
    'failed',
    undefined,
    undefined,
  ])
  const entry = { kind: 'directory', path: '/a/b' } as const
  expect(fileTreeEntryStatus({ entry, isExpanded: true, statusByFilePath })).toBeUndefined()
})
