/*
 * Checks the history of closed Tasks: how drafts are recorded, when they expire, which are listed
 * and what reopening one does to tabs, groups and history. The tests build small records with
 * `tab` and `draft` and pass the open tabs and groups in, so each case shows its whole starting
 * state.
 */
import { expect, it } from 'vitest'
import type { TerminalPane } from '../terminal-layout.ts'
import type { ClosedDraft, TaskGroup, WorkspaceTab } from '../workspace-record.ts'
import {
  CLOSED_DRAFT_HISTORY_LIMIT,
  closedDraftTimes,
  closedGroupDraft,
  isClosedDraftExpired,
  listRestorableClosedDrafts,
  recordClosedDrafts,
  reopenClosedDraft,
  restoreClosedDraft,
} from './closed-drafts.ts'

const tab = (id: string, more: Partial<WorkspaceTab> = {}): WorkspaceTab => ({
  id,
  kind: 'document',
  title: id,
  ...more,
})
/**
 * `more` is spread last, so a test can replace the times as well as the tab.
 */
const draft = (id: string, more: Partial<ClosedDraft> = {}): ClosedDraft => ({
  ...closedDraftTimes(),
  tab: tab(id),
  ...more,
})
const group: TaskGroup = { id: 'g', title: 'G', tabIds: ['a', 'chat', 'b'] }

it('keeps the newest thousand, each Task once', () => {
  const previousDrafts = Array.from({ length: CLOSED_DRAFT_HISTORY_LIMIT }, (_, index) =>
    draft(`old${index}`),
  )
  // One Task belongs to the group, which its draft must remember; the other is in the history
  // already and must not appear twice.
  const closing = [tab('a'), tab('old0')]
  const drafts = recordClosedDrafts({ closing, groups: [group], previousDrafts })
  expect(drafts).toHaveLength(CLOSED_DRAFT_HISTORY_LIMIT)
  expect(drafts.slice(0, 3)).toMatchObject([
    { groupId: 'g', tab: { id: 'a' } },
    { tab: { id: 'old0' } },
    { tab: { id: 'old1' } },
  ])
  // Two new drafts and the 999 old ones besides "old0" make 1001, so the oldest, "old999", drops
  // out.
  expect(drafts.at(-1)!.tab!.id).toBe('old998')
})

it('expires after 30 days, and at once when the date is unreadable', () => {
  const times = closedDraftTimes(0)
  // The limit itself counts as expired: a draft closed at 0 lasts until 2,592,000,000 ms, and one
  // millisecond less still keeps it.
  expect(isClosedDraftExpired(draft('a', times), 30 * 86_400_000 - 1)).toBe(false)
  expect(isClosedDraftExpired(draft('a', times), 30 * 86_400_000)).toBe(true)
  expect(isClosedDraftExpired(draft('a', { expiresAt: 'soon' }))).toBe(true)
})

it('lists what has content of its own, newest first', () => {
  const older = draft('a', { closedAt: '2026-01-01T00:00:00Z' })
  // The browser tab comes first, yet the group is listed as a canvas; both members are counted.
  const members = [tab('chat', { kind: 'browser' }), tab('b', { kind: 'canvas' })]
  const newer = { ...closedGroupDraft(group, members), closedAt: '2026-01-02T00:00:00Z' }
  // This draft is missing from the expected list because its tab has a file path, so its content
  // lives in that file.
  const inFile = draft('f', { tab: tab('f', { filePath: '/p/f.md' }) })
  expect(listRestorableClosedDrafts([older, inFile, newer])).toMatchObject([
    { kind: 'canvas', memberCount: 2, title: 'G' },
    { kind: 'document', memberCount: 1, title: 'a' },
  ])
})

it('brings a group back with those of its Tasks that are not open', () => {
  const closed = closedGroupDraft(group, [tab('a'), tab('b')])
  // Task "a" is open already, so only "b" returns and the group is made anew with "b" alone. The
  // unrelated draft "x" stays in the history.
  const reopened = reopenClosedDraft(closed, 'p', {
    closedDrafts: [closed, draft('x')],
    groups: [],
    tabs: [tab('a')],
  })
  expect(reopened).toMatchObject({ restoredTabId: 'b', groups: [{ id: 'g', tabIds: ['b'] }] })
  expect(reopened!.closedDrafts).toHaveLength(1)
  // The record may be older than the project's id in it, by which the Task's data is found.
  expect(reopened!.tabs.at(-1)).toMatchObject({ id: 'b', projectId: 'p' })
})

it('brings a Task back into its group, and loose when the group is gone', () => {
  const closed = draft('a', { groupId: 'g' })
  const reopen = (groups: TaskGroup[]) =>
    reopenClosedDraft(closed, 'p', { closedDrafts: [closed], groups, tabs: [] })!.groups
  // The Task joins behind the members that the group has now.
  expect(reopen([{ ...group, tabIds: ['b'] }])[0]!.tabIds).toEqual(['b', 'a'])
  expect(reopen([])).toEqual([])
})

it('does not bring back a terminal whose shell another Task runs', () => {
  const closed = draft('t', { tab: tab('t', { kind: 'terminal' }) })
  // The open Task "x" has "t" among the tabs of its pane, so reopening "t" would give one shell
  // two Tasks.
  const pane: TerminalPane = { type: 'terminal', id: 'p', tabs: ['t'], activeTabId: 't' }
  const other = tab('x', { kind: 'terminal', terminalLayout: { version: 1, activePaneId: 'p', root: pane } })
  expect(
    reopenClosedDraft(closed, 'p', { closedDrafts: [closed], groups: [], tabs: [other] }),
  ).toBeUndefined()
})

it('refuses a draft that expired meanwhile', () => {
  // `as const` keeps the literal types but makes `closedDrafts` read-only, so the request below
  // copies it into a new array.
  const workspace = {
    schemaVersion: 1,
    activeTabId: null,
    layout: {},
    closedDrafts: [draft('a', closedDraftTimes(0))],
  } as const
  // The draft handed in has fresh times while the stored one with the same id ran out long ago.
  // The refusal shows that the stored one decides.
  const request = {
    draft: draft('a'),
    projectId: 'p',
    workspace: { ...workspace, closedDrafts: [...workspace.closedDrafts] },
  }
  // Unlike `reopenClosedDraft`, which answers undefined when it can't restore, this one throws
  // with a message.
  expect(() => restoreClosedDraft(request)).toThrow('This closed Task has expired or is no longer available.')
})
