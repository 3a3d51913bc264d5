/*
 * Changes how Tasks are grouped, pinned and ordered in the sidebar. Groups, layout and the pins of
 * tabs depend on each other, so the functions work out a new order from the resolved one and write
 * the parts that change in one updateWorkspace call. What the user does applies to the workspace
 * that is shown; what a chat asks for names its project, which may be another. Expanding, name
 * fields and animations follow once the group is in the store, and the asynchronous functions
 * answer after workspaceSaved.
 */
import {
  groupOrderNodeId,
  insertAllAt,
  moveTaskNodes,
  resolveTaskSidebarOrder,
  type SidebarZone,
  type TaskMove,
  tabOrderNodeId,
  unpinGroupedTabs,
  withTaskSidebarOrder,
  zoneOf,
} from '../../shared/tasks/sidebar-order.ts'
import {
  findTaskGroup,
  groupOfTask,
  moveTaskToGroup,
  removeTaskGroup,
} from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import { newTaskGroup, placeGroupBeforeAgentTask } from '../../shared/tasks/task-placement.ts'
import type { TaskGroup } from '../../shared/workspace-record.ts'
import { trackContentCreated, trackTaskGroupCreated, trackTaskMetadataEdit } from '../base/analytics.ts'
import { NEW_TASK_GROUP_TITLE } from '../icons/task-kinds.ts'
import { workspaceSaved } from '../workspace/workspace-saving.ts'
import {
  getWorkspace,
  getWorkspaceOf,
  setGroupExpanded,
  updateWorkspace,
} from '../workspace/workspace-store.ts'
import { startHeaderReveal, startLinkGroupReveal } from './group-reveal.ts'

/** Moves Tasks and groups in the sidebar. False, with nothing changed, when that can't be done. */
export function moveTasks(move: TaskMove): boolean {
  const workspace = getWorkspace()
  const moved = workspace && moveTaskNodes({ ...workspace, ...move })
  if (!moved) return false
  const { groups, layout, tabs } = moved
  // Nothing is awaited since the workspace was read, so the result still fits and the current
  // state needn't be looked at again.
  updateWorkspace(workspace.projectId, () => ({ groups, layout, tabs }))
  return true
}

function setPinned(nodeId: string, pinned: boolean): boolean {
  return moveTasks({ nodeIds: [nodeId], targetZone: pinned ? 'pinned' : 'regular' })
}

export function setTaskPinned(tabId: string, pinned: boolean): void {
  const moved = setPinned(tabOrderNodeId(tabId), pinned)
  // Read again after the move, so that the tab is tracked with its new state. A refused move isn't
  // tracked.
  const tab = findTask(getWorkspace()?.tabs ?? [], tabId)
  if (moved && tab) trackTaskMetadataEdit(tab)
}

export function setGroupPinned(groupId: string, pinned: boolean): void {
  setPinned(groupOrderNodeId(groupId), pinned)
}

/** A new, empty group on top of the regular zone. */
export async function createTaskGroup({
  background = false,
  reservedForAgentTabId,
  title,
}: {
  /** Leaves what is shown and selected as it is. */
  background?: boolean
  /**
   * The chat that the group is kept for: reserveTaskGroupForAgent takes this group instead of
   * making one.
   */
  reservedForAgentTabId?: string
  title?: string
} = {}): Promise<TaskGroup | undefined> {
  const workspace = getWorkspace()
  if (!workspace) return undefined
  const { projectId } = workspace
  const given = title?.trim()
  // A title of blanks counts as none: the group is then 'pending' and numbered by the count of
  // groups, so the third is 'New Group 3'.
  const group = newTaskGroup(workspace.groups, {
    labelState: given ? 'manual' : 'pending',
    projectId,
    tabIds: [],
    title: given || `New Group ${workspace.groups.length + 1}`,
    ...(reservedForAgentTabId && { reservedForAgentTabId }),
  })
  updateWorkspace(projectId, space => {
    const order = resolveTaskSidebarOrder(space)
    // The node goes into the order in the same update that adds the group, so the sidebar never
    // has one without the other.
    const regular = [groupOrderNodeId(group.id), ...order.regular]
    const layout = withTaskSidebarOrder(space.layout, { ...order, regular })
    return { groups: [group, ...space.groups], layout }
  })
  if (!background) {
    setGroupExpanded(projectId, group.id, true)
    if (!given) nameGroup(projectId, group.id)
  }
  trackTaskGroupCreated()
  await workspaceSaved()
  return group
}

