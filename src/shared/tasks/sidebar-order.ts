import type { ArchivedAgentTab } from '../conversation.ts'
import type { TaskGroup, WorkspaceRecord, WorkspaceTab } from '../workspace-record.ts'
import { findTaskGroup, groupOfTask, normalizeTaskGroups } from './task-groups.ts'
import { findTask, nextTaskAfterClose, sortTasksNewestFirst } from './task-model.ts'

/**
 * The order in which the sidebar lists a project's Tasks and groups, in a pinned and a regular zone.
 *
 * The stored order is a wish, never trusted: resolving it drops what no longer exists or changed its zone and
 * appends what is missing, so that every Task always shows in exactly one place.
 */

export type SidebarZone = 'pinned' | 'regular'
export const SIDEBAR_ZONES = ['pinned', 'regular'] as const

/** Node ids of the top level: `group:<group id>`, and `tab:<Task id>` for a Task outside groups. */
export type SidebarOrder = Record<SidebarZone, string[]>

export type WorkspaceLayout = Record<string, unknown>

/** The parts of a workspace record that the order is made of. */
export interface TaskSpace {
  groups: TaskGroup[]
  layout: WorkspaceLayout
  tabs: WorkspaceTab[]
}

export const TASK_SIDEBAR_ORDER_KEY = 'taskSidebarOrder'
export const LOOSE_TAB_ORDER_KEY = 'looseTabOrder'

const NODE_ID_PATTERN = /^(?:group|tab):./

export function otherZone(zone: SidebarZone): SidebarZone {
  return zone === 'pinned' ? 'regular' : 'pinned'
}

export function zoneOf(record: { pinned?: boolean }): SidebarZone {
  return record.pinned ? 'pinned' : 'regular'
}

export function groupOrderNodeId(groupId: string): string {
  return `group:${groupId}`
}

export function tabOrderNodeId(tabId: string): string {
  return `tab:${tabId}`
}

export function groupIdFromOrderNode(nodeId: string): string | undefined {
  return nodeId.startsWith('group:') ? nodeId.slice('group:'.length) : undefined
}

export function tabIdFromOrderNode(nodeId: string): string | undefined {
  return nodeId.startsWith('tab:') ? nodeId.slice('tab:'.length) : undefined
}

/** A grouped Task stands in its group's zone, whatever its own flag says. */
export function zoneOfTask({
  groups,
  tab,
  targetGroup,
}: {
  groups: readonly TaskGroup[]
  tab: WorkspaceTab
  targetGroup?: TaskGroup
}): SidebarZone {
  return zoneOf(targetGroup ?? groupOfTask(groups, tab.id) ?? tab)
}

/** The zone of a Task that is about to be placed, into a group if one is named. */
export function zoneForTaskPlacement({
  groups,
  tab,
  targetGroupId,
}: {
  groups: readonly TaskGroup[]
  tab: WorkspaceTab
  targetGroupId?: string
}): SidebarZone {
  return zoneOf(findTaskGroup(groups, targetGroupId) ?? tab)
}

export function uniqueStrings(values: readonly string[]): string[] {
  return [...new Set(values)]
}

/** The index is clamped to the list; without one the items are appended. */
export function insertAllAt<Item>(list: readonly Item[], items: readonly Item[], index?: number): Item[] {
  const at = index === undefined ? list.length : Math.min(Math.max(index, 0), list.length)
  return list.toSpliced(at, 0, ...items)
}

function storedOrder(layout: WorkspaceLayout): Record<SidebarZone, unknown[]> | undefined {
  const stored = layout[TASK_SIDEBAR_ORDER_KEY]
  if (typeof stored !== 'object' || stored === null) return undefined
  const { pinned, regular } = stored as Record<string, unknown>
  return Array.isArray(pinned) && Array.isArray(regular) ? { pinned, regular } : undefined
}

export function hasTaskSidebarOrder(layout: WorkspaceLayout): boolean {
  return storedOrder(layout) !== undefined
}

export function readTaskSidebarOrder(layout: WorkspaceLayout): SidebarOrder | undefined {
  const stored = storedOrder(layout)
  const isNodeId = (id: unknown): id is string => typeof id === 'string' && NODE_ID_PATTERN.test(id)
  return stored && { pinned: stored.pinned.filter(isNodeId), regular: stored.regular.filter(isNodeId) }
}

