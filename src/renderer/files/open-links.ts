import { lastPathSegment } from '../../shared/file-paths.ts'
import {
  groupOrderNodeId,
  resolveTaskSidebarOrder,
  withTaskSidebarOrder,
  zoneOf,
} from '../../shared/tasks/sidebar-order.ts'
import { findTaskGroup } from '../../shared/tasks/task-groups.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import { newTaskGroup } from '../../shared/tasks/task-placement.ts'
import type { ImportFileDialogResult } from '../../shared/window-records.ts'
import { createWorkspaceTab, openFileAsTask, transformLauncherTab } from '../tasks/create-task.ts'
import { selectTask } from '../tasks/show-task.ts'
import { searchTabTitle, searchUrlsForQuery } from '../tasks/web-search-sources.ts'
import {
  getWorkspace,
  getWorkspaceOf,
  setGroupExpanded,
  updateWorkspace,
} from '../workspace/workspace-store.ts'
import { importStagedFiles } from './import-dropped-files.ts'

/** Opens several things at once as Tasks: the results of a web search, and imported files. */

const QUERY_IN_TITLE = 48

/**
 * Searches the web. One source fills the start page that asked, or a new Task; several open side by side in a group
 * of their own.
 */
export async function openWebSearch({
  query,
  sourceIds,
  tabId,
}: {
  query: string
  sourceIds: readonly string[]
  tabId?: string
}): Promise<void> {
  const workspace = getWorkspace()
  const pages = searchUrlsForQuery(query, sourceIds)
  const [first] = pages
  if (!workspace || !first) return
  const { projectId } = workspace
  const text = query.trim().replace(/\s+/g, ' ').slice(0, QUERY_IN_TITLE)
  const launcher = findTask(workspace.tabs, tabId)?.kind === 'new-tab' ? tabId : undefined
  const openFirst = async (groupId?: string) => {
    const title = `${first.label}: ${text}`
    if (launcher === undefined) {
      return (await createWorkspaceTab('browser', groupId, { activate: false, title, url: first.url }))?.id
    }
    await transformLauncherTab(launcher, 'browser', { title, url: first.url })
    return launcher
  }
  if (pages.length === 1) {
    const id = await openFirst()
    if (id) selectTask(id)
    return
  }

  const tabIds = launcher === undefined ? [] : [launcher]
  const group = newTaskGroup(workspace.groups, { projectId, tabIds, title: searchTabTitle(query) })
  updateWorkspace(projectId, space => {
    const order = resolveTaskSidebarOrder(space)
    const regular = [groupOrderNodeId(group.id), ...order.regular]
    const left = space.groups.map(other => ({
      ...other,
      tabIds: other.tabIds.filter(id => !tabIds.includes(id)),
    }))
    return { groups: [group, ...left], layout: withTaskSidebarOrder(space.layout, { ...order, regular }) }
  })
  setGroupExpanded(projectId, group.id, true)
  const id = await openFirst(group.id)
  for (const { label, url } of pages.slice(1)) {
    await createWorkspaceTab('browser', group.id, { activate: false, title: `${label}: ${text}`, url })
  }
  if (id) selectTask(id)
}

/** Opens what was chosen in the import window. The last file is shown. */
export async function openImportedFiles(result: ImportFileDialogResult): Promise<void> {
  if (result.kind === 'external') {
    const { groupId, projectId, selectionToken } = result
    const group = findTaskGroup(getWorkspaceOf(projectId)?.groups, groupId)
    const top = { targetIndex: 0, targetZone: 'regular' } as const
    const target = group ? { targetGroupId: group.id, targetZone: zoneOf(group) } : top
    await importStagedFiles({ projectId, selectionToken }, target)
    return
  }
  for (const filePath of result.filePaths) {
    if (!getWorkspaceOf(result.projectId)) return
    const file = { name: lastPathSegment(filePath), path: filePath }
    await openFileAsTask({ background: filePath !== result.filePaths.at(-1), file, groupId: result.groupId })
  }
}

/** Shows the import window, for a group or for the project. */
export async function openImportFileDialog(group?: { id: string; title: string }): Promise<void> {
  const projectId = getWorkspace()?.projectId
  if (projectId === undefined) return
  const request = group ? { groupId: group.id, groupTitle: group.title, projectId } : { projectId }
  await window.browser.openImportFileDialog(request)
}