/** It is chosen, and its name typed at once. */
function nameGroup(projectId: string, id: string): void {
  updateWorkspace(projectId, ({ activeTabId }) => ({
    renameRequest: { kind: 'group', id },
    selection: { besideTabId: activeTabId, nodeIds: [groupOrderNodeId(id)] },
  }))
}

/** Makes a group of several Tasks, in the place of the first. They all have to stand in one zone. */
export function groupSelectedTasks(tabIds: readonly string[]): TaskGroup | undefined {
  const workspace = getWorkspace()
  if (!workspace || tabIds.length < 2 || !tabIds.every(id => findTask(workspace.tabs, id))) return undefined
  const { groups, projectId } = workspace
  const order = resolveTaskSidebarOrder(workspace)
  // Each Task stands for the node that the sidebar shows for it: its own when loose, otherwise
  // that of its group.
  const nodes = tabIds.map(id => {
    const group = groupOfTask(groups, id)
    return group ? groupOrderNodeId(group.id) : tabOrderNodeId(id)
  })
  // One pinned node is enough to choose the pinned zone; the next line then refuses the request if
  // another node lies outside it.
  const zone: SidebarZone = nodes.some(node => order.pinned.includes(node)) ? 'pinned' : 'regular'
  if (!nodes.every(node => order[zone].includes(node))) return undefined

  const looseNodes = new Set(tabIds.map(tabOrderNodeId))
  const first = order[zone].findIndex(node => nodes.includes(node))
  // The place is counted without the loose Tasks that are taken out. With chat, a, b, c and the
  // choice c, a, the first chosen node is at 1 and the index is 1; chat, b becomes chat, group, b.
  const index = order[zone].slice(0, first).filter(node => !looseNodes.has(node)).length
  const group = newTaskGroup(groups, {
    projectId,
    tabIds: [...tabIds],
    title: `New Group ${groups.length + 1}`,
    ...(zone === 'pinned' && { pinned: true }),
  })
  // Only the nodes of the chosen Tasks go. A group that one of them comes from keeps its place.
  const nodeIds = order[zone].filter(node => !looseNodes.has(node))
  const layout = withTaskSidebarOrder(workspace.layout, {
    ...order,
    [zone]: insertAllAt(nodeIds, [groupOrderNodeId(group.id)], index),
  })
  // Without a target, moveTaskToGroup only takes the Task out of its group. Otherwise it would be
  // a member of two.
  const left = tabIds.reduce((rest, id) => moveTaskToGroup(rest, id), groups)
  updateWorkspace(projectId, ({ tabs }) => {
    const joined = [group, ...left]
    return { groups: joined, layout, tabs: unpinGroupedTabs(tabs, joined) }
  })
  setGroupExpanded(projectId, group.id, true)
  nameGroup(projectId, group.id)
  trackContentCreated('group', { attribution: { origin: 'user' } })
  return group
}

/** Dissolves a group: its Tasks take its place. */
export function ungroupTaskGroup(groupId: string): void {
  const workspace = getWorkspace()
  const group = workspace && findTaskGroup(workspace.groups, groupId)
  if (!group) return
  // Ids whose Task is gone are dropped, or they would become nodes with nothing behind them.
  const members = group.tabIds.filter(id => findTask(workspace.tabs, id))
  const zone = zoneOf(group)
  const order = resolveTaskSidebarOrder(workspace)
  // The members are spread out where the group stood: chat, group[c,a], b becomes chat, c, a, b.
  const nodeIds = order[zone].flatMap(node =>
    node === groupOrderNodeId(groupId) ? members.map(tabOrderNodeId) : node,
  )
  // Members carry no pin of their own while grouped. They take over that of the group, so that
  // they stay in the zone their nodes are written to.
  updateWorkspace(workspace.projectId, ({ groups, layout, tabs }) => ({
    groups: removeTaskGroup(groups, groupId),
    layout: withTaskSidebarOrder(layout, { ...order, [zone]: nodeIds }),
    tabs: tabs.map(tab => (members.includes(tab.id) && group.pinned ? { ...tab, pinned: true } : tab)),
  }))
  setGroupExpanded(workspace.projectId, groupId, false)
}