export function withTaskSidebarOrder(layout: WorkspaceLayout, order: SidebarOrder): WorkspaceLayout {
  return { ...layout, [TASK_SIDEBAR_ORDER_KEY]: order }
}

export function readLooseTabOrder(layout: WorkspaceLayout): string[] {
  const stored = layout[LOOSE_TAB_ORDER_KEY]
  return Array.isArray(stored) ? stored.filter(id => typeof id === 'string') : []
}

/** The listed Tasks in the order of the list, then the others as they stand. */
export function applyLooseTabOrder(tabs: readonly WorkspaceTab[], ids: readonly string[]): WorkspaceTab[] {
  const rest = new Map(tabs.map(tab => [tab.id, tab]))
  const listed = ids.flatMap(id => {
    const tab = rest.get(id)
    rest.delete(id)
    return tab ?? []
  })
  return [...listed, ...rest.values()]
}

export function orderLooseTabs(tabs: readonly WorkspaceTab[], layout: WorkspaceLayout): WorkspaceTab[] {
  return applyLooseTabOrder(tabs, readLooseTabOrder(layout))
}

/** Tasks outside groups, newest first but for those that the layout orders. */
export function orderedLooseTasks({ groups, layout, tabs }: TaskSpace): WorkspaceTab[] {
  const grouped = new Set(groups.flatMap(group => group.tabIds))
  return orderLooseTabs(sortTasksNewestFirst(tabs.filter(tab => !grouped.has(tab.id))), layout)
}

function defaultOrder(space: TaskSpace): SidebarOrder {
  const loose = orderedLooseTasks(space)
  const tabsIn = (zone: SidebarZone) =>
    loose.filter(tab => zoneOf(tab) === zone).map(tab => tabOrderNodeId(tab.id))
  const groupsIn = (zone: SidebarZone) =>
    space.groups.filter(group => zoneOf(group) === zone).map(group => groupOrderNodeId(group.id))
  return {
    pinned: uniqueStrings([...tabsIn('pinned'), ...groupsIn('pinned')]),
    regular: uniqueStrings([...groupsIn('regular'), ...tabsIn('regular')]),
  }
}

/** The nodes of each zone as they show. */
export function resolveTaskSidebarOrder(space: TaskSpace): SidebarOrder {
  const order = defaultOrder(space)
  const stored = readTaskSidebarOrder(space.layout)
  if (!stored) return order
  const resolve = (zone: SidebarZone) => {
    const present = new Set(order[zone])
    return uniqueStrings([...stored[zone].filter(id => present.has(id)), ...order[zone]])
  }
  return { pinned: resolve('pinned'), regular: resolve('regular') }
}

/** The Tasks below a list of nodes, members in their group's order. */
function tasksOfNodes(
  nodeIds: readonly string[],
  { groups, tabs }: Pick<TaskSpace, 'groups' | 'tabs'>,
  showsMembers: (groupId: string) => boolean = () => true,
): WorkspaceTab[] {
  const tabsById = new Map(tabs.map(tab => [tab.id, tab]))
  const groupsById = new Map(groups.map(group => [group.id, group]))
  return nodeIds.flatMap(nodeId => {
    const groupId = groupIdFromOrderNode(nodeId)
    if (groupId === undefined) return tabsById.get(tabIdFromOrderNode(nodeId) ?? '') ?? []
    if (!showsMembers(groupId)) return []
    return groupsById.get(groupId)?.tabIds.flatMap(id => tabsById.get(id) ?? []) ?? []
  })
}

/** Every Task once, as the sidebar lists them with all groups open. */
export function orderedSidebarTasks(space: TaskSpace): WorkspaceTab[] {
  const order = resolveTaskSidebarOrder(space)
  return [...new Set([...tasksOfNodes([...order.pinned, ...order.regular], space), ...space.tabs])]
}

/** The Task to show after others closed: a neighbour in the same group if there is one, else in the sidebar. */
export function nextTabAfterClose({
  closingIds,
  tabId,
  ...space
}: TaskSpace & { closingIds: ReadonlySet<string>; tabId: string }): WorkspaceTab | undefined {
  const ordered = orderedSidebarTasks(space)
  const group = groupOfTask(space.groups, tabId)
  const members = group && ordered.filter(tab => group.tabIds.includes(tab.id))
  return (
    (members && nextTaskAfterClose(members, tabId, closingIds)) ??
    nextTaskAfterClose(ordered, tabId, closingIds) ??
    undefined
  )
}

