import { PanelLeftIcon, PlusIcon } from 'lucide-react'
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { resolveTaskSidebarOrder } from '../../shared/tasks/sidebar-order.ts'
import { normalizeTaskGroups } from '../../shared/tasks/task-groups.ts'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import { clearTasks } from '../shell/archive-tasks.ts'
import type { SidebarPage } from '../shell/canvas-search.ts'
import { createWorkspaceTab } from '../shell/create-task.ts'
import { createTaskGroup } from '../shell/group-tasks.ts'
import { ipc } from '../shell/ipc.ts'
import { logged } from '../shell/logged.ts'
import { macWindowControlMetrics } from '../shell/MacTrafficLights.tsx'
import { openImportFileDialog } from '../shell/open-links.ts'
import { PanelResizeHandle } from '../shell/PanelResizeHandle.tsx'
import { openNewTaskPage } from '../shell/show-task.ts'
import { sendWindowEvent } from '../shell/window-events.ts'
import { type OpenWorkspace, updateWorkspace, useWorkspace } from '../shell/workspace-store.ts'
import { ProjectSwitcher } from './ProjectSwitcher.tsx'
import { SidebarCreateMenu } from './SidebarCreateMenu.tsx'
import { headerInsetBesideToggle, sidebarHeaderInset, useSidebarFrame } from './sidebar-frame.ts'
import { sidebarRowActionClass } from './sidebar-row.ts'
import {
  NewTaskButton,
  RecentActionsMenu,
  SidebarBlockBody,
  SidebarBlockHeader,
  SidebarSectionPanel,
} from './TasksSectionControls.tsx'
import { TaskTree } from './TaskTree.tsx'

const selectAll = (workspace: OpenWorkspace | null | undefined) => workspace

/** The column beside the open project's pages. Without a project there is none. */
export function WorkspaceSidebar({ page }: { page: SidebarPage | undefined }) {
  const workspace = useWorkspace(selectAll)
  const frame = useSidebarFrame()
  const isMac = useIsMac()
  const hasProject = Boolean(workspace)
  const isShown = hasProject && frame.isOpen
  const toggleLeft = sidebarHeaderInset(isMac, isShown, macWindowControlMetrics())

  useEffect(() => {
    document.documentElement.dataset.canvasSidebarOpen = String(isShown)
    const showWindowControls = !hasProject || isShown
    sendWindowEvent('corvana:canvas-sidebar-open-change', { open: isShown, showWindowControls })
  }, [isShown, hasProject])
  useEffect(
    () => () => {
      sendWindowEvent('corvana:canvas-sidebar-open-change', { open: false, showWindowControls: true })
    },
    [],
  )
  useLayoutEffect(() => {
    const inset = hasProject && !isShown ? headerInsetBesideToggle(toggleLeft) : TOGGLE_FREE_INSET
    document.documentElement.style.setProperty('--workspace-header-inset', `${inset}px`)
  }, [isShown, toggleLeft, hasProject])

  const { toggle } = frame
  useEffect(() => {
    const handleKey = (event: KeyboardEvent) => {
      const isToggle = event.shiftKey && (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'b'
      if (!isToggle || event.altKey) return
      event.preventDefault()
      toggle()
    }
    window.addEventListener('keydown', handleKey)
    return () => window.removeEventListener('keydown', handleKey)
  })

  if (!workspace) return null
  return (
    <>
      <Button
        aria-expanded={frame.isOpen}
        aria-label="Toggle sidebar"
        className="fixed z-30 text-muted-foreground [app-region:no-drag]"
        size="icon"
        style={{ left: toggleLeft, top: 6 }}
        title="Toggle sidebar"
        variant="ghost"
        onClick={toggle}
      >
        <PanelLeftIcon />
      </Button>
      <nav
        aria-hidden={!isShown}
        aria-label="Workspace"
        className={cn(
          'relative flex shrink-0 flex-col border-sidebar-border border-r bg-sidebar text-sidebar-foreground',
          !isShown && 'hidden',
        )}
        data-panel-width={frame.width}
        data-slot="workspace-sidebar"
        style={{ width: frame.width }}
      >
        <div className="draglayer h-(--workspace-header-height) shrink-0" />
        <div className="relative min-h-0 flex-1 overflow-hidden">
          <SidebarSectionPanel activeSection="tasks" section="tasks">
            <TasksSection page={page} workspace={workspace} />
          </SidebarSectionPanel>
        </div>
        <div className="shrink-0 p-2">
          <ProjectSwitcher workspace={workspace} />
        </div>
        <PanelResizeHandle
          aria-label="Resize sidebar"
          side="right"
          onResize={frame.resize}
          onResizeStart={frame.startResize}
        />
      </nav>
    </>
  )
}

const TOGGLE_FREE_INSET = 8

function useIsMac(): boolean {
  const [isMac, setMac] = useState(false)
  useEffect(() => {
    ipc.client.app.currentPlatform().then(
      platform => setMac(platform === 'darwin'),
      () => undefined,
    )
  }, [])
  return isMac
}

function TasksSection({ page, workspace }: { page: SidebarPage | undefined; workspace: OpenWorkspace }) {
  const { groups: given, layout, pinnedOpen, projectId, tabs } = workspace
  const [tasksOpen, setTasksOpen] = useState(true)
  const groups = useMemo(() => normalizeTaskGroups(tabs, given), [tabs, given])
  const order = useMemo(() => resolveTaskSidebarOrder({ groups, layout, tabs }), [groups, layout, tabs])
  const shown = useMemo(() => ({ ...workspace, groups }), [workspace, groups])

  const actions = (
    <>
      <RecentActionsMenu hasTasks={tabs.length > 0} onClearAll={() => void clearTasks()} />
      <SidebarCreateMenu
        section="tasks"
        trigger={
          <button
            type="button"
            aria-label="Create New"
            className={cn(sidebarRowActionClass, 'opacity-100')}
            title="Create New"
          >
            <PlusIcon />
          </button>
        }
        onImportFile={() => logged('Failed to open the import dialog.', openImportFileDialog())}
        onCreateTaskGroup={() => logged('Failed to create task group.', createTaskGroup())}
        onCreateTaskResource={kind => {
          const options = { renameAfterCreate: true, source: 'task' as const }
          logged('Failed to create task resource.', createWorkspaceTab(kind, undefined, options))
        }}
      />
    </>
  )
  return (
    <>
      <NewTaskButton
        isActive={page === 'new-task'}
        trigger="full"
        onOpenNewTaskPage={() => void openNewTaskPage()}
      />
      {order.pinned.length > 0 && (
        <section aria-label="Pinned">
          <SidebarBlockHeader
            label="Pinned"
            open={pinnedOpen}
            onToggle={() => updateWorkspace(projectId, current => ({ pinnedOpen: !current.pinnedOpen }))}
          />
          <SidebarBlockBody open={pinnedOpen}>
            <TaskTree label="Pinned tasks" nodeIds={order.pinned} workspace={shown} />
          </SidebarBlockBody>
        </section>
      )}
      <section aria-label="Tasks">
        <SidebarBlockHeader
          actions={actions}
          label="Tasks"
          open={tasksOpen}
          onToggle={() => setTasksOpen(!tasksOpen)}
        />
        <SidebarBlockBody open={tasksOpen}>
          <TaskTree label="Tasks" nodeIds={order.regular} workspace={shown} />
          {order.regular.length === 0 && (
            <p className="px-2 py-1 text-muted-foreground text-xs">What you start appears here.</p>
          )}
        </SidebarBlockBody>
      </section>
    </>
  )
}
