import { findTaskGroup } from '../../shared/tasks/task-groups.ts'
import { belongsToProject, findTask } from '../../shared/tasks/task-model.ts'
import type { TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'

/** What the workspace page shows: a project and one of a Task, a file preview or a page of the sidebar. */
export interface CanvasSearch {
  projectId?: string
  /** The active Task when it is a canvas. */
  canvasTabId?: string
  /** The active Task when it is of any other kind. */
  workspaceTabId?: string
  previewFilePath?: string
  previewKind?: string
  previewTitle?: string
  sidebarPage?: SidebarPage
}

export type SidebarPage = 'agent' | 'inbox' | 'new-task' | 'scheduled'

export type SidebarSection = 'files' | 'tasks'

const TEXT_KEYS = [
  'canvasTabId',
  'previewFilePath',
  'previewKind',
  'previewTitle',
  'projectId',
  'workspaceTabId',
] as const

export function sameCanvasSearch(a: CanvasSearch, b: CanvasSearch): boolean {
  return a.sidebarPage === b.sidebarPage && TEXT_KEYS.every(key => a[key] === b[key])
}

/** True when a sidebar page of this project is open, which a start-up restore must not replace. */
export function isRouteOnProject(search: CanvasSearch, projectId: string): boolean {
  return search.projectId === projectId && search.sidebarPage !== undefined
}

export function canvasSearchForTask(
  projectId: string,
  tabs: readonly WorkspaceTab[],
  tabId: string | null | undefined,
): CanvasSearch {
  const tab = findTask(tabs, tabId)
  return {
    projectId,
    canvasTabId: tab?.kind === 'canvas' ? tab.id : undefined,
    workspaceTabId: tab && tab.kind !== 'canvas' ? tab.id : undefined,
  }
}

/** What a project shows when it is opened: the Task that was active, else one near it. */
export function canvasSearchForWorkspace(workspace: {
  projectId: string
  tabs: readonly WorkspaceTab[]
  groups: readonly TaskGroup[]
  activeTabId: string | null
  activeGroupId?: string
  layout: Record<string, unknown>
}): CanvasSearch {
  const { activeGroupId, activeTabId, groups, layout, projectId, tabs } = workspace
  const show = (tabId: string | undefined) => canvasSearchForTask(projectId, tabs, tabId)
  if (workspaceSidebarSectionOf(layout) === 'files') return show(undefined)
  if (activeTabId !== null && findTask(tabs, activeTabId)) return show(activeTabId)
  if (activeTabId === null && !activeGroupId) return show(undefined)
  const own = groups.filter(group => belongsToProject(group, projectId))
  const active = findTaskGroup(own, activeGroupId)
  const members = [...(active ? [active] : []), ...own].flatMap(group => group.tabIds)
  const shown =
    members.find(id => findTask(tabs, id)) ?? (tabs.find(tab => tab.kind === 'canvas') ?? tabs[0])?.id
  return show(shown)
}

export function workspaceSidebarSectionOf(
  layout: Record<string, unknown> | undefined,
): SidebarSection | undefined {
  const section = layout?.workspaceSidebarSection
  return section === 'files' || section === 'tasks' ? section : undefined
}

export function withWorkspaceSidebarSection(
  layout: Record<string, unknown> | undefined,
  section: SidebarSection,
): Record<string, unknown> {
  return { ...layout, workspaceSidebarSection: section }
}