/** The Tasks whose rows are visible, from top to bottom. */
export function visibleSidebarTasks({
  expandedGroupIds,
  pinnedOpen,
  tasksOpen,
  ...given
}: TaskSpace & {
  expandedGroupIds: ReadonlySet<string>
  pinnedOpen: boolean
  tasksOpen: boolean
}): WorkspaceTab[] {
  const space = { ...given, groups: normalizeTaskGroups(given.tabs, given.groups) }
  const order = resolveTaskSidebarOrder(space)
  const visible = [...(pinnedOpen ? order.pinned : []), ...(tasksOpen ? order.regular : [])]
  return tasksOfNodes(visible, space, groupId => expandedGroupIds.has(groupId))
}

export function removeFromSidebarOrder(order: SidebarOrder, nodeIds: readonly string[]): SidebarOrder {
  const removed = new Set(nodeIds)
  return {
    pinned: order.pinned.filter(id => !removed.has(id)),
    regular: order.regular.filter(id => !removed.has(id)),
  }
}

/** Puts a node right before another one, or at the end of the zone when that one isn't there. */
export function placeNodeInSidebarOrder(
  order: SidebarOrder,
  nodeId: string,
  zone: SidebarZone,
  beforeNodeId?: string,
): SidebarOrder {
  const rest = removeFromSidebarOrder(order, [nodeId])
  const before = beforeNodeId === undefined ? -1 : rest[zone].indexOf(beforeNodeId)
  return { ...rest, [zone]: insertAllAt(rest[zone], [nodeId], before === -1 ? undefined : before) }
}

/** A Task that a group lists is never pinned by itself. */
export function unpinGroupedTabs(
  tabs: readonly WorkspaceTab[],
  groups: readonly TaskGroup[],
): WorkspaceTab[] {
  const grouped = new Set(groups.flatMap(group => group.tabIds))
  return tabs.map(tab => (tab.pinned && grouped.has(tab.id) ? withPinned(tab, false) : tab))
}

/** Unpinned is the absence of the flag, so that records don't differ by a `false`. */
function withPinned<Item extends { pinned?: boolean }>(item: Item, pinned: boolean): Item {
  if (Boolean(item.pinned) === pinned) return item
  if (pinned) return { ...item, pinned }
  const { pinned: _, ...rest } = item
  return rest as Item
}

export interface TaskMove {
  nodeIds: readonly string[]
  targetGroupId?: string
  /** Counted in the target after the moved nodes were taken out. Absent: the end. */
  targetIndex?: number
  targetZone: SidebarZone
}

/** Moves nodes into a zone or a group. Undefined when that can't be done; the same call serves as the test. */
export function moveTaskNodes({
  nodeIds,
  targetGroupId,
  targetIndex,
  targetZone,
  ...space
}: TaskSpace & TaskMove): TaskSpace | undefined {
  const order = resolveTaskSidebarOrder(space)
  const targetGroup = findTaskGroup(space.groups, targetGroupId)
  if (nodeIds.length === 0 || (targetGroupId !== undefined && !targetGroup)) return undefined

  const movable = nodeIds.every(nodeId => {
    const groupId = groupIdFromOrderNode(nodeId)
    if (groupId === undefined) return findTask(space.tabs, tabIdFromOrderNode(nodeId)) !== undefined
    return targetGroupId === undefined && findTaskGroup(space.groups, groupId) !== undefined
  })
  if (!movable) return undefined

  // All of them must stand together now, since their present order decides the new one.
  const containers = new Set(nodeIds.map(nodeId => containerOf(nodeId, space.groups, order)))
  const [container] = containers
  if (containers.size !== 1 || container === undefined) return undefined
  const siblings = typeof container === 'string' ? order[container] : container.tabIds.map(tabOrderNodeId)
  const given = new Set(nodeIds)
  const moved = uniqueStrings(siblings.filter(nodeId => given.has(nodeId)))
  const movedTabIds = moved.flatMap(nodeId => tabIdFromOrderNode(nodeId) ?? [])
  const isMovedTab = new Set(movedTabIds)
  const isMovedGroup = new Set(moved.map(groupIdFromOrderNode))

  const pinned = targetZone === 'pinned'
  const groups = space.groups.map(group => {
    let tabIds = uniqueStrings(group.tabIds.filter(id => !isMovedTab.has(id)))
    if (group === targetGroup) tabIds = insertAllAt(tabIds, movedTabIds, targetIndex)
    const next = tabIds.length === group.tabIds.length && group !== targetGroup ? group : { ...group, tabIds }
    return isMovedGroup.has(group.id) ? withPinned(next, pinned) : next
  })
  const tabs = unpinGroupedTabs(
    space.tabs.map(tab => (isMovedTab.has(tab.id) ? withPinned(tab, pinned && !targetGroup) : tab)),
    groups,
  )
  const rest = removeFromSidebarOrder(order, moved)
  const wanted = targetGroup
    ? rest
    : { ...rest, [targetZone]: insertAllAt(rest[targetZone], moved, targetIndex) }
  return withResolvedOrder({ groups, layout: withTaskSidebarOrder(space.layout, wanted), tabs })
}

