/*
 * Runs the chat context's state functions on four Tasks, three in one group and a canvas outside
 * it. Each step makes a new state or returns the one it got, so a single state can be read through
 * several views to show what belongs to one chat, to a shared scope or to the view itself.
 */
import { expect, test } from 'vitest'
import type { TabKind, WorkspaceTab } from '../../shared/workspace-record.ts'
import {
  type ChatContextState,
  chatContextOf,
  EMPTY_CHAT_CONTEXT,
  endDismissals,
  mentionInContext,
  removeFromContext,
  selectInContext,
} from './chat-context.ts'
import { type ChatView, contextScopeOfView } from './chat-scopes.ts'

const tab = (id: string, kind: TabKind): WorkspaceTab => ({ id, kind, projectId: 'p', title: id })
const workspaceTabs = [
  tab('chat', 'agent'),
  tab('second', 'agent'),
  tab('plan', 'document'),
  tab('loose', 'canvas'),
]
const group = { id: 'g', tabIds: ['chat', 'second', 'plan'], title: 'Launch' }

const viewOf = (id: string): ChatView => ({
  activeGroup: null,
  activeTab: workspaceTabs.find(tab => tab.id === id) ?? null,
  selectedFile: null,
  workspaceGroups: [group],
  workspaceTabs,
})
const chat = viewOf('chat')
const idsIn = (state: ChatContextState, view: ChatView) =>
  chatContextOf(view, state).contextItems.map(({ id }) => id)

test('a chat in a group offers the group, and the other Tasks where they are mentioned', () => {
  expect(idsIn(EMPTY_CHAT_CONTEXT, chat)).toEqual(['workspace-group:g'])
  expect(chatContextOf(chat, EMPTY_CHAT_CONTEXT).contextMentionItems.map(({ id }) => id)).toEqual([
    'workspace-group:g',
    'workspace-task:second',
    'workspace-task:plan',
  ])
  // The mention is stored under the id of the chat it was made in, so the second chat of the same
  // group does not get it.
  const mentioned = mentionInContext(EMPTY_CHAT_CONTEXT, chat, 'workspace-task:plan')
  expect(idsIn(mentioned, chat)).toEqual(['workspace-group:g', 'workspace-task:plan'])
  expect(idsIn(mentioned, viewOf('second'))).toEqual(['workspace-group:g'])
  expect(idsIn(removeFromContext(mentioned, chat, 'workspace-task:plan'), chat)).toEqual([
    'workspace-group:g',
  ])
})

test('what is in view can be removed, until it is mentioned or something else was in view', () => {
  const dismissed = removeFromContext(EMPTY_CHAT_CONTEXT, chat, 'workspace-group:g')
  expect(idsIn(dismissed, chat)).toEqual([])
  // The second chat shows the same group, so the dismissal holds and the very same object comes
  // back. The loose canvas does not show it, which ends the dismissal.
  expect(endDismissals(dismissed, viewOf('second'))).toBe(dismissed)
  // Mentioning a dismissed item only takes it off the dismissed list; no mention is stored.
  expect(idsIn(mentionInContext(dismissed, chat, 'workspace-group:g'), chat)).toEqual(['workspace-group:g'])
  expect(idsIn(endDismissals(dismissed, viewOf('loose')), chat)).toEqual(['workspace-group:g'])
  expect(idsIn(EMPTY_CHAT_CONTEXT, viewOf('loose'))).toEqual(['workspace-tab:loose'])
})

test('a selection goes with the chats beside its surface', () => {
  const plan = viewOf('plan')
  const ownerId = 'document-selection:plan'
  const item = { id: ownerId, kind: 'document-selection' as const, label: 'a', text: 'a' }
  const change = { item, ownerId, scopeId: contextScopeOfView(plan) }
  const selected = selectInContext(EMPTY_CHAT_CONTEXT, 'document', change)
  expect(idsIn(selected, chat)).toContain(ownerId)
  expect(idsIn(selected, viewOf('loose'))).not.toContain(ownerId)
  // The selection is held for the scope and not for a chat, so removing it in the chat takes it
  // from the document's view too.
  expect(idsIn(removeFromContext(selected, chat, ownerId), plan)).not.toContain(ownerId)
})
