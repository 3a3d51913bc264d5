import {
  moveTaskNodes,
  resolveTaskSidebarOrder,
  type SidebarOrder,
  type SidebarZone,
  type TaskMove,
} from '../../shared/tasks/sidebar-order.ts'
import { findTaskGroup } from '../../shared/tasks/task-groups.ts'
import { ValueStore } from '../base/value-store.ts'
import type { DragPoint } from '../controls/tree/track-drag.ts'
import { getWorkspace, type OpenWorkspace } from '../workspace/workspace-store.ts'
import {
  EXTERNAL_FILE_NODE_ID,
  hoveredTaskNode,
  moveTargetOfResolution,
  resolvePinnedHeaderDrop,
  resolveTaskTreeDrop,
  type TaskTreeDrag,
  type TaskTreeDropResolution,
} from './task-drop.ts'

/** The drag of Tasks, or of files from outside, that is under way in the sidebar, and where it would land. */

export type TaskDropHover =
  | { kind: 'pinned-header'; resolution: TaskTreeDropResolution; move: TaskMove }
  | {
      kind: 'tree'
      zone: SidebarZone
      resolution: TaskTreeDropResolution
      move: TaskMove
      /** Shows the place between two rows. */
      line?: DropLine
    }

/** Measured inside the zone's tree, so that it scrolls along. */
export interface DropLine {
  left: number
  top: number
  width: number
}

interface TaskDragState {
  /** Absent while files are dragged in from outside. */
  drag?: TaskTreeDrag & { pressedAt: { clientX: number; clientY: number }; sourceElement: HTMLElement }
  hover?: TaskDropHover
}

export const taskDrag = new ValueStore<TaskDragState>({})

export const TASK_NODE_ATTRIBUTE = 'data-task-node-id'

let resolvedOrder: { order: SidebarOrder; space: OpenWorkspace } | undefined

/** The order as it shows. Many ask for it between two changes of the project. */
export function taskSidebarOrder(space: OpenWorkspace): SidebarOrder {
  const { groups, layout, tabs } = resolvedOrder?.space ?? {}
  if (!resolvedOrder || groups !== space.groups || layout !== space.layout || tabs !== space.tabs) {
    resolvedOrder = { order: resolveTaskSidebarOrder(space), space }
  }
  return resolvedOrder.order
}

const canMove = (workspace: OpenWorkspace) => (move: TaskMove) =>
  moveTaskNodes({ ...workspace, ...move }) !== undefined

/** Where the drag would land from here. Undefined where it can't. */
function hoverAt({ clientY, target }: DragPoint, nodeIds: readonly string[]): TaskDropHover | undefined {
  const workspace = getWorkspace()
  if (!workspace || !target) return undefined
  const isFiles = nodeIds[0] === EXTERNAL_FILE_NODE_ID
  const isAllowed = isFiles ? () => true : canMove(workspace)

  if (target.closest('[data-task-pinned-header]')) {
    const resolution = { indicator: 'root', targetZone: 'pinned' } as const
    // Files become the last pinned Tasks, Tasks the first.
    const move = isFiles
      ? ({ nodeIds, targetZone: 'pinned' } as const)
      : resolvePinnedHeaderDrop(nodeIds, isAllowed)
    return move && { kind: 'pinned-header', move, resolution }
  }

  const tree = target.closest<HTMLElement>('[data-task-zone]')
  if (!tree) return undefined
  const zone = tree.dataset.taskZone as SidebarZone
  const topLevelIds = taskSidebarOrder(workspace)[zone]
  const row = target.closest(`[${TASK_NODE_ATTRIBUTE}]`)
  const hovered = row
    ? hoveredTaskNode({
        groups: workspace.groups,
        nodeId: row.getAttribute(TASK_NODE_ATTRIBUTE)!,
        relativeY: relativeHeight(row, clientY),
        topLevelIds,
      })
    : ({ kind: 'root' } as const)
  const resolution = hovered && resolveTaskTreeDrop({ hovered, nodeIds, targetZone: zone })
  const place = resolution && moveTargetOfResolution(resolution)
  const move = place && { ...place, nodeIds }
  if (!move || !isAllowed(move)) return undefined
  return { kind: 'tree', line: dropLine(resolution, tree, topLevelIds, workspace), move, resolution, zone }
}

function relativeHeight(row: Element, clientY: number): number {
  const { height, top } = row.getBoundingClientRect()
  return height === 0 ? 0.5 : Math.min(1, Math.max(0, (clientY - top) / height))
}

const LINE_INDENT_PX = 13
const LINE_INSET_PX = 2
/** So far the line's middle stays from the tree's edges, which would cut it. */
const LINE_EDGE_INSET_PX = 4

/** The line halfway between the two rows that will be the neighbours, below the last Task of an open group. */
function dropLine(
  resolution: TaskTreeDropResolution,
  tree: HTMLElement,
  topLevelIds: readonly string[],
  { expandedGroupIds, groups }: OpenWorkspace,
): DropLine | undefined {
  if (resolution.indicator !== 'ordered') return undefined
  const { placement, targetGroupId, targetNodeId } = resolution
  const siblings = findTaskGroup(groups, targetGroupId)?.tabIds.map(id => `tab:${id}`) ?? topLevelIds
  const index = siblings.indexOf(targetNodeId) + (placement === 'after' ? 1 : 0)
  const rectOf = (nodeId: string | undefined) =>
    nodeId === undefined
      ? undefined
      : tree.querySelector(`[${TASK_NODE_ATTRIBUTE}="${CSS.escape(nodeId)}"]`)?.getBoundingClientRect()

  const above = siblings[index - 1]
  const openGroup = groups.find(group => `group:${group.id}` === above && expandedGroupIds.has(group.id))
  const lastMember = openGroup?.tabIds.at(-1)
  const upper = rectOf(lastMember === undefined ? above : `tab:${lastMember}`)?.bottom
  const lower = rectOf(siblings[index])?.top
  if (upper === undefined && lower === undefined) return undefined

  const box = tree.getBoundingClientRect()
  const middle = ((upper ?? lower!) + (lower ?? upper!)) / 2 - box.top
  const lowest = Math.max(LINE_EDGE_INSET_PX, box.height - LINE_EDGE_INSET_PX)
  const indent = targetGroupId === undefined ? 0 : LINE_INDENT_PX
  return {
    left: indent + LINE_INSET_PX,
    top: Math.min(Math.max(middle, LINE_EDGE_INSET_PX), lowest),
    width: Math.max(0, box.width - indent - 2 * LINE_INSET_PX),
  }
}

function isSameHover(a: TaskDropHover | undefined, b: TaskDropHover | undefined): boolean {
  return JSON.stringify(a) === JSON.stringify(b)
}

/** Shows where what is dragged would land, and answers it. */
export function hoverTaskDrop(point: DragPoint, nodeIds: readonly string[]): TaskDropHover | undefined {
  const state = taskDrag.get()
  const hover = hoverAt(point, nodeIds)
  if (!isSameHover(hover, state.hover)) taskDrag.set({ ...state, hover })
  return hover
}

export function endTaskDrag(): void {
  taskDrag.set({})
}
