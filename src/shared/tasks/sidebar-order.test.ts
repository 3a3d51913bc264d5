/*
 * Builds tiny workspaces in memory and checks which order the sidebar functions make of them. The
 * helpers supply Tasks, groups and a layout; the tests then resolve an order, move nodes, close
 * Tasks, or archive a chat and restore it. Results are mostly compared as lists of ids, since
 * position is what counts. Fixtures are shared within a block, which works because the functions
 * under test answer new values instead of changing their input.
 */
import { describe, expect, it } from 'vitest'
import type { TaskGroup, WorkspaceTab } from '../workspace-record.ts'
import {
  agentSessionArchivePlacement,
  moveTaskNodes,
  nextTabAfterClose,
  orderedSidebarTasks,
  resolveTaskSidebarOrder,
  restoreArchivedAgentSession,
  type TaskSpace,
  visibleSidebarTasks,
} from './sidebar-order.ts'

/**
 * A higher minute means a newer Task, which puts it further up among loose Tasks. UTC keeps the
 * strings the same in every time zone.
 */
const at = (minute: number) => new Date(Date.UTC(2026, 0, 1, 10, minute)).toISOString()
const tab = (id: string, minute = 0, more: Partial<WorkspaceTab> = {}): WorkspaceTab => ({
  id,
  kind: 'agent',
  title: id,
  createdAt: at(minute),
  ...more,
})
const group = (id: string, tabIds: string[], more: Partial<TaskGroup> = {}): TaskGroup => ({
  id,
  title: id,
  tabIds,
  ...more,
})
const space = (tabs: WorkspaceTab[], groups: TaskGroup[] = [], layout = {}): TaskSpace => ({
  groups,
  layout,
  tabs,
})
/**
 * Takes unknown values so that a test can store malformed nodes as well.
 */
const stored = (pinned: unknown[], regular: unknown[]) => ({ taskSidebarOrder: { pinned, regular } })

describe('resolving the sidebar order', () => {
  // `a` is the oldest, yet leads the loose Tasks because the layout lists it; `c` (minute 10) and
  // `b` (minute 5) follow by age. `m` has no node of its own, being a member of `g`.
  it('lists loose Tasks newest first below the groups, those ordered by hand before them', () => {
    const tabs = [tab('a', 0), tab('b', 5), tab('c', 10), tab('m', 1)]
    const order = resolveTaskSidebarOrder(space(tabs, [group('g', ['m'])], { looseTabOrder: ['a'] }))
    expect(order).toEqual({ pinned: [], regular: ['group:g', 'tab:a', 'tab:c', 'tab:b'] })
  })

  // Without a usable stored order the result is `group:g`, `tab:a`, so an expectation of `tab:a`
  // first proves that the stored order was read. In the first case `g` carries no pinned flag: it
  // is dropped from the pinned zone and appended to the regular one.
  it.each([
    [
      'a group that was unpinned goes to the end of the other zone',
      stored(['group:g'], ['tab:a']),
      [],
      ['tab:a', 'group:g'],
    ],
    [
      'a repeated node keeps its first place',
      stored([], ['tab:a', 'group:g', 'tab:a']),
      [],
      ['tab:a', 'group:g'],
    ],
    [
      'missing and malformed nodes are dropped',
      stored([3, 'tab:gone'], [null, 'x', 'tab:a']),
      [],
      ['tab:a', 'group:g'],
    ],
    ['half an order is none', { taskSidebarOrder: { pinned: ['tab:a'] } }, [], ['group:g', 'tab:a']],
  ])('%s', (_, layout, pinned, regular) => {
    const tabs = [tab('a'), tab('m')]
    expect(resolveTaskSidebarOrder(space(tabs, [group('g', ['m'])], layout))).toEqual({ pinned, regular })
  })
})

describe('moving nodes', () => {
  const tabs = [tab('a'), tab('p', 1, { pinned: true }), tab('m1'), tab('m2'), tab('m3')]
  const groups = [group('g', ['m1', 'm2', 'm3']), group('h', [])]
  const move = (request: Omit<Parameters<typeof moveTaskNodes>[0], keyof TaskSpace>) =>
    moveTaskNodes({ ...space(tabs, groups), ...request })

  // The request names `m2` first, but the order within the group decides, so `m1` lands first.
  it('takes members out of their group in the order in which they stood', () => {
    const moved = move({ nodeIds: ['tab:m2', 'tab:m1'], targetIndex: 0, targetZone: 'pinned' })
    expect(resolveTaskSidebarOrder(moved!).pinned).toEqual(['tab:m1', 'tab:m2', 'tab:p'])
    expect(moved!.groups[0]!.tabIds).toEqual(['m3'])
    // The list of Tasks itself keeps its sequence, with `p` still first; a move only changes flags
    // there, and the layout holds the new order.
    expect(moved!.tabs.filter(tab => tab.pinned).map(tab => tab.id)).toEqual(['p', 'm1', 'm2'])
  })

  // Index 9 is clamped to 3, the end of the group. The flag has to be absent, not `false`, so that
  // equal records compare as equal.
  it('unpins a Task that joins a group and clamps its place', () => {
    const moved = move({ nodeIds: ['tab:p'], targetGroupId: 'g', targetIndex: 9, targetZone: 'regular' })
    expect(moved!.groups[0]!.tabIds).toEqual(['m1', 'm2', 'm3', 'p'])
    expect(moved!.tabs.find(tab => tab.id === 'p')).not.toHaveProperty('pinned')
  })

  // The index counts after `m3` was taken out, so 0 means before `m1`.
  it('reorders members within their own group', () => {
    const moved = move({ nodeIds: ['tab:m3'], targetGroupId: 'g', targetIndex: 0, targetZone: 'regular' })
    expect(moved!.groups[0]!.tabIds).toEqual(['m3', 'm1', 'm2'])
  })

  // `tab:a` stands in the regular zone and `tab:m1` in `g`, so they share no present order that
  // could decide the new one.
  it.each([
    ['nothing', [], undefined],
    ['a missing Task', ['tab:gone'], undefined],
    ['nodes of different places', ['tab:a', 'tab:m1'], undefined],
    ['a group into a group', ['group:h'], 'g'],
    ['into a missing group', ['tab:a'], 'gone'],
  ])('refuses %s', (_, nodeIds, targetGroupId) => {
    expect(move({ nodeIds, targetGroupId, targetZone: 'regular' })).toBeUndefined()
  })
})

