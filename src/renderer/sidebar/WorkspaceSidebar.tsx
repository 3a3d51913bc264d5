import { PanelLeftIcon, SearchIcon, SquarePlusIcon } from 'lucide-react'
import { Suspense, useEffect, useLayoutEffect, useState } from 'react'
import { shortcutKey } from '../../shared/shortcut-key.ts'
import { onDemand } from '../base/on-demand.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import { hasCommand } from '../controls/system-keys.ts'
import { WindowDragCutout } from '../controls/window-drag-cutout.tsx'
import { sidebarSectionOf } from '../files/shown-files.ts'
import { openTaskSearch } from '../files/task-search.ts'
import { PanelResizeHandle } from '../surface/PanelResizeHandle.tsx'
import { openNewTaskList } from '../tasks/new-task-list.ts'
import type { CanvasSearch } from '../workspace/canvas-search.ts'
import { type OpenWorkspace, useWorkspace } from '../workspace/workspace-store.ts'
import { macWindowControlMetrics } from './MacTrafficLights.tsx'
import { useSidebarStyle } from './sidebar-appearance.ts'
import {
  headerInsetBesideToggle,
  sidebarHeaderInset,
  TOP_BUTTONS_WIDTH,
  topButtonsLeft,
  useSidebarFrame,
} from './sidebar-frame.ts'
import { sidebarColorsClass } from './sidebar-row.ts'
import { sidebarLook } from './sidebar-theme.ts'
import { TasksSection } from './TasksSection.tsx'
import { SidebarScroller, SidebarSectionPanel } from './TasksSectionControls.tsx'
import { useIsMac } from './use-is-mac.ts'
import { WorkspaceSwitcher } from './WorkspaceSwitcher.tsx'

const FilesSection = onDemand(() => import('./FilesSection.tsx').then(files => files.FilesSection))

const selectAll = (workspace: OpenWorkspace | null | undefined) => workspace

/** In the middle of the row that it floats over, which is higher where the window buttons of macOS stand in it. */
const TOGGLE_TOP = 'calc((var(--workspace-header-height) - 28px) / 2)'

/** The column beside the open project's pages. Without a project there is none. */
export function WorkspaceSidebar({ search }: { search: CanvasSearch }) {
  const workspace = useWorkspace(selectAll)
  const frame = useSidebarFrame()
  const style = useSidebarStyle()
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
      const isToggle = event.shiftKey && hasCommand(event) && shortcutKey(event) === 'b'
      if (!isToggle || event.altKey) return
      event.preventDefault()
      toggle()
    }
    window.addEventListener('keydown', handleKey)
    const stopListening = window.browser.onWorkspaceShortcut(
      shortcut => shortcut === 'toggle-sidebar' && toggle(),
    )
    return () => {
      window.removeEventListener('keydown', handleKey)
      stopListening()
    }
  })

  if (!workspace) return null
  const buttonsLeft = topButtonsLeft(toggleLeft, isShown ? frame.width : undefined)
  // These float over the sidebar, whose colour is the user's.
  const buttonsColor =
    isShown && style.themeIsDark ? 'text-white/90 dark:text-sidebar-foreground' : 'text-muted-foreground'
  return (
    <>
      <Button
        aria-expanded={frame.isOpen}
        aria-label="Toggle sidebar"
        className={cn('fixed z-30', buttonsColor)}
        size="icon"
        style={{ left: toggleLeft, top: TOGGLE_TOP }}
        title="Toggle sidebar"
        variant="ghost"
        onClick={toggle}
      >
        <PanelLeftIcon />
      </Button>
      <WindowDragCutout style={{ height: 28, left: toggleLeft, top: TOGGLE_TOP, width: 28 }} />
      <div className={cn('fixed z-30 flex', buttonsColor)} style={{ left: buttonsLeft, top: TOGGLE_TOP }}>
        <Button
          aria-label="Search tasks or files"
          className="text-inherit"
          size="icon"
          title="Search tasks or files"
          variant="ghost"
          onClick={openTaskSearch}
        >
          <SearchIcon />
        </Button>
        <Button
          aria-label="New tab"
          className="text-inherit"
          size="icon"
          title="New tab"
          variant="ghost"
          onClick={openNewTaskList}
        >
          <SquarePlusIcon />
        </Button>
      </div>
      <WindowDragCutout
        style={{ height: 28, left: buttonsLeft, top: TOGGLE_TOP, width: TOP_BUTTONS_WIDTH }}
      />
      <nav
        aria-hidden={!isShown}
        aria-label="Workspace"
        className={cn(
          sidebarColorsClass,
          'relative flex shrink-0 flex-col border-sidebar-border border-r',
          !isShown && 'hidden',
        )}
        data-dez-theme-dark={style.themeIsDark || undefined}
        data-edit-history="none"
        data-panel-width={frame.width}
        data-slot="workspace-sidebar"
        style={{ ...sidebarLook(style), width: frame.width }}
      >
        <div className="draglayer h-(--workspace-header-height) shrink-0" />
        <div className="relative min-h-0 flex-1 overflow-hidden">
          <SidebarSections search={search} workspace={workspace} />
        </div>
        <div className="shrink-0 p-2">
          <WorkspaceSwitcher workspace={workspace} />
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

/** What the user does first in a project comes before what may be asked for next. */
const FILES_READY_AFTER_MS = 2000

/**
 * The Tasks and the files. These are read before anyone asks for them: a folder may hold thousands, and should be there
 * at once.
 */
function SidebarSections({ search, workspace }: { search: CanvasSearch; workspace: OpenWorkspace }) {
  const { projectId } = workspace
  const isRouted = search.projectId === projectId
  const section = isRouted ? sidebarSectionOf(search) : 'tasks'
  const [filesOf, setFilesOf] = useState<string>()
  if (section === 'files' && filesOf !== projectId) setFilesOf(projectId)
  useEffect(() => {
    const timer = setTimeout(() => setFilesOf(projectId), FILES_READY_AFTER_MS)
    return () => clearTimeout(timer)
  }, [projectId])
  return (
    <>
      <SidebarSectionPanel activeSection={section} section="tasks">
        <SidebarScroller className="grow">
          <TasksSection page={search.sidebarPage} workspace={workspace} />
        </SidebarScroller>
      </SidebarSectionPanel>
      <SidebarSectionPanel activeSection={section} section="files">
        {filesOf === projectId && (
          <Suspense>
            <FilesSection
              key={projectId}
              activePath={isRouted ? search.previewFilePath : undefined}
              workspace={workspace}
            />
          </Suspense>
        )}
      </SidebarSectionPanel>
    </>
  )
}

const TOGGLE_FREE_INSET = 8
