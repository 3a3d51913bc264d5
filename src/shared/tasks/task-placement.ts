import type { TaskGroup, WorkspaceTab } from '../workspace-record.ts'
import {
  groupOrderNodeId,
  hasTaskSidebarOrder,
  insertAllAt,
  LOOSE_TAB_ORDER_KEY,
  orderedLooseTasks,
  placeNodeInSidebarOrder,
  readLooseTabOrder,
  removeFromSidebarOrder,
  resolveTaskSidebarOrder,
  type SIDEBAR_ZONES,
  type SidebarOrder,
  type TaskSpace,
  tabOrderNodeId,
  type WorkspaceLayout,
  withTaskSidebarOrder,
  zoneOf,
} from './sidebar-order.ts'
import { findTaskGroup, groupOfTask, moveTaskToGroup } from './task-groups.ts'
import { findTask } from './task-model.ts'

/**
 * Where new Tasks and groups appear in the sidebar. The Tasks given to these rules hold the new one already, and
 * the groups list it if it joined one. Each answers the new layout.
 */

/** Writes the place into the stored order, if there is one. */
export function placeTaskInSidebarOrder({
  afterTabId,
  prepend = false,
  tabId,
  ...space
}: TaskSpace & { afterTabId?: string; prepend?: boolean; tabId: string }): WorkspaceLayout {
  const tab = findTask(space.tabs, tabId)
  if (!tab) return space.layout
  const after = afterTabId === undefined ? undefined : findTask(space.tabs, afterTabId)
  const belowPinned = Boolean(after?.pinned) && !tab.pinned
  // Without a stored order the default one already follows the order of loose Tasks.
  if (!hasTaskSidebarOrder(space.layout) && !belowPinned) return space.layout

  const zone = zoneOf(tab)
  const nodeId = tabOrderNodeId(tabId)
  const order = resolveTaskSidebarOrder(space)
  let anchor = prepend ? order[zone][0] : undefined
  if (after) {
    const index = order[zone].indexOf(tabOrderNodeId(after.id))
    if (index !== -1) anchor = order[zone][index + 1]
    else if (belowPinned) anchor = order.regular.find(id => id !== nodeId)
  }
  // The Task may stand right there already.
  if (anchor === nodeId) anchor = order[zone][order[zone].indexOf(nodeId) + 1]
  return withTaskSidebarOrder(space.layout, placeNodeInSidebarOrder(order, nodeId, zone, anchor))
}

function looseIdsWithout(space: TaskSpace, tabId: string): string[] {
  return orderedLooseTasks(space).flatMap(tab => (tab.id === tabId ? [] : tab.id))
}

/** First among the loose Tasks. */
export function prependLooseTask({ tabId, ...space }: TaskSpace & { tabId: string }): WorkspaceLayout {
  const layout = { ...space.layout, [LOOSE_TAB_ORDER_KEY]: [tabId, ...looseIdsWithout(space, tabId)] }
  return placeTaskInSidebarOrder({ ...space, layout, prepend: true, tabId })
}

/** Right after the loose Task that it came from. */
export function insertLooseTaskAfter({
  sourceTabId,
  tabId,
  ...space
}: TaskSpace & { sourceTabId: string; tabId: string }): WorkspaceLayout {
  const ids = looseIdsWithout(space, tabId)
  const source = ids.indexOf(sourceTabId)
  if (source === -1) return space.layout
  const layout = { ...space.layout, [LOOSE_TAB_ORDER_KEY]: insertAllAt(ids, [tabId], source + 1) }
  return placeTaskInSidebarOrder({ ...space, afterTabId: sourceTabId, layout, tabId })
}

export function placeLooseTask({
  isLooseTab,
  sourceTabId,
  ...placement
}: TaskSpace & { isLooseTab: boolean; sourceTabId?: string; tabId: string }): WorkspaceLayout {
  if (!isLooseTab) return placement.layout
  return sourceTabId === undefined
    ? prependLooseTask(placement)
    : insertLooseTaskAfter({ ...placement, sourceTabId })
}