describe('the Task after a close', () => {
  const tabs = [tab('a', 3), tab('b', 2), tab('m1'), tab('m2')]
  // Listed from top to bottom this is `m1`, `m2`, `a`, `b`. A neighbour in the group is preferred,
  // and the whole sidebar is searched only when no member remains.
  const sidebar = space(tabs, [group('g', ['m1', 'm2'])])
  it.each([
    ['the last member of a group', 'm2', ['m2'], 'm1'],
    ['every member of a group', 'm1', ['m1', 'm2'], 'a'],
    ['a loose Task', 'a', ['a'], 'b'],
    ['the last Task of the sidebar', 'b', ['b'], 'a'],
    ['all Tasks', 'a', ['a', 'b', 'm1', 'm2'], undefined],
  ])('after closing %s', (_, tabId, closing, next) => {
    expect(nextTabAfterClose({ ...sidebar, closingIds: new Set(closing), tabId })?.id).toBe(next)
  })
})

it('lists visible Tasks: pinned first, members only while their group is open', () => {
  const tabs = [tab('a'), tab('p', 0, { pinned: true }), tab('m')]
  // `gone` has no Task behind it and must not yield a row.
  const sidebar = space(tabs, [group('g', ['m', 'gone'])])
  const visible = (expanded: string[], pinnedOpen: boolean) =>
    visibleSidebarTasks({ ...sidebar, expandedGroupIds: new Set(expanded), pinnedOpen, tasksOpen: true }).map(
      tab => tab.id,
    )
  expect(visible([], true)).toEqual(['p', 'a'])
  expect(visible(['g'], false)).toEqual(['m', 'a'])
  // Open or closed groups play no part here, so `m` is listed in any case.
  expect(orderedSidebarTasks(sidebar).map(tab => tab.id)).toEqual(['p', 'm', 'a'])
})

describe('an archived chat', () => {
  const tabs = [tab('a', 2), tab('b', 1), tab('m')]
  const groups = [group('g', ['m'])]
  const restore = (left: TaskSpace, archive: ReturnType<typeof agentSessionArchivePlacement>) =>
    restoreArchivedAgentSession({
      archive,
      projectId: 'p',
      workspace: { schemaVersion: 1, activeTabId: null, ...left },
    })
  const shown = (record: { groups?: TaskGroup[]; layout: object; tabs?: WorkspaceTab[] }) =>
    resolveTaskSidebarOrder(record as TaskSpace).regular

  // The loose chat is stored with index 1 of the regular zone, after `group:g`. Without its group,
  // `m` goes to index 0; by age alone it would come last, as it is the oldest.
  it('comes back to its place, with its group or on top when the group is gone', () => {
    const loose = agentSessionArchivePlacement({ ...space(tabs, groups), tab: tabs[0]! })
    expect(shown(restore(space(tabs.slice(1), groups), loose))).toEqual(['group:g', 'tab:a', 'tab:b'])
    const member = agentSessionArchivePlacement({ ...space(tabs, groups), tab: tabs[2]! })
    expect(restore(space(tabs.slice(0, 2), [group('g', [])]), member).groups?.[0]?.tabIds).toEqual(['m'])
    expect(shown(restore(space(tabs.slice(0, 2)), member))).toEqual(['tab:m', 'tab:a', 'tab:b'])
  })

  // `toBe` asks for the very same object, so a caller can tell by identity that nothing changed.
  it('changes nothing when it is open already, and takes chats only', () => {
    const archive = agentSessionArchivePlacement({ ...space(tabs), tab: tabs[0]! })
    const open = { schemaVersion: 1, activeTabId: null, ...space(tabs) } as const
    expect(restoreArchivedAgentSession({ archive, projectId: 'p', workspace: open })).toBe(open)
    const note = tab('n', 0, { kind: 'document' })
    expect(() => agentSessionArchivePlacement({ ...space([note]), tab: note })).toThrow('Only Agent Sessions')
  })
})
