/*
 * Checks mergeRecords, which takes a common starting record, this side's version and the other
 * side's. A table covers single conflicts, a second test covers the sidebar order and the
 * unchanged case, and a third lets two simulated windows act at random on one stored record.
 * Records are compared mostly through summary, which turns them into a short line of text.
 */
import { expect, it } from 'vitest'
import type { ClosedDraft, TaskGroup, WorkspaceRecord, WorkspaceTab } from '../workspace-record.ts'
import { mergeRecords } from './merge-records.ts'
import { readTaskSidebarOrder } from './sidebar-order.ts'

const task = (id: string, more: Partial<WorkspaceTab> = {}): WorkspaceTab => ({
  id,
  kind: 'canvas',
  title: id,
  ...more,
})
const group = (id: string, ...tabIds: string[]): TaskGroup => ({ id, tabIds, title: id })
/**
 * The day sets both times, so two drafts of one Task can be told apart.
 */
const closed = (tab: WorkspaceTab, day = 1): ClosedDraft => ({
  closedAt: `2026-01-0${day}T00:00:00Z`,
  expiresAt: `2026-02-0${day}T00:00:00Z`,
  tab,
})
const record = (tabs: WorkspaceTab[], more: Partial<WorkspaceRecord> = {}): WorkspaceRecord => ({
  activeTabId: null,
  layout: {},
  schemaVersion: 1,
  tabs,
  ...more,
})
/** `a b` are open, `g(c)` stands in a group, `-d` is closed. */
const summary = ({ closedDrafts = [], groups = [], tabs = [] }: WorkspaceRecord) => {
  // Grouped Tasks are left out of the first part, so that each open Task shows once. Inside a
  // group they appear by id, not by title.
  const grouped = new Set(groups.flatMap(({ tabIds }) => tabIds))
  return [
    ...tabs.filter(({ id }) => !grouped.has(id)).map(({ title }) => title),
    ...groups.map(({ tabIds, title }) => `${title}(${tabIds.join()})`),
    ...closedDrafts.flatMap(({ tab, tabs }) => (tabs ?? [tab]).map(tab => `-${tab?.title}`)),
  ].join(' ')
}

const [a, b, c] = ['a', 'b', 'c'].map(id => task(id)) as [WorkspaceTab, WorkspaceTab, WorkspaceTab]
const inGroup = (...tabIds: string[]) => ({ groups: [group('g', ...tabIds)] })

// The columns are the case's name, the base, mine, theirs and the expected summary. The rows show
// which change wins: a Task that is in the base and mine but gone from theirs goes, yet one closed
// on one side and renamed on the other stays closed under its new name. A Task reopened there
// outlives its deletion here.
it.each<[string, WorkspaceRecord, WorkspaceRecord, WorkspaceRecord, string]>([
  ['new ones of both', record([a]), record([a, b]), record([a, c]), 'a b c'],
  [
    'names that each has given',
    record([a, b]),
    record([{ ...a, title: 'A' }, b]),
    record([a, { ...b, title: 'B' }]),
    'A B',
  ],
  [
    'one that was closed there and named here',
    record([a, b]),
    record([a, { ...b, title: 'B' }]),
    record([a], { closedDrafts: [closed(b)] }),
    'a -B',
  ],
  ['one that is deleted there', record([a, b]), record([a, b]), record([a]), 'a'],
  [
    'one that was reopened there and deleted here',
    record([a], { closedDrafts: [closed(b)] }),
    record([a]),
    record([a, b]),
    'a b',
  ],
  [
    'one that both have closed',
    record([a, b]),
    record([a], { closedDrafts: [closed(b, 2)] }),
    record([a], { closedDrafts: [closed(b, 1)] }),
    'a -b',
  ],
  [
    'one that went into a group there, and one here',
    record([a, b, c], inGroup('a')),
    record([a, b, c], inGroup('a', 'b')),
    record([a, b, c], { groups: [{ ...group('g', 'a', 'c'), title: 'G' }] }),
    'G(a,b,c)',
  ],
  [
    'one that was begun in a group while that was closed there',
    record([a], inGroup('a')),
    record([a, b], inGroup('a', 'b')),
    record([], {
      closedDrafts: [{ ...closed(a), groupSnapshot: group('g', 'a'), tab: undefined, tabs: [a] }],
    }),
    'g(b) -a',
  ],
  [
    'a file that both have opened in the same place, and one in a group',
    record([]),
    record([task('own', { filePath: '/a.md' })]),
    record(
      [task('second', { filePath: '/a.md' }), task('grouped', { filePath: '/a.md' })],
      inGroup('grouped'),
    ),
    'own g(grouped)',
  ],
  [
    'a terminal whose shell another one has here',
    record([]),
    record([task('t', { kind: 'terminal' })]),
    record([
      task('u', {
        kind: 'terminal',
        terminalLayout: { activePaneId: 't', root: { id: 't', type: 'terminal' }, version: 1 },
      }),
      a,
    ]),
    't a',
  ],
])('brings together %s', (_, base, mine, theirs, expected) => {
  // Times don't show in the summary, so the row where both have closed b proves that one draft is
  // left, not which.
  expect(summary(mergeRecords(base, mine, theirs))).toBe(expected)
})

