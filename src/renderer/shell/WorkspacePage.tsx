import { memo, Suspense, useCallback, useEffect, useMemo, useState } from 'react'
import { findTask, taskIdentityKey } from '../../shared/tasks/task-model.ts'
import { loadInAdvance } from '../base/on-demand.ts'
import { useAppStartupLoading } from '../base/startup-loading.ts'
import { cn } from '../controls/cn.ts'
import { followShownSection } from '../files/shown-files.ts'
import { followRoute, shownTabIdOf } from '../tasks/show-task.ts'
import { type CanvasSearch, sameCanvasSearch } from '../workspace/canvas-search.ts'
import {
  openAndShowWorkspace,
  restoreStartupWorkspace,
  type WorkspaceOpenRequest,
} from '../workspace/open-project.ts'
import { getWorkspace, type OpenWorkspace, useWorkspace } from '../workspace/workspace-store.ts'
import { FilePreviewStack } from './FilePreviewStack.tsx'
import { HomePage } from './HomePage.tsx'
import { SurfaceSlot } from './SurfaceSlot.tsx'
import { ComingSoonPage, NoFileOpenPage } from './start-pages.tsx'
import { WORKSPACE_PAGES } from './surfaces.ts'
import { TabSurface } from './TabSurface.tsx'

const selectAll = (workspace: OpenWorkspace | null | undefined) => workspace

/** The page of the route `/canvas`: Home, a start page, or the Tasks of the open project. */
export function WorkspacePage({ isCovered, search }: { isCovered: boolean; search: CanvasSearch }) {
  const workspace = useWorkspace(selectAll)
  const [homeMessage, setHomeMessage] = useState<string>()
  const setStartupLoading = useAppStartupLoading()

  const restore = useCallback(() => restoreStartupWorkspace(setHomeMessage), [])
  useEffect(() => {
    // A newcomer has chosen the first project before this page is there.
    if (getWorkspace() === undefined) void restore()
  }, [restore])
  useEffect(() => {
    if (!isCovered) setStartupLoading(workspace === undefined && search.sidebarPage === undefined)
  }, [isCovered, workspace, search.sidebarPage, setStartupLoading])

  const openWorkspace = useCallback(async (request: WorkspaceOpenRequest) => {
    await openAndShowWorkspace(request)
    setHomeMessage(undefined)
  }, [])

  return (
    <div
      className="relative flex min-h-0 min-w-0 flex-1 flex-col"
      data-keyboard-place="page"
      data-workspace-ready={workspace ? 'true' : 'false'}
    >
      {workspace && <ProjectPages search={search} workspace={workspace} />}
      {workspace === null && (
        <HomePage
          startupErrorMessage={homeMessage}
          onRetryStartup={restore}
          onWorkspaceReady={openWorkspace}
        />
      )}
    </div>
  )
}

export const MemoWorkspacePage = memo(
  WorkspacePage,
  (before, after) => before.isCovered === after.isCovered && sameCanvasSearch(before.search, after.search),
)

function ProjectPages({ search, workspace }: { search: CanvasSearch; workspace: OpenWorkspace }) {
  const { activeTabId, awakeTabIds, projectId, rootPath, tabs } = workspace
  useEffect(() => {
    followRoute(search)
    followShownSection(search)
  }, [search])
  useEffect(loadInAdvance, [])

  const isRouted = search.projectId === projectId
  const startPage = isRouted ? search.sidebarPage : undefined
  const preview = isRouted && !startPage ? search.previewFilePath : undefined
  const shownTab = !startPage && !preview && isRouted ? findTask(tabs, shownTabIdOf(search)) : undefined
  const awakeTabs = useMemo(() => tabs.filter(tab => awakeTabIds.has(tab.id)), [awakeTabIds, tabs])
  const NewTask = WORKSPACE_PAGES.newTask
  const Scheduled = WORKSPACE_PAGES.scheduled
  return (
    <>
      {(startPage === 'new-task' || startPage === 'scheduled') && (
        <div className="flex min-h-0 flex-1 flex-col" data-keyboard-area>
          {/* While a page loads, the rest of the window stays. */}
          <Suspense>
            {startPage === 'new-task' && <NewTask workspacePath={rootPath} />}
            {startPage === 'scheduled' && <Scheduled workspacePath={rootPath} />}
          </Suspense>
        </div>
      )}
      {(startPage === 'inbox' || startPage === 'agent') && <ComingSoonPage />}
      {isRouted && !startPage && !preview && !shownTab && activeTabId === null && <NoFileOpenPage />}
      <div className={cn('flex min-h-0', shownTab ? 'relative flex-1' : 'invisible absolute inset-0')}>
        <div className="relative flex min-w-0 flex-1">
          {awakeTabs.map(tab => (
            <SurfaceSlot key={taskIdentityKey(tab)} isActive={tab === shownTab} tab={tab}>
              <TabSurface active={tab === shownTab} location="tasks" tab={tab} />
            </SurfaceSlot>
          ))}
        </div>
      </div>
      {/* One for each project: what is no longer open holds nothing. */}
      <FilePreviewStack key={projectId} projectId={projectId} search={preview ? search : undefined} />
    </>
  )
}
