import {
  groupIdFromOrderNode,
  groupOrderNodeId,
  type SidebarZone,
  type TaskMove,
  tabIdFromOrderNode,
  tabOrderNodeId,
} from '../../shared/tasks/sidebar-order.ts'
import { groupOfTask } from '../../shared/tasks/task-groups.ts'
import type { TaskGroup } from '../../shared/workspace-record.ts'

/** Where dragged Tasks and groups land, told from the row under the pointer. */

export interface TaskTreeDrag {
  nodeIds: readonly string[]
  sourceZone: SidebarZone
}

/** What the pointer is over: a row, or the space around the rows of a zone. */
export type HoveredTaskNode =
  | { kind: 'root' }
  | {
      kind: 'group' | 'tab'
      targetNodeId: string
      /** The group that the hovered Task stands in. */
      groupId?: string
      /** The hovered node among its neighbours: the Tasks of its group, or the zone's top level. */
      siblingIndex: number
      siblingNodeIds: readonly string[]
      /** The pointer's height inside the row: 0 at its top edge, 1 at its bottom edge. */
      relativeY: number
    }

export type TaskTreeDropResolution =
  | { indicator: 'reject' }
  | { indicator: 'root'; targetZone: SidebarZone }
  | { indicator: 'group'; targetGroupId: string; targetNodeId: string; targetZone: SidebarZone }
  | {
      indicator: 'ordered'
      placement: 'after' | 'before'
      targetGroupId?: string
      targetIndex: number
      targetNodeId: string
      targetZone: SidebarZone
    }

/** Stands for files from outside: they land where a Task would. */
export const EXTERNAL_FILE_NODE_ID = 'tab:external-file'

/** The middle of a group's row means into the group; above and below it stand its neighbours. */
const GROUP_DROP_ZONE_START = 0.3
const GROUP_DROP_ZONE_END = 0.7

/**
 * The nodes that move together. A drag never mixes what stands in different places, and never a group with its own
 * Tasks: their order afterwards would be anyone's guess.
 */
export function draggedNodeIds({
  activeNodeId,
  groups,
  selectedNodeIds,
  topLevelIds,
}: {
  activeNodeId: string
  groups: readonly TaskGroup[]
  selectedNodeIds: readonly string[]
  topLevelIds: readonly string[]
}): string[] {
  const containerOf = (nodeId: string) => {
    const tabId = tabIdFromOrderNode(nodeId)
    const group = tabId === undefined ? undefined : groupOfTask(groups, tabId)
    if (group) return groupOrderNodeId(group.id)
    return topLevelIds.includes(nodeId) ? 'top-level' : undefined
  }
  const container = containerOf(activeNodeId)
  const candidates = selectedNodeIds.includes(activeNodeId) ? selectedNodeIds : [activeNodeId]
  return candidates.filter(nodeId => containerOf(nodeId) === container)
}

/** Undefined when the row no longer is where the lists have it. */
export function hoveredTaskNode({
  groups,
  nodeId,
  relativeY,
  topLevelIds,
}: {
  groups: readonly TaskGroup[]
  nodeId: string
  relativeY: number
  topLevelIds: readonly string[]
}): HoveredTaskNode | undefined {
  const tabId = tabIdFromOrderNode(nodeId)
  const group = tabId === undefined ? undefined : groupOfTask(groups, tabId)
  const siblingNodeIds = group ? group.tabIds.map(tabOrderNodeId) : topLevelIds
  const siblingIndex = siblingNodeIds.indexOf(nodeId)
  if (siblingIndex === -1) return undefined
  return {
    kind: tabId === undefined ? 'group' : 'tab',
    targetNodeId: nodeId,
    groupId: group?.id,
    siblingIndex,
    siblingNodeIds,
    relativeY,
  }
}

/** The place in the list once the moved nodes were taken out of it. */
export function taskDropIndex({
  before,
  nodeIds,
  siblingIndex,
  siblingNodeIds,
}: {
  before: boolean
  nodeIds: readonly string[]
  siblingIndex: number
  siblingNodeIds: readonly string[]
}): number {
  const slot = siblingIndex + (before ? 0 : 1)
  return slot - siblingNodeIds.slice(0, slot).filter(nodeId => nodeIds.includes(nodeId)).length
}

export function resolveTaskTreeDrop({
  hovered,
  nodeIds,
  targetZone,
}: {
  hovered: HoveredTaskNode
  nodeIds: readonly string[]
  targetZone: SidebarZone
}): TaskTreeDropResolution {
  if (nodeIds.length === 0) return { indicator: 'reject' }
  if (hovered.kind === 'root') return { indicator: 'root', targetZone }
  const { groupId, kind, relativeY, targetNodeId } = hovered
  if (kind === 'group' && relativeY >= GROUP_DROP_ZONE_START && relativeY <= GROUP_DROP_ZONE_END) {
    const targetGroupId = groupIdFromOrderNode(targetNodeId)!
    const isTasksOnly = nodeIds.every(nodeId => tabIdFromOrderNode(nodeId) !== undefined)
    return isTasksOnly
      ? { indicator: 'group', targetGroupId, targetNodeId, targetZone }
      : { indicator: 'reject' }
  }
  const before = relativeY < 0.5
  return {
    indicator: 'ordered',
    placement: before ? 'before' : 'after',
    ...(groupId !== undefined && { targetGroupId: groupId }),
    targetIndex: taskDropIndex({ ...hovered, before, nodeIds }),
    targetNodeId,
    targetZone,
  }
}

/** What `moveTaskNodes` has to be told beside the nodes. */
export function moveTargetOfResolution(
  resolution: TaskTreeDropResolution,
): Omit<TaskMove, 'nodeIds'> | undefined {
  switch (resolution.indicator) {
    case 'reject':
      return undefined
    case 'root':
      return { targetZone: resolution.targetZone }
    case 'group':
      return { targetGroupId: resolution.targetGroupId, targetZone: resolution.targetZone }
    case 'ordered': {
      const { targetGroupId, targetIndex, targetZone } = resolution
      return { targetGroupId, targetIndex, targetZone }
    }
  }
}

/** Dropped on the Pinned header, Tasks and groups become the first pinned ones. */
export function resolvePinnedHeaderDrop(
  nodeIds: readonly string[],
  canMove: (move: TaskMove) => boolean,
): TaskMove | undefined {
  if (nodeIds.length === 0 || !canMove({ nodeIds, targetZone: 'pinned' })) return undefined
  return { nodeIds, targetIndex: 0, targetZone: 'pinned' }
}
