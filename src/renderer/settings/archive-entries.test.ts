/*
 * Checks how archive entries are grouped, ordered, counted and searched, and how expiry times are
 * worded. Small builders make the records, leaving fields that don't matter here empty.
 */
import { expect, it } from 'vitest'
import {
  type ArchivedChat,
  archiveGroupCounts,
  type ClosedTask,
  expiryText,
  groupArchive,
} from './archive-entries.ts'

const origin = (projectId: string) => ({
  projectId,
  projectPath: `/${projectId}`,
  projectTitle: projectId.toUpperCase(),
})
const chat = (projectId: string, title: string, archivedAt: string): ArchivedChat => ({
  ...origin(projectId),
  conversation: { archivedAt, createdAt: '', id: title, title, updatedAt: '' },
})
const closed = (projectId: string, title: string, closedAt: string): ClosedTask => ({
  ...origin(projectId),
  closedAt,
  draft: { closedAt, expiresAt: '' },
  expiresAt: '',
  kind: 'canvas',
  memberCount: 1,
  title,
})

it('lists the project that was archived from last first, and counts what it holds', () => {
  // The time 'no time' can't be parsed. It has to count as the oldest, not spoil the latest time
  // of project A.
  const lists = {
    chats: [chat('a', 'Tax', '2026-01-03T00:00:00Z'), chat('a', 'Trip', '2026-01-01T00:00:00Z')],
    tasks: [closed('b', 'Trip sketch', '2026-01-02T00:00:00Z'), closed('a', 'Plan', 'no time')],
  }
  const shown = (query: string) =>
    groupArchive(lists, query).map(group => `${group.projectTitle}: ${archiveGroupCounts(group)}`)
  expect(shown('')).toEqual(['A: 2 chats · 1 Task', 'B: 1 Task'])
  // The order turns round, because only matches count: A's is from 1 January and B's from 2
  // January.
  expect(shown(' TRIP')).toEqual(['B: 1 Task', 'A: 1 chat'])
  expect(shown('nothing')).toEqual([])
})

// Part of a day counts as a whole one, and a time already past is never negative.
it.each([
  [-1, 'Expires today'],
  [1, 'Expires in 1 day'],
  [25, 'Expires in 2 days'],
])('says when a Task that expires in %i hours is gone', (hours, text) => {
  const now = Date.parse('2026-01-01T00:00:00Z')
  expect(expiryText(new Date(now + hours * 3_600_000).toISOString(), now)).toBe(text)
})
