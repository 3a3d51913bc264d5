import {
  groupIdFromOrderNode,
  groupOrderNodeId,
  type SidebarZone,
  tabIdFromOrderNode,
  tabOrderNodeId,
} from '../../shared/tasks/sidebar-order.ts'
import { findTaskGroup, groupOfTask } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import type { SelectionChange } from '../controls/tree/tree-selection.ts'
import { getWorkspace, type OpenWorkspace, updateWorkspace } from '../workspace/workspace-store.ts'
import { taskSidebarOrder } from './task-drag.ts'

/** The Tasks and groups that a menu, a key or a drag is about. All of them stand in one zone. */

function exists(workspace: OpenWorkspace, nodeId: string): boolean {
  return (
    findTask(workspace.tabs, tabIdFromOrderNode(nodeId)) !== undefined ||
    findTaskGroup(workspace.groups, groupIdFromOrderNode(nodeId)) !== undefined
  )
}

/** With nothing chosen it is the shown Task, which looks chosen too. */
export function selectedTaskNodes(workspace: OpenWorkspace): readonly string[] {
  const { activeTabId, selection } = workspace
  const [first, ...others] =
    selection.besideTabId === activeTabId ? selection.nodeIds.filter(id => exists(workspace, id)) : []
  if (first === undefined) return activeTabId === null ? [] : [tabOrderNodeId(activeTabId)]
  // Some of them may have been moved to the other zone since.
  const zone = zoneOfNode(workspace, first)
  return [first, ...others.filter(id => zoneOfNode(workspace, id) === zone)]
}

export function zoneOfNode(workspace: OpenWorkspace, nodeId: string): SidebarZone {
  const group = groupOfTask(workspace.groups, tabIdFromOrderNode(nodeId) ?? '')
  const topLevelId = group ? groupOrderNodeId(group.id) : nodeId
  return taskSidebarOrder(workspace).pinned.includes(topLevelId) ? 'pinned' : 'regular'
}

/** Replaces the selection. A range or a single row more never mixes the two zones. */
export function selectTaskNodes(nodeIds: readonly string[], change: SelectionChange): void {
  const workspace = getWorkspace()
  if (!workspace) return
  // Groups are only chosen one by one: a range over them means the Tasks.
  const chosen = nodeIds.filter(id => change === 'toggle' || tabIdFromOrderNode(id) !== undefined)
  const [first] = chosen
  if (change !== 'primary' && first !== undefined) {
    const zone = zoneOfNode(workspace, first)
    if (chosen.some(id => zoneOfNode(workspace, id) !== zone)) return
  }
  const visited = change === 'primary' && chosen.length === 1 ? tabIdFromOrderNode(chosen[0]!) : undefined
  const besideTabId = visited ?? workspace.activeTabId
  updateWorkspace(workspace.projectId, () => ({ selection: { besideTabId, nodeIds: chosen } }))
}

export function clearTaskSelection(): void {
  selectTaskNodes([], 'primary')
}

/** Marks rows while something is about them. Answers the function that brings the former choice back. */
export function selectForNow(nodeIds: readonly string[]): () => void {
  const workspace = getWorkspace()
  if (!workspace) return () => {}
  const { activeTabId, projectId, selection } = workspace
  updateWorkspace(projectId, () => ({ selection: { besideTabId: activeTabId, nodeIds } }))
  return () => void updateWorkspace(projectId, () => ({ selection }))
}