/** The group for what a chat is about to create: its own, the one kept for it, or a new one right above it. */
export async function reserveTaskGroupForAgent({
  projectId,
  sourceAgentTabId,
}: {
  projectId: string
  sourceAgentTabId: string
}): Promise<string | undefined> {
  const workspace = getWorkspaceOf(projectId)
  const agent = findTask(workspace?.tabs ?? [], sourceAgentTabId)
  // Only a chat can have a group reserved; for other Tasks, or an unknown project, the answer is
  // undefined.
  if (!workspace || agent?.kind !== 'agent') return undefined
  const own = groupOfTask(workspace.groups, agent.id)
  // Returned before anything is changed or animated, so asking repeatedly gives the same group.
  if (own) return own.id
  const reserved = workspace.groups.find(group => group.reservedForAgentTabId === agent.id)
  const { pinned = false, title } = agent
  const fields = { pinned, projectId, reservedForAgentTabId: agent.id, tabIds: [], title }
  // A new group takes title and pin from the chat. It starts empty, as the chat is moved into it
  // below.
  const group = reserved ?? newTaskGroup(workspace.groups, fields)
  updateWorkspace(projectId, space => {
    const known = reserved ? space.groups : [group, ...space.groups]
    // A reserved group has its place already and keeps it; only a new one is put before the chat.
    const layout = reserved
      ? space.layout
      : placeGroupBeforeAgentTask({ ...space, groupId: group.id, groups: known, sourceAgentTabId: agent.id })
    const groups = moveTaskToGroup(known, agent.id, group.id)
    return { groups, layout, tabs: unpinGroupedTabs(space.tabs, groups) }
  })
  // Started after the update, as the reveal folds and opens a group that has to be in the store.
  startLinkGroupReveal({ groupId: group.id, projectId, sourceTabId: agent.id })
  startHeaderReveal(group.id)
  await workspaceSaved()
  return group.id
}

/** Gathers what a chat created in one group with it. False, with nothing changed, when they belong elsewhere. */
export async function groupCreatedTasks({
  createdTabIds,
  projectId,
  sourceAgentTabId,
}: {
  createdTabIds: readonly string[]
  projectId: string
  sourceAgentTabId: string
}): Promise<boolean> {
  const workspace = getWorkspaceOf(projectId)
  const agent = workspace && findTask(workspace.tabs, sourceAgentTabId)
  // Repeated ids count once, in the order of their first mention: b, c, b becomes b, c.
  const created = [...new Set(createdTabIds)]
  if (!agent || !created.every(id => id !== agent.id && findTask(workspace.tabs, id))) return false
  const { groups } = workspace
  const agentGroup = groupOfTask(groups, agent.id)
  // A group counts only if it holds all of the created Tasks. The length is checked because every
  // is true for an empty list and would pick the first group.
  const holding = groups.find(group => created.length > 0 && created.every(id => group.tabIds.includes(id)))
  // The chat is in one group and everything it created in another: neither is torn apart.
  if (agentGroup && holding && agentGroup !== holding) return false
  const { pinned = false, title } = agent
  // The chat's own group comes first, then the one that holds the created Tasks, and only then a
  // new one.
  const present = agentGroup ?? holding
  const target = present ?? newTaskGroup(groups, { pinned, projectId, tabIds: [], title })

  updateWorkspace(projectId, space => {
    const known = present ? space.groups : [target, ...space.groups]
    // If the chat is grouped already, its group stays put. Otherwise the target moves to the
    // chat's place, even if it existed before.
    const layout = agentGroup
      ? space.layout
      : placeGroupBeforeAgentTask({ ...space, groupId: target.id, groups: known, sourceAgentTabId: agent.id })
    let joined = created.reduce((rest, id) => moveTaskToGroup(rest, id, target.id), known)
    // The chat goes in last, but before the first created Task: b, c becomes chat, b, c.
    if (!agentGroup) joined = moveTaskToGroup(joined, agent.id, target.id, created[0])
    // Only the default title gives way to the chat's; a group with any other title keeps it.
    joined = joined.map(group =>
      group.id === target.id && group.title === NEW_TASK_GROUP_TITLE ? { ...group, title } : group,
    )
    return { groups: joined, layout, tabs: unpinGroupedTabs(space.tabs, joined) }
  })
  // The slide shows the chat moving into the group, so a chat that was in it before gets the group
  // opened without it.
  if (agentGroup) setGroupExpanded(projectId, target.id, true)
  else startLinkGroupReveal({ groupId: target.id, projectId, sourceTabId: agent.id })
  startHeaderReveal(target.id)
  await workspaceSaved()
  return true
}