it('keeps the order of whoever has sorted, and says when nothing is new', () => {
  const ordered = (...regular: string[]) => ({ layout: { taskSidebarOrder: { pinned: [], regular } } })
  const base = record([a, b, c], ordered('tab:a', 'tab:b', 'tab:c'))
  const mine = record([a, b, c, task('d')], ordered('tab:d', 'tab:a', 'tab:b', 'tab:c'))
  // Theirs moves c to the front, while mine has only put the new d on top. The result takes the
  // order of theirs for the shared three and keeps d first.
  const merged = mergeRecords(base, mine, record([a, b, c], ordered('tab:c', 'tab:a', 'tab:b')))
  expect(readTaskSidebarOrder(merged.layout)?.regular).toEqual(['tab:d', 'tab:c', 'tab:a', 'tab:b'])
  // The clone is equal but not identical, so getting mine itself back shows that the content was
  // compared, not the reference.
  expect(mergeRecords(base, mine, structuredClone(base))).toBe(mine)
})

it('loses no Task and no name, whatever two windows do in whatever order', () => {
  // A fixed seed makes the run repeatable. It is set outside the rounds, so that each round
  // carries on the sequence instead of repeating the first.
  let seed = 7
  const random = (below: number) => {
    // The product stays far below the largest exact integer. The first call gives 7 * 48271 =
    // 337897, which is odd, so random(2) returns 1.
    seed = (seed * 48271) % 2147483647
    return seed % below
  }
  for (let round = 0; round < 300; round++) {
    let stored = record([a, b, c], inGroup('a'))
    // The title that each Task must have in the end, by its id.
    const names = new Map<string, string>()
    const windows = [0, 1].map(() => ({ base: stored, current: stored }))
    const save = (window: (typeof windows)[number]) => {
      stored = mergeRecords(window.base, window.current, stored)
      // The base becomes what the window itself had, not the merged record: it doesn't show the
      // other's changes until it takes over.
      window.base = window.current
    }
    const takeOver = (window: (typeof windows)[number]) => {
      window.current = mergeRecords(window.base, window.current, stored)
      // From here on, only differences from this stored record count as the window's own changes.
      window.base = stored
    }
    for (let step = 0; step < 12; step++) {
      const number = random(2)
      const window = windows[number]!
      const { closedDrafts = [], groups = [], tabs = [] } = window.current
      // Without the 1, an empty list would mean a division by zero. With it, the index is 0 and
      // `some` is undefined.
      const some = tabs[random(tabs.length || 1)]
      const name = `${number}-${step}`
      const change = (changes: Partial<WorkspaceRecord>) => {
        window.current = { ...window.current, ...changes }
      }
      // 6 takes over the stored record, and so do 1 to 4 when their condition fails.
      const action = random(7)
      if (action === 0) {
        change({ tabs: [...tabs, task(name)] })
        names.set(name, name)
      } else if (action === 1 && some && !names.has(some.id)) {
        change({ tabs: tabs.map(tab => (tab === some ? { ...tab, title: name } : tab)) })
        // Bars a second naming by either window. Two rival names for one Task couldn't both
        // survive, and the check at the end would fail.
        names.set(some.id, name)
      } else if (action === 2 && some) {
        // There are fewer than 100 steps in a round, so the closing times keep rising: round 2,
        // step 5 gives 205 ms.
        const draft = { ...closed(some), closedAt: new Date(round * 100 + step).toISOString() }
        change({
          closedDrafts: [draft, ...closedDrafts],
          groups: groups.map(group => ({ ...group, tabIds: group.tabIds.filter(id => id !== some.id) })),
          tabs: tabs.filter(tab => tab !== some),
        })
      } else if (action === 3 && closedDrafts[0]) {
        // A draft made in this test holds a single tab, so `tab` is set.
        change({ closedDrafts: closedDrafts.slice(1), tabs: [...tabs, closedDrafts[0].tab!] })
      } else if (action === 4 && some) {
        // Replaces whatever groups there were, under the same id, so both windows often change one
        // group at once.
        change({ groups: [{ ...group('g', some.id), title: name }] })
      } else if (action === 5) save(window)
      else takeOver(window)
    }
    // Two passes are needed: in the first, window 0 takes over before window 1 has saved.
    for (const window of [...windows, ...windows]) {
      save(window)
      takeOver(window)
    }
    // Sorted, because only the content has to agree, not the order.
    const [one, other] = windows.map(window => summary(window.current).split(' ').sort())
    expect(one).toEqual(other)
    const known = [...(stored.tabs ?? []), ...(stored.closedDrafts ?? []).map(({ tab }) => tab!)]
    // No Task may be there twice, be it open, closed or both.
    expect(new Set(known.map(({ id }) => id)).size).toBe(known.length)
    // A partial match, since a, b and c aren't in `names` unless they were renamed.
    expect(Object.fromEntries(known.map(({ id, title }) => [id, title]))).toMatchObject(
      Object.fromEntries(names),
    )
  }
})
