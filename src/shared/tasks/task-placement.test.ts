/*
 * Checks where new Tasks and groups land in the sidebar. Most cases let a placement rule answer a
 * layout and then resolve it with the same Tasks and groups, so they compare the order that
 * results and not how it is stored. `space` is the common start, and cases vary it by spreading it
 * into a new object.
 */
import { expect, it } from 'vitest'
import type { TaskGroup, WorkspaceTab } from '../workspace-record.ts'
import { resolveTaskSidebarOrder, type TaskSpace, withResolvedOrder } from './sidebar-order.ts'
import {
  applyTaskPlacement,
  groupForInheritedAgentTask,
  insertLooseTaskAfter,
  placeGroupAtSourceTask,
  placeGroupBeforeAgentTask,
  prependLooseTask,
} from './task-placement.ts'

const tab = (id: string, more: Partial<WorkspaceTab> = {}): WorkspaceTab => ({
  id,
  kind: 'browser',
  title: id,
  ...more,
})
const group = (id: string, tabIds: string[]): TaskGroup => ({ id, title: id, tabIds })
const regular = (space: TaskSpace) => resolveTaskSidebarOrder(space).regular

/** `a b c` in stored order, then `new` among the Tasks. */
const before = withResolvedOrder({
  groups: [],
  layout: { looseTabOrder: ['a', 'b', 'c'] },
  tabs: [tab('a'), tab('b'), tab('c')],
})
/**
 * `new` is in the list but has no place in the stored order yet, which is the state that the
 * placement rules expect.
 */
const space = { ...before, tabs: [...before.tabs, tab('new')] }

it('puts a new Task on top, with and without a stored order', () => {
  const layout = prependLooseTask({ ...space, tabId: 'new' })
  expect(regular({ ...space, layout })).toEqual(['tab:new', 'tab:a', 'tab:b', 'tab:c'])
  // An empty layout has no stored sidebar order, so only the order of loose Tasks is written and
  // the default order follows it, with the group first.
  const fresh = { ...space, layout: {}, groups: [group('g', [])] }
  const first = prependLooseTask({ ...fresh, tabId: 'new' })
  expect(first).not.toHaveProperty('taskSidebarOrder')
  expect(regular({ ...fresh, layout: first }).slice(0, 2)).toEqual(['group:g', 'tab:new'])
})

it.each([
  ['a', ['tab:a', 'tab:new', 'tab:b', 'tab:c']],
  ['c', ['tab:a', 'tab:b', 'tab:c', 'tab:new']],
])('puts a new Task right after its source %s', (sourceTabId, order) => {
  const layout = insertLooseTaskAfter({ ...space, sourceTabId, tabId: 'new' })
  expect(regular({ ...space, layout })).toEqual(order)
})

it('puts a Task that came from a pinned one on top of the regular zone', () => {
  // A pinned `b` isn't in the regular zone, so there is no place right after it, and `new` goes
  // before `a`, the first regular entry.
  const tabs = space.tabs.map(tab => (tab.id === 'b' ? { ...tab, pinned: true } : tab))
  const layout = insertLooseTaskAfter({ ...space, tabs, sourceTabId: 'b', tabId: 'new' })
  expect(regular({ ...space, layout, tabs })).toEqual(['tab:new', 'tab:a', 'tab:c'])
})

it('leaves the order alone when the source is in a group', () => {
  const grouped = { ...space, groups: [group('g', ['a'])] }
  expect(insertLooseTaskAfter({ ...grouped, sourceTabId: 'a', tabId: 'new' })).toBe(space.layout)
})

it('gives a group the place of the Task that it formed around', () => {
  // From `a b c new`, the group replaces its source `c` and the other member `a` drops out, which
  // leaves `b`, the group and `new`.
  const formed = group('g', ['c', 'a'])
  const groups = [formed]
  const layout = placeGroupAtSourceTask({ ...space, groups, group: formed, sourceTabId: 'c' })
  expect(regular({ ...space, groups, layout })).toEqual(['tab:b', 'group:g', 'tab:new'])
  expect(layout.looseTabOrder).toEqual(['b'])
})

it('puts the group for an agent’s Tasks right above its chat', () => {
  const groups = [group('g', [])]
  const layout = placeGroupBeforeAgentTask({ ...space, groups, groupId: 'g', sourceAgentTabId: 'b' })
  expect(regular({ ...space, groups, layout })).toEqual(['tab:a', 'group:g', 'tab:b', 'tab:c', 'tab:new'])
})

it('groups a file with the loose chat that linked to it', () => {
  const tabs = [tab('chat', { kind: 'agent' }), tab('new')]
  // A group forms only because the source is of kind `agent`. It starts with the chat as its one
  // member and takes over its title.
  const fileLinkGroup = groupForInheritedAgentTask({
    groups: [],
    inheritedSourceTabId: 'chat',
    projectId: 'p',
    tabs,
  })!
  // The new group isn't in `snapshotGroups`: it is put in front of them, `new` is moved into it,
  // and then it takes the chat's place in the sidebar.
  const placed = applyTaskPlacement({
    fileLinkGroup,
    layout: {},
    looseSourceTabId: 'chat',
    snapshotGroups: [],
    tabId: 'new',
    tabs,
    targetGroupId: fileLinkGroup.id,
  })
  expect(placed.groups[0]).toMatchObject({ labelState: 'pending', tabIds: ['chat', 'new'], title: 'chat' })
  expect(regular({ ...placed, tabs })).toEqual([`group:${fileLinkGroup.id}`])
})
