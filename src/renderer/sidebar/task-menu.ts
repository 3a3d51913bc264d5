import type { ContextMenuAction, ContextMenuEntry, SingleMenuEntry } from '../../shared/context-menu.ts'
import { disposeAll } from '../../shared/disposers.ts'
import {
  groupIdFromOrderNode,
  groupOrderNodeId,
  tabIdFromOrderNode,
  tabOrderNodeId,
} from '../../shared/tasks/sidebar-order.ts'
import { findTaskGroup, groupOfTask } from '../../shared/tasks/task-groups.ts'
import { canCopyTask, findTask, isUnsavedDraftTask } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { logFailure } from '../base/log-failure.ts'
import { ValueStore } from '../base/value-store.ts'
import { openSaveToFiles } from '../files/save-to-files.ts'
import { requestDeleteGroup } from '../tasks/archive-tasks.ts'
import { requestClose } from '../tasks/close-task.ts'
import { createWorkspaceTab, duplicateTask } from '../tasks/create-task.ts'
import {
  groupSelectedTasks,
  moveTasks,
  setGroupPinned,
  setTaskPinned,
  ungroupTaskGroup,
} from '../tasks/group-tasks.ts'
import { getWorkspace, type OpenWorkspace, updateWorkspace } from '../workspace/workspace-store.ts'
import { selectedTaskNodes, selectForNow, selectTaskNodes } from './task-selection.ts'

/** The context menu of Tasks and groups: what it is about, and what each of its items does. */

/** The row whose menu is open. */
export const taskMenuNode = new ValueStore<string | undefined>(undefined)

function taskEntry(tab: WorkspaceTab): SingleMenuEntry {
  return {
    kind: 'tab',
    id: tab.id,
    name: tab.title,
    tabKind: tab.kind,
    canCopy: canCopyTask(tab),
    canSaveToFiles: isUnsavedDraftTask(tab),
    fileBacked: tab.filePath !== undefined,
    pinned: tab.pinned === true,
  }
}

/** What the menu is told of these rows. A group speaks for its own Tasks. */
export function taskMenuEntries(
  { groups, tabs }: Pick<OpenWorkspace, 'groups' | 'tabs'>,
  nodeIds: readonly string[],
): SingleMenuEntry[] {
  return nodeIds.flatMap((nodeId): SingleMenuEntry[] => {
    const group = findTaskGroup(groups, groupIdFromOrderNode(nodeId))
    if (group) {
      return [{ kind: 'tab-group', id: group.id, name: group.title, pinned: group.pinned === true }]
    }
    const tab = findTask(tabs, tabIdFromOrderNode(nodeId))
    const own = tab && groupOfTask(groups, tab.id)
    const isSpokenFor = own !== undefined && nodeIds.includes(groupOrderNodeId(own.id))
    return tab && !isSpokenFor ? [taskEntry(tab)] : []
  })
}

function entryOf(entries: readonly SingleMenuEntry[]): ContextMenuEntry | undefined {
  return entries.length > 1 ? { kind: 'multiple', entries: [...entries] } : entries[0]
}

/** The rows that a command on this one is meant for: all chosen ones, if it is one of them. */
function targetsOf(workspace: OpenWorkspace, nodeId: string): readonly string[] {
  const selected = selectedTaskNodes(workspace)
  return selected.includes(nodeId) ? selected : [nodeId]
}

/** A menu for another row than the chosen ones marks that row as long as it is open. */
let restoreSelection = () => {}

export function openTaskMenu(nodeId: string, at: { clientX: number; clientY: number }): void {
  const workspace = getWorkspace()
  if (!workspace) return
  const targets = targetsOf(workspace, nodeId)
  const entry = entryOf(taskMenuEntries(workspace, targets))
  if (!entry) return
  if (!selectedTaskNodes(workspace).includes(nodeId)) {
    restoreSelection()
    restoreSelection = selectForNow([nodeId])
  }
  // A menu that can't be shown simply doesn't appear.
  window.browser.openWorkspaceContextMenu({ entry, x: at.clientX, y: at.clientY }).catch(closed)
}

function closed(): void {
  taskMenuNode.set(undefined)
  restoreSelection()
  restoreSelection = () => {}
}

