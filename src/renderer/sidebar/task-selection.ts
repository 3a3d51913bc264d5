import {
  groupIdFromOrderNode,
  groupOrderNodeId,
  type SidebarZone,
  tabIdFromOrderNode,
  tabOrderNodeId,
} from '../../shared/tasks/sidebar-order.ts'
import { findTaskGroup, groupOfTask } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import { getWorkspace, type OpenWorkspace, updateWorkspace } from '../shell/workspace-store.ts'
import { taskSidebarOrder } from './task-drag.ts'
import type { SelectionChange } from './tree/tree-selection.ts'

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
  const nodeIds =
    selection.besideTabId === activeTabId ? selection.nodeIds.filter(id => exists(workspace, id)) : []
  if (nodeIds.length > 0 || activeTabId === null) return nodeIds
  return [tabOrderNodeId(activeTabId)]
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