function containerOf(
  nodeId: string,
  groups: readonly TaskGroup[],
  order: SidebarOrder,
): SidebarZone | TaskGroup {
  const tabId = tabIdFromOrderNode(nodeId)
  const group = tabId === undefined ? undefined : groupOfTask(groups, tabId)
  return group ?? (order.pinned.includes(nodeId) ? 'pinned' : 'regular')
}

/** The same Tasks and groups with the order as it shows written into the layout. */
export function withResolvedOrder(space: TaskSpace): TaskSpace {
  return { ...space, layout: withTaskSidebarOrder(space.layout, resolveTaskSidebarOrder(space)) }
}

/** Where an agent Task stands, so that restoring its archived chat can put it back. */
export function agentSessionArchivePlacement({
  tab,
  ...space
}: TaskSpace & { tab: WorkspaceTab }): ArchivedAgentTab {
  if (tab.kind !== 'agent') throw new Error('Only Agent Sessions can be archived.')
  const archived = agentTabArchiveRecord(tab)
  const group = groupOfTask(space.groups, tab.id)
  if (group) return { groupId: group.id, index: group.tabIds.indexOf(tab.id), tab: archived }
  const nodeId = tabOrderNodeId(tab.id)
  const order = resolveTaskSidebarOrder(space)
  const zone = order.pinned.includes(nodeId) ? 'pinned' : 'regular'
  return { index: Math.max(0, order[zone].indexOf(nodeId)), tab: archived, zone }
}

function agentTabArchiveRecord(tab: WorkspaceTab): ArchivedAgentTab['tab'] {
  // A chat may have lost its title, yet the archive needs one to list it by.
  const record: ArchivedAgentTab['tab'] = { id: tab.id, kind: 'agent', title: tab.title || 'New Chat' }
  if (tab.agentDriverId) record.agentDriverId = tab.agentDriverId
  if (tab.agentInitialPrompt) record.agentInitialPrompt = tab.agentInitialPrompt
  if (tab.createdAt) record.createdAt = tab.createdAt
  if (tab.pinned) record.pinned = true
  if (tab.projectId) record.projectId = tab.projectId
  return record
}

export function restoreArchivedAgentSession({
  archive,
  projectId,
  workspace,
}: {
  archive: ArchivedAgentTab
  projectId: string
  workspace: WorkspaceRecord
}): WorkspaceRecord {
  const { groupId, index, zone = 'regular' } = archive
  const { groups = [], layout, tabs = [] } = workspace
  if (findTask(tabs, archive.tab.id)) return workspace
  const restored = withPinned<WorkspaceTab>(
    { ...archive.tab, projectId },
    groupId === undefined && zone === 'pinned',
  )
  const space = { groups, layout, tabs: [...tabs, restored] }
  const group = findTaskGroup(groups, groupId)
  if (group) {
    const tabIds = insertAllAt(group.tabIds, [restored.id], index)
    const joined = groups.map(other => (other === group ? { ...group, tabIds } : other))
    return { ...workspace, ...withResolvedOrder({ ...space, groups: joined }) }
  }
  const moved = moveTaskNodes({
    ...space,
    nodeIds: [tabOrderNodeId(restored.id)],
    ...(groupId === undefined
      ? { targetIndex: index, targetZone: zone }
      : { targetIndex: 0, targetZone: 'regular' }),
  })
  return { ...workspace, ...(moved ?? { tabs: space.tabs }) }
}
