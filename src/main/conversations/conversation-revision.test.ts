import { expect, test } from 'vitest'
import type { AgentConversation, ConversationBaseRevision } from '../../shared/conversation.ts'
import { type ConversationSaveDecision, decideConversationSave } from './conversation-revision.ts'

const NOW = Date.parse('2026-06-01T00:00:00Z')
const text = (content: string): Partial<AgentConversation> => ({ messages: [{ role: 'user', content }] })

function conversation(members: Partial<AgentConversation>): AgentConversation {
  return { id: 'chat', title: 'Chat', createdAt: '', updatedAt: '2026-05-01', messages: [], ...members }
}
const by = (revisionWriterId: string, revision: number) => ({ revision, revisionWriterId })

test.each<
  [
    ConversationSaveDecision,
    string,
    Partial<AgentConversation>,
    Partial<AgentConversation>,
    ConversationBaseRevision?,
  ]
>([
  ['stale', 'no revision against one', {}, by('a', 1)],
  ['write', 'the same writer, newer', by('a', 2), by('a', 1), { revision: 0, writerId: 'z' }],
  ['stale', 'the same writer, the same revision', by('a', 1), by('a', 1)],
  ['write', 'another writer without a base, newer', by('b', 2), by('a', 1)],
  ['write', 'another writer on what is stored', by('b', 1), by('a', 5), { revision: 5, writerId: 'a' }],
  ['conflict', 'another writer on an older revision', by('b', 9), by('a', 5), { revision: 4, writerId: 'a' }],
  [
    'conflict',
    'another writer on another’s revision',
    by('b', 9),
    by('a', 5),
    { revision: 5, writerId: 'c' },
  ],
  ['stale', 'the same change by two writers', by('b', 5), by('a', 5), { revision: 4, writerId: 'a' }],
  ['conflict', 'two changes of one revision', { ...by('b', 5), ...text('b') }, by('a', 5), { revision: 4 }],
  ['write', 'a revision against none', by('a', 0), {}],
  ['stale', 'an older time', { updatedAt: '2026-04-01' }, {}],
  ['write', 'an unreadable stored time', { updatedAt: '2026-04-01' }, { updatedAt: 'soon' }],
  ['write', 'a stored time in the future', { updatedAt: '2026-04-01' }, { updatedAt: '2027-01-01' }],
])('%s: %s', (decision, _, incoming, stored, base) => {
  expect(decideConversationSave(conversation(incoming), conversation(stored), base, NOW)).toBe(decision)
})
