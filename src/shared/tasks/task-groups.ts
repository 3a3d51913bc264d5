import type { TaskGroup, WorkspaceTab } from '../workspace-record.ts'

/** Rules over the Task groups of a project. Each answers new values. */

export function findTaskGroup(
  groups: readonly TaskGroup[] | undefined,
  id: string | null | undefined,
): TaskGroup | undefined {
  return id ? groups?.find(group => group.id === id) : undefined
}

/** The group that lists a Task. */
export function groupOfTask(groups: readonly TaskGroup[], tabId: string): TaskGroup | undefined {
  return groups.find(group => group.tabIds.includes(tabId))
}

export function findGroupForAgentTask(
  groups: readonly TaskGroup[],
  agentTabId: string,
  groupId: string | undefined,
): TaskGroup | undefined {
  return groups.find(group => group.reservedForAgentTabId === agentTabId) ?? findTaskGroup(groups, groupId)
}

/** The one project of a group's members; none when they belong to several. */
export function groupProjectId(group: TaskGroup, tabs: readonly WorkspaceTab[]): string | undefined {
  const members = new Set(group.tabIds)
  const projects = new Set(tabs.flatMap(tab => (members.has(tab.id) && tab.projectId ? [tab.projectId] : [])))
  if (projects.size > 1) return undefined
  return [...projects][0] ?? group.projectId
}

/** Every member exists and stands in one group only: the first that lists it. */
export function normalizeTaskGroups(
  tabs: readonly WorkspaceTab[],
  groups: readonly TaskGroup[] | undefined,
): TaskGroup[] {
  const free = new Set(tabs.map(tab => tab.id))
  return (groups ?? []).map(group => {
    const kept = { ...group, tabIds: group.tabIds.filter(id => free.delete(id)) }
    return { ...kept, projectId: groupProjectId(kept, tabs) }
  })
}

/** Moves a Task out of its group and, when one is named, into another, before a member or at its end. */
export function moveTaskToGroup(
  groups: TaskGroup[],
  tabId: string,
  targetGroupId?: string,
  beforeTabId?: string,
): TaskGroup[] {
  if (beforeTabId === tabId) return groups
  return groups.map(group => {
    const isTarget = group.id === targetGroupId
    const isReserved = group.reservedForAgentTabId === tabId
    if (!isTarget && !isReserved && !group.tabIds.includes(tabId)) return group
    const tabIds = group.tabIds.filter(id => id !== tabId)
    if (isTarget) {
      const before = beforeTabId === undefined ? -1 : tabIds.indexOf(beforeTabId)
      tabIds.splice(before === -1 ? tabIds.length : before, 0, tabId)
    }
    const { reservedForAgentTabId, ...rest } = group
    return isReserved ? { ...rest, tabIds } : { ...group, tabIds }
  })
}

export function removeTaskGroup(groups: readonly TaskGroup[], id: string): TaskGroup[] {
  return groups.filter(group => group.id !== id)
}

/** A title that the user gave also ends automatic naming. */
export function setGroupTitle(
  groups: readonly TaskGroup[],
  id: string,
  title: string,
  manual = true,
): TaskGroup[] {
  return groups.map(group => {
    if (group.id !== id) return group
    return manual ? { ...group, title, labelState: 'manual' } : { ...group, title }
  })
}
