/*
 * Checks to which page a stored conversation belongs, against one small set of records: a group
 * with two members and a loose Task. The tables cover whether a conversation stands beside a scope
 * and where it can be opened; the last test covers paths that move.
 */
import { expect, test } from 'vitest'
import { conversationHistoryOwner, rebaseScope, standsBeside } from './page-scopes.ts'

/**
 * A scope key is a JSON array as text. Tab and group keys carry the project id, a file key only
 * its path.
 */
const tab = (id: string) => JSON.stringify(['tab', 'atlas', id])
const group = (id: string) => JSON.stringify(['group', 'atlas', id])
const file = (path: string) => JSON.stringify(['file', path])
const task = (id: string, kind: 'agent' | 'document' = 'document') => ({
  id,
  kind,
  projectId: 'atlas',
  title: id,
})

/**
 * The group's first member is a chat, so finding its owner has to pass over it and give 'plan'.
 */
const records = {
  groups: [{ id: 'launch', tabIds: ['chat', 'plan'], title: 'Launch' }],
  tabs: [task('chat', 'agent'), task('plan'), task('venues')],
}

test.each([
  ['a member’s own chat is the group’s', { id: 'a', scopeId: tab('plan') }, group('launch'), true],
  ['a loose Task’s is its own', { id: 'a', scopeId: tab('venues') }, group('launch'), false],
  ['a recovered copy stands anywhere', { id: 'a', recoveredFrom: 'b' }, tab('venues'), true],
  ['a chat Task’s stands nowhere', { id: 'agent-chat' }, tab('venues'), false],
])('%s', (_name, conversation, scope, isBeside) => {
  expect(standsBeside(conversation, scope, records)).toBe(isBeside)
})

test.each([
  [
    { id: 'a', scopeId: tab('plan') },
    { label: 'Launch', scope: group('launch'), tabId: 'plan' },
  ],
  [
    { id: 'a', scopeId: file('/atlas/Notes.md') },
    { filePath: '/atlas/Notes.md', label: 'Notes' },
  ],
  [{ id: 'a', scopeId: file('/atlas/Gone.md') }, undefined],
  [{ id: 'a', scopeId: tab('closed') }, undefined],
  [{ id: 'agent-chat' }, { label: 'chat', tabId: 'chat' }],
])('%j is opened where it belongs', (conversation, owner) => {
  // Only Notes.md exists here, which leaves Gone.md without an owner. toMatchObject ignores fields
  // that a row doesn't name, such as the file's scope.
  const found = conversationHistoryOwner(conversation, records, path => path === '/atlas/Notes.md')
  if (owner) expect(found).toMatchObject(owner)
  else expect(found).toBeUndefined()
})

test('a file’s chat follows it, also in a folder that moves', () => {
  expect(rebaseScope(file('/atlas/old/Notes.md'), '/atlas/old', '/atlas/new')).toBe(
    file('/atlas/new/Notes.md'),
  )
  // '/atlas/older' begins with the same letters as '/atlas/old' but is another folder; comparing
  // bare prefixes would move it.
  expect(rebaseScope(file('/atlas/older/Notes.md'), '/atlas/old', '/atlas/new')).toBe(
    file('/atlas/older/Notes.md'),
  )
})
