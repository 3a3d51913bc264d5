import { memo, useCallback, useEffect, useMemo, useState } from 'react'
import { findTaskGroup } from '../../shared/tasks/task-groups.ts'
import { findTask, taskIdentityKey } from '../../shared/tasks/task-model.ts'
import { CachedWorkspacePage } from './CachedWorkspacePage.tsx'
import { type CanvasSearch, canvasSearchForTask, sameCanvasSearch } from './canvas-search.ts'
import { FilePreviewStack } from './FilePreviewStack.tsx'
import { HomePage } from './HomePage.tsx'
import { openAndShowWorkspace, restoreStartupWorkspace, type WorkspaceOpenRequest } from './open-project.ts'
import { groupTabsIntoPageScopes } from './page-scopes.ts'
import { followRoute, shownTabIdOf } from './show-task.ts'
import { ComingSoonPage, NewTaskPlaceholder, NoFileOpenPage } from './start-pages.tsx'
import { useAppStartupLoading } from './startup-loading.ts'
import { WORKSPACE_PAGES } from './surfaces.ts'
import { TabSurface } from './TabSurface.tsx'
import { showCanvas } from './workspace-route.ts'
import { type OpenWorkspace, useWorkspace } from './workspace-store.ts'

const selectAll = (workspace: OpenWorkspace | null | undefined) => workspace

/** The page of the route `/canvas`: Home, a start page, or the Tasks of the open project. */
export function WorkspacePage({ isCovered, search }: { isCovered: boolean; search: CanvasSearch }) {
  const workspace = useWorkspace(selectAll)
  const [homeMessage, setHomeMessage] = useState<string>()
  const setStartupLoading = useAppStartupLoading()

  useEffect(() => {
    void restoreStartupWorkspace().then(setHomeMessage)
  }, [])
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
      data-workspace-ready={workspace ? 'true' : 'false'}
    >
      {workspace && <ProjectPages search={search} workspace={workspace} />}
      {workspace === null && <HomePage startupErrorMessage={homeMessage} onWorkspaceReady={openWorkspace} />}
    </div>
  )
}

export const MemoWorkspacePage = memo(
  WorkspacePage,
  (before, after) => before.isCovered === after.isCovered && sameCanvasSearch(before.search, after.search),
)

function ProjectPages({ search, workspace }: { search: CanvasSearch; workspace: OpenWorkspace }) {
  const { activeTabId, awakeTabIds, groups, projectId, rootPath, tabs } = workspace
  useRouteSync(search, workspace)

  const isRouted = search.projectId === projectId
  const startPage = isRouted ? search.sidebarPage : undefined
  const preview = isRouted && !startPage ? search.previewFilePath : undefined
  const shownTab = !startPage && !preview && isRouted ? findTask(tabs, shownTabIdOf(search)) : undefined
  const pages = useMemo(
    () =>
      groupTabsIntoPageScopes({
        projectId,
        workspaceGroups: groups,
        workspaceTabs: tabs.filter(tab => awakeTabIds.has(tab.id)),
      }),
    [awakeTabIds, groups, projectId, tabs],
  )
  const NewTask = WORKSPACE_PAGES.newTask ?? NewTaskPlaceholder
  const Scheduled = WORKSPACE_PAGES.scheduled ?? ComingSoonPage
  return (
    <>
      {startPage === 'new-task' && <NewTask workspacePath={rootPath} />}
      {startPage === 'scheduled' && <Scheduled workspacePath={rootPath} />}
      {(startPage === 'inbox' || startPage === 'agent') && <ComingSoonPage />}
      {!startPage && !preview && !shownTab && activeTabId === null && <NoFileOpenPage />}
      {pages.map(page => {
        const isActive = shownTab !== undefined && page.tabs.includes(shownTab)
        return (
          <CachedWorkspacePage
            key={page.key}
            hideChatDock={isActive && shownTab.kind === 'agent'}
            isActive={isActive}
            keepCanvasLayout={page.tabs.some(tab => tab.kind === 'canvas')}
            pageScopeId={page.scopeId}
            showChatDock={!page.isStandaloneFullPage}
          >
            {page.tabs.map(tab => (
              <SurfaceSlot key={taskIdentityKey(tab)} isActive={tab === shownTab}>
                <TabSurface active={tab === shownTab} location="tasks" tab={tab} />
              </SurfaceSlot>
            ))}
          </CachedWorkspacePage>
        )
      })}
      <FilePreviewStack projectId={projectId} search={preview ? search : undefined} />
    </>
  )
}

/** Keeps the place of a surface among the others of its page. Hidden ones keep their size, as canvases need it. */
function SurfaceSlot({ children, isActive }: { children: React.ReactNode; isActive: boolean }) {
  return (
    <div
      aria-hidden={!isActive}
      className={
        isActive
          ? 'flex min-h-0 min-w-0 flex-1 flex-col'
          : 'pointer-events-none invisible absolute inset-0 flex flex-col'
      }
      inert={!isActive}
    >
      {children}
    </div>
  )
}

/** Keeps the route and the open project in step when either was changed by something else. */
function useRouteSync(search: CanvasSearch, workspace: OpenWorkspace): void {
  const { groups, projectId, tabs } = workspace
  useEffect(() => followRoute(search), [search])

  // Older links name a group: they lead to its first Task.
  const { workspaceGroupId } = search
  useEffect(() => {
    if (!workspaceGroupId || search.projectId !== projectId) return
    const first = findTaskGroup(groups, workspaceGroupId)?.tabIds.find(id => findTask(tabs, id))
    void showCanvas(canvasSearchForTask(projectId, tabs, first), 'Failed to migrate the retired group route.')
  }, [groups, projectId, search.projectId, tabs, workspaceGroupId])
}
