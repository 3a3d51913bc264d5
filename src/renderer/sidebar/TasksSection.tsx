import { CalendarClockIcon, FolderIcon } from 'lucide-react'
import { type DragEvent, type PointerEvent, useEffect, useState } from 'react'
import { tabIdFromOrderNode } from '../../shared/tasks/sidebar-order.ts'
import { logFailure } from '../base/log-failure.ts'
import { useStoreValue } from '../base/value-store.ts'
import { SidebarTreeDragPreview } from '../controls/tree/SidebarTreeDragPreview.tsx'
import { trackDrag } from '../controls/tree/track-drag.ts'
import { importDroppedFiles } from '../files/import-dropped-files.ts'
import { openImportFileDialog } from '../files/open-links.ts'
import { showFilesSection } from '../files/shown-files.ts'
import { clearTasks } from '../tasks/archive-tasks.ts'
import { createWorkspaceTab } from '../tasks/create-task.ts'
import { createTaskGroup, moveTasks } from '../tasks/group-tasks.ts'
import { openNewTaskPage, openScheduledPage, showTask } from '../tasks/show-task.ts'
import type { SidebarPage } from '../workspace/canvas-search.ts'
import { getWorkspace, type OpenWorkspace, updateWorkspace } from '../workspace/workspace-store.ts'
import { followBrowserAudio } from './browser-audio.ts'
import { SidebarCreateMenu } from './SidebarCreateMenu.tsx'
import {
  NewTaskButton,
  PinnedSectionHeader,
  RecentActionsMenu,
  SidebarBlockBody,
  SidebarBlockHeader,
  SidebarMainAction,
} from './TasksSectionControls.tsx'
import { TaskTree } from './TaskTree.tsx'
import { endTaskDrag, hoverTaskDrop, TASK_NODE_ATTRIBUTE, taskDrag, taskSidebarOrder } from './task-drag.ts'
import { draggedNodeIds, EXTERNAL_FILE_NODE_ID, type TaskTreeDrag } from './task-drop.ts'
import { connectTaskMenu } from './task-menu.ts'
import { selectedTaskNodes, selectForNow, zoneOfNode } from './task-selection.ts'

/** The sidebar's list of Tasks, with all that can be dragged in it and onto it. */
export function TasksSection({
  page,
  workspace,
}: {
  page: SidebarPage | undefined
  workspace: OpenWorkspace
}) {
  const { pinnedOpen, projectId, tabs } = workspace
  const [tasksOpen, setTasksOpen] = useState(true)
  const order = taskSidebarOrder(workspace)
  const drag = useStoreValue(taskDrag, state => state.drag)
  useEffect(connectTaskMenu, [])
  useEffect(followBrowserAudio, [])

  const actions = (
    <>
      <RecentActionsMenu hasTasks={tabs.length > 0} onClearAll={() => void clearTasks()} />
      <SidebarCreateMenu
        section="tasks"
        onImportFile={() => logFailure('Failed to open the import dialog.', openImportFileDialog())}
        onCreateTaskGroup={() => logFailure('Failed to create task group.', createTaskGroup())}
        onCreateTaskResource={kind => {
          const options = { renameAfterCreate: true, source: 'task' as const }
          logFailure('Failed to create task resource.', createWorkspaceTab(kind, undefined, options))
        }}
      />
    </>
  )
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: dragging; the rows have their own keys and menus
    <div
      className="group/tasks flex grow flex-col gap-2 *:shrink-0"
      data-dragging={drag ? '' : undefined}
      onDragLeave={leaveWithFiles}
      onDragOver={hoverWithFiles}
      // A picture in a row would start a drag of its own, and end that of the row.
      onDragStart={event => event.preventDefault()}
      onDrop={dropFiles}
      onPointerDown={pressRow}
    >
      <div className="flex flex-col gap-(--dez-sidebar-row-gap)">
        <NewTaskButton
          isActive={page === 'new-task'}
          trigger="full"
          onOpenNewTaskPage={() => openNewTaskPage()}
        />
        <SidebarMainAction
          icon={<CalendarClockIcon />}
          isActive={page === 'scheduled'}
          label="Scheduled"
          onClick={() => openScheduledPage()}
        />
        <SidebarMainAction icon={<FolderIcon />} label="Files" onClick={() => void showFilesSection()} />
      </div>
      {order.pinned.length > 0 && (
        <section aria-label="Pinned">
          <PinnedSectionHeader
            open={pinnedOpen}
            onToggle={() => updateWorkspace(projectId, current => ({ pinnedOpen: !current.pinnedOpen }))}
          />
          <SidebarBlockBody open={pinnedOpen}>
            <TaskTree label="Pinned tasks" nodeIds={order.pinned} workspace={workspace} zone="pinned" />
          </SidebarBlockBody>
        </section>
      )}
      <section aria-label="Tasks" className="flex grow flex-col *:shrink-0">
        <SidebarBlockHeader
          actions={actions}
          label="Tasks"
          open={tasksOpen}
          onToggle={() => setTasksOpen(!tasksOpen)}
        />
        <SidebarBlockBody className="grow" open={tasksOpen}>
          <TaskTree label="Tasks" nodeIds={order.regular} workspace={workspace} zone="regular" />
        </SidebarBlockBody>
      </section>
      {drag && (
        <SidebarTreeDragPreview
          additionalItemCount={drag.nodeIds.length - 1}
          itemLabel="tasks"
          itemTextClassName="font-medium"
          pressedAt={drag.pressedAt}
          sourceElement={drag.sourceElement}
        />
      )}
    </div>
  )
}

