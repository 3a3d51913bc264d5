/*
 * Runs searchTaskSpace over one fixed workspace and two conversations, without the executor around
 * it. The table checks which groups and Tasks a search finds and in what order; the last test
 * checks which messages are kept as excerpts and how they are cut.
 */
import { expect, test } from 'vitest'
import type { AgentConversation } from '../../shared/conversation.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { searchTaskSpace } from './task-search.ts'

/**
 * The digit follows a fixed 0, so only 1 to 9 give a valid day.
 */
const day = (date: number) => `2026-03-0${date}T09:00:00.000Z`
const tab = (id: string, title: string, date: number, kind: WorkspaceTab['kind'] = 'document') => ({
  createdAt: day(date),
  id,
  kind,
  title,
})
const conversation = (id: string, date: number, ...texts: string[]): AgentConversation => ({
  createdAt: day(date),
  id,
  messages: texts.map(content => ({ content, role: 'user' })),
  title: 'Chat',
  updatedAt: day(date),
})

const workspace = {
  groups: [{ createdAt: day(2), id: 'launch', tabIds: ['chat', 'guests'], title: 'Launch' }],
  projectId: 'atlas',
  tabs: [
    tab('chat', 'Venue', 1, 'agent'),
    tab('guests', 'Guests', 3, 'multi-table'),
    tab('taxes', 'Taxes fe\u0301vrier', 4),
    { ...tab('old', 'Old', 1), createdAt: undefined },
  ],
}
/**
 * The second conversation belongs to none of the tabs, so its text must not bring up a Task.
 */
const conversations = [
  conversation('agent-chat', 5, 'Find a hall in Porto', 'And a band', 'x'.repeat(700)),
  conversation('agent-gone', 5, 'Porto again'),
]
const search = (query: object) => searchTaskSpace(workspace, conversations, { limit: 24, ...query })
const idsOf = ({ groups, tasks }: ReturnType<typeof search>) =>
  [groups, tasks].map(list => list.map(item => item.id))

// The undated tab comes first because its date becomes 'unknown', which collates after digits; the
// others run from day 4 down to day 1. With from at day 4, chat and its group stay in through the
// conversation of day 5, while guests, made on day 3, drops out.
test.each([
  [{}, [['launch'], ['old', 'taxes', 'guests', 'chat']]],
  [{ limit: 2 }, [['launch'], ['old', 'taxes']]],
  [{ query: 'porto HALL' }, [['launch'], ['chat']]],
  [{ query: 'launch' }, [['launch'], ['guests', 'chat']]],
  [{ query: 'f\u00e9vrier' }, [[], ['taxes']]],
  [{ taskId: 'guests' }, [['launch'], ['guests']]],
  [{ from: day(4) }, [['launch'], ['taxes', 'chat']]],
  [{ query: 'nothing' }, [[], []]],
])('%j', (query, ids) => {
  expect(idsOf(search(query))).toEqual(ids)
})

test('excerpts are the newest that match, cut short', () => {
  const [all] = search({ taskId: 'chat' }).tasks[0]!.conversations
  expect(all!.snippets.at(-1)).toEqual({
    anchor: 'agent-chat:message-2',
    role: 'user',
    text: 'x'.repeat(600),
  })
  // Two of the three messages lack the word, so the query must narrow the excerpts to the first.
  const [found] = search({ query: 'porto' }).tasks[0]!.conversations
  expect(found!.snippets.map(({ text }) => text)).toEqual(['Find a hall in Porto'])
})