/** A group that formed around a Task takes that Task's place. */
export function placeGroupAtSourceTask({
  group,
  sourceTabId,
  ...space
}: TaskSpace & { group: TaskGroup; sourceTabId: string }): WorkspaceLayout {
  // Its members still count as loose, so that the place of the source can be found.
  const order = resolveTaskSidebarOrder({
    ...space,
    groups: space.groups.filter(other => other.id !== group.id),
  })
  const groupNode = groupOrderNodeId(group.id)
  const sourceNode = tabOrderNodeId(sourceTabId)
  const members = new Set(group.tabIds.map(tabOrderNodeId))
  const place = (zone: (typeof SIDEBAR_ZONES)[number]) => {
    const placed = order[zone].flatMap(id => {
      if (id === sourceNode) return groupNode
      return id === groupNode || members.has(id) ? [] : id
    })
    return placed.includes(groupNode) || zoneOf(group) !== zone ? placed : [groupNode, ...placed]
  }
  const loose = readLooseTabOrder(space.layout).filter(id => !group.tabIds.includes(id))
  const placed: SidebarOrder = { pinned: place('pinned'), regular: place('regular') }
  return withTaskSidebarOrder({ ...space.layout, [LOOSE_TAB_ORDER_KEY]: loose }, placed)
}

/** A new group for what an agent creates stands right above its chat. */
export function placeGroupBeforeAgentTask({
  groupId,
  sourceAgentTabId,
  ...space
}: TaskSpace & { groupId: string; sourceAgentTabId: string }): WorkspaceLayout {
  const groupNode = groupOrderNodeId(groupId)
  const agentNode = tabOrderNodeId(sourceAgentTabId)
  const resolved = resolveTaskSidebarOrder({
    ...space,
    groups: space.groups.filter(group => group.id !== groupId),
  })
  const order = removeFromSidebarOrder(resolved, [groupNode])
  const zone = zoneOf(findTask(space.tabs, sourceAgentTabId) ?? {})
  const index = order[zone].indexOf(agentNode)
  const nodes = index === -1 ? [groupNode, agentNode] : [groupNode]
  return withTaskSidebarOrder(space.layout, {
    ...order,
    [zone]: insertAllAt(order[zone], nodes, Math.max(index, 0)),
  })
}

/** Places the Task of a file that was opened: in a group, in a new group with its source, or loose. */
export function applyTaskPlacement({
  fileLinkGroup,
  insertBeforeTabId,
  layout,
  looseSourceTabId,
  snapshotGroups,
  tabId,
  tabs,
  targetGroupId,
}: {
  fileLinkGroup?: TaskGroup
  insertBeforeTabId?: string
  layout: WorkspaceLayout
  looseSourceTabId?: string
  snapshotGroups: readonly TaskGroup[]
  tabId: string
  tabs: WorkspaceTab[]
  targetGroupId?: string
}): { groups: TaskGroup[]; layout: WorkspaceLayout } {
  const groups = moveTaskToGroup(
    fileLinkGroup ? [fileLinkGroup, ...snapshotGroups] : [...snapshotGroups],
    tabId,
    targetGroupId,
    insertBeforeTabId,
  )
  const joined = fileLinkGroup && findTaskGroup(groups, fileLinkGroup.id)
  if (joined && looseSourceTabId !== undefined) {
    const placement = { group: joined, groups, layout, sourceTabId: looseSourceTabId, tabs }
    return { groups, layout: placeGroupAtSourceTask(placement) }
  }
  const isLooseTab = groupOfTask(groups, tabId) === undefined
  return {
    groups,
    layout: placeLooseTask({ groups, isLooseTab, layout, sourceTabId: looseSourceTabId, tabId, tabs }),
  }
}

/** The id is unique within a project: the time, and how many groups there are. */
export function newTaskGroup(
  groups: readonly TaskGroup[],
  fields: Pick<TaskGroup, 'tabIds' | 'title'> & Partial<TaskGroup>,
): TaskGroup {
  const now = Date.now()
  return {
    createdAt: new Date(now).toISOString(),
    id: `group-${now}-${groups.length + 1}`,
    labelState: 'pending',
    ...fields,
  }
}

/** A file opened from a loose chat forms a group with it. */
export function groupForInheritedAgentTask({
  groups,
  inheritedSourceTabId,
  projectId,
  tabs,
  targetGroupId,
}: {
  groups: readonly TaskGroup[]
  inheritedSourceTabId?: string
  projectId: string
  tabs: readonly WorkspaceTab[]
  targetGroupId?: string
}): TaskGroup | undefined {
  const source = inheritedSourceTabId === undefined ? undefined : findTask(tabs, inheritedSourceTabId)
  if (targetGroupId !== undefined || source?.kind !== 'agent') return undefined
  const { id, pinned = false, title } = source
  return newTaskGroup(groups, { pinned, projectId, tabIds: [id], title })
}

/** What is created while a group (and no Task) is active joins that group. */
export function inheritedGroupId(
  activeTabId: string | null | undefined,
  activeGroupId: string | null | undefined,
  groups: readonly TaskGroup[],
): string | undefined {
  return activeTabId ? undefined : findTaskGroup(groups, activeGroupId)?.id
}