/** What the Delete key means for a row. */
export function deleteTaskNode(nodeId: string): void {
  const workspace = getWorkspace()
  const entry = workspace && entryOf(taskMenuEntries(workspace, targetsOf(workspace, nodeId)))
  if (entry) runTaskMenuAction({ kind: 'delete' }, entry)
}

export function requestRename(nodeId: string): void {
  const groupId = groupIdFromOrderNode(nodeId)
  const renameRequest =
    groupId === undefined
      ? ({ kind: 'tab', id: tabIdFromOrderNode(nodeId)! } as const)
      : ({ kind: 'group', id: groupId } as const)
  const workspace = getWorkspace()
  if (workspace) updateWorkspace(workspace.projectId, () => ({ renameRequest }))
}

async function runForTask(action: ContextMenuAction, tabId: string): Promise<unknown> {
  switch (action.kind) {
    case 'archive':
    case 'delete':
      return requestClose(tabId)
    case 'duplicate':
      return duplicateTask(tabId)
    case 'pin':
    case 'unpin':
      return setTaskPinned(tabId, action.kind === 'pin')
    case 'rename':
      return requestRename(tabOrderNodeId(tabId))
    case 'save-to-files':
      return openSaveToFiles(tabId)
    default:
      return undefined
  }
}

async function runForGroup(action: ContextMenuAction, groupId: string): Promise<unknown> {
  switch (action.kind) {
    case 'create-task-resource':
      return createWorkspaceTab(action.resourceKind, groupId, { renameAfterCreate: true, source: 'task' })
    case 'delete':
      return requestDeleteGroup(groupId)
    case 'pin':
    case 'unpin':
      return setGroupPinned(groupId, action.kind === 'pin')
    case 'rename':
      return requestRename(groupOrderNodeId(groupId))
    case 'ungroup':
      return ungroupTaskGroup(groupId)
    default:
      return undefined
  }
}

const FAILURES: Partial<Record<ContextMenuAction['kind'], string>> = {
  'create-task-resource': 'Failed to create task resource.',
  duplicate: 'Failed to duplicate the workspace task.',
}

/** Does what was chosen. Entries of the Files section are none of its business. */
export function runTaskMenuAction(action: ContextMenuAction, entry: ContextMenuEntry | null): void {
  const entries = entry?.kind === 'multiple' ? entry.entries : entry ? [entry] : []
  const tabIds = entries.flatMap(one => (one.kind === 'tab' ? one.id : []))
  const groupIds = entries.flatMap(one => (one.kind === 'tab-group' ? one.id : []))
  if (tabIds.length + groupIds.length < entries.length || entries.length === 0) return

  if (action.kind === 'create-task-group') {
    const group = groupSelectedTasks(tabIds)
    if (group) selectTaskNodes([groupOrderNodeId(group.id)], 'toggle')
    return
  }
  if (entries.length > 1 && (action.kind === 'pin' || action.kind === 'unpin')) {
    const nodeIds = [...tabIds.map(tabOrderNodeId), ...groupIds.map(groupOrderNodeId)]
    moveTasks({ nodeIds, targetZone: action.kind === 'pin' ? 'pinned' : 'regular' })
    return
  }
  // One after the other: each may ask before it does anything.
  const runAll = async () => {
    for (const id of tabIds) await runForTask(action, id)
    for (const id of groupIds) await runForGroup(action, id)
  }
  logFailure(FAILURES[action.kind] ?? 'Failed to carry out a menu item.', runAll())
}

/** The menu's page sends back what this one sent it. */
function nodeIdOf(sent: unknown): string | undefined {
  const entry = sent as ContextMenuEntry | null
  if (entry?.kind === 'tab') return tabOrderNodeId(entry.id)
  return entry?.kind === 'tab-group' ? groupOrderNodeId(entry.id) : undefined
}

/** Follows the menu, which opens in a window of its own. Answers the function that stops. */
export function connectTaskMenu(): () => void {
  const stops = [
    window.browser.onWorkspaceContextMenuOpen(({ entry }) => taskMenuNode.set(nodeIdOf(entry))),
    window.browser.onWorkspaceContextMenuClose(closed),
    window.browser.onWorkspaceContextMenuAction(({ action, entry }) =>
      runTaskMenuAction(action as ContextMenuAction, entry as ContextMenuEntry | null),
    ),
  ]
  return () => disposeAll(stops)
}