function openPinned(): void {
  const projectId = getWorkspace()?.projectId
  if (projectId !== undefined) updateWorkspace(projectId, () => ({ pinnedOpen: true }))
}

function pressRow(event: PointerEvent): void {
  const element = (event.target as Element).closest<HTMLElement>(`[${TASK_NODE_ATTRIBUTE}], button, input`)
  const nodeId = element?.getAttribute(TASK_NODE_ATTRIBUTE)
  if (!element || !nodeId) return
  const { clientX, clientY } = event
  let restoreSelection = () => {}
  trackDrag(event.nativeEvent, element, {
    onStart() {
      const drag = dragFrom(nodeId)
      if (!drag) return false
      taskDrag.set({ drag: { ...drag, pressedAt: { clientX, clientY }, sourceElement: element } })
      restoreSelection = selectForNow(drag.nodeIds)
      return true
    },
    onMove: point => hoverTaskDrop(point, taskDrag.get().drag?.nodeIds ?? []),
    onDrop: dropTasks,
    onEnd() {
      endTaskDrag()
      restoreSelection()
    },
  })
}

function dragFrom(nodeId: string): TaskTreeDrag | undefined {
  const workspace = getWorkspace()
  if (!workspace) return undefined
  const sourceZone = zoneOfNode(workspace, nodeId)
  const nodeIds = draggedNodeIds({
    activeNodeId: nodeId,
    groups: workspace.groups,
    selectedNodeIds: selectedTaskNodes(workspace),
    topLevelIds: taskSidebarOrder(workspace)[sourceZone],
  })
  return nodeIds.length > 0 ? { nodeIds, sourceZone } : undefined
}

function dropTasks(): void {
  const { drag, hover } = taskDrag.get()
  if (hover && moveTasks(hover.move) && hover.kind === 'pinned-header') openPinned()
  // Only now: a drag that is given up leaves the shown Task as it is, and no surface loads in the middle of one.
  const single = drag?.nodeIds.length === 1 ? tabIdFromOrderNode(drag.nodeIds[0]!) : undefined
  if (single !== undefined && single !== getWorkspace()?.activeTabId) showTask(single)
}

const carriesFiles = (event: DragEvent) => event.dataTransfer.types.includes('Files')

function filesHover(event: DragEvent) {
  const { clientX, clientY } = event
  return hoverTaskDrop({ clientX, clientY, target: event.target as Element }, [EXTERNAL_FILE_NODE_ID])
}

function hoverWithFiles(event: DragEvent): void {
  if (!carriesFiles(event) || !filesHover(event)) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'copy'
}

function leaveWithFiles(event: DragEvent): void {
  if (carriesFiles(event) && !event.currentTarget.contains(event.relatedTarget as Node | null)) endTaskDrag()
}

function dropFiles(event: DragEvent): void {
  if (!carriesFiles(event)) return
  const hover = filesHover(event)
  endTaskDrag()
  if (!hover) return
  event.preventDefault()
  const { nodeIds, ...target } = hover.move
  const files = [...event.dataTransfer.files]
  logFailure('Failed to import dropped files into Tasks.', importDroppedFiles(files, target))
  if (hover.kind === 'pinned-header') openPinned()
}
