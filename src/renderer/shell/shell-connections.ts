import { disposeAll } from '../../shared/disposers.ts'
import { lastPathSegment, resolvePath } from '../../shared/file-paths.ts'
import { canOpenFile } from '../../shared/file-types.ts'
import { parseTabUrl, webHostName } from '../../shared/tasks/browser-address.ts'
import { isCreatableKind } from '../../shared/tasks/task-kinds.ts'
import {
  applyBrowserPageMetadata,
  findTask,
  renameTask,
  sameRecords,
  setTerminalTaskLayout,
  setTerminalTaskStatus,
} from '../../shared/tasks/task-model.ts'
import { isTerminalLayout } from '../../shared/terminal-layout.ts'
import { closedDraftKey, type WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { awaitChange, endLoan, takeBackKeys, turnKeyboard } from '../base/keyboard.ts'
import { logFailure } from '../base/log-failure.ts'
import { onWindowEvent, type WindowEventName, type WindowEvents } from '../base/window-events.ts'
import { followWebPages } from '../browser/index.ts'
import { toast } from '../controls/toast.tsx'
import { deleteWorkspaceFile } from '../files/delete-file.ts'
import { openImportedFiles, openImportFileDialog, openWebSearch } from '../files/open-links.ts'
import { followProjectFiles } from '../files/project-files.ts'
import { renameTarget } from '../files/rename-target.ts'
import { connectSaveToFiles } from '../files/save-to-files.ts'
import { finishBeforeLeaving } from '../files/shown-files.ts'
import { connectTaskSearch } from '../files/task-search.ts'
import { followSchedules } from '../schedules/index.ts'
import { restoreArchivedAgentTask } from '../tasks/archive-tasks.ts'
import { closeTask, requestClose } from '../tasks/close-task.ts'
import {
  createWorkspaceTab,
  duplicateTask,
  openFileAsTask,
  transformLauncherTab,
} from '../tasks/create-task.ts'
import { followOthers } from '../tasks/follow-others.ts'
import { followGroupNames } from '../tasks/group-naming.ts'
import { createTaskGroup, setTaskPinned } from '../tasks/group-tasks.ts'
import { connectNewTaskList } from '../tasks/new-task-list.ts'
import { dropDraft, reopenDraft, restorableDrafts } from '../tasks/reopen-task.ts'
import { endAbandonedTerminals } from '../tasks/running-terminals.ts'
import { openFilePreview, revealTask } from '../tasks/show-task.ts'
import { followAgentStatuses } from '../workspace/agent-statuses.ts'
import { saveBeforeLeaving } from '../workspace/leaving.ts'
import { openCreatedWorkspace } from '../workspace/open-project.ts'
import { guardUnsavedWorkspace, unsavedWorkspace, workspaceSaved } from '../workspace/workspace-saving.ts'
import {
  getWorkspace,
  getWorkspaceOf,
  notedWorkspace,
  subscribeWorkspace,
  takeOverRecord,
  updateWorkspace,
} from '../workspace/workspace-store.ts'
import { runShortcut } from './shortcuts.ts'

/** What other parts of the window, its menus and its keyboard ask of the workspace. */

/** Takes over what a surface reports about its Task. Most of it is known already, and needs no saving. */
function updateTabs(
  change: (tabs: WorkspaceTab[]) => WorkspaceTab[],
  changes?: Parameters<typeof updateWorkspace>[2],
): void {
  const workspace = getWorkspace()
  const tabs = workspace && change(workspace.tabs)
  if (!tabs || sameRecords(tabs, workspace.tabs)) return
  updateWorkspace(workspace.projectId, () => ({ tabs }), changes)
}

const EVENT_HANDLERS: { [Name in WindowEventName]?: (detail: WindowEvents[Name]) => void } = {
  'corvana:workspace-new-task-resource-create': ({ agentDriverId, agentInitialPrompt, kind, ...given }) => {
    if (!isCreatableKind(kind)) return
    const { initialTabData, title, url } = given
    const isBlank = !agentInitialPrompt && initialTabData === undefined && !title && !url
    const prompt = agentInitialPrompt ? { agentDriverId: agentDriverId ?? 'codex', agentInitialPrompt } : {}
    const options = { ...given, ...prompt, renameAfterCreate: isBlank, source: 'task' as const }
    logFailure('Failed to create the workspace resource.', createWorkspaceTab(kind, undefined, options))
  },
  'corvana:workspace-tab-transform': ({ createInGroup, groupId, kind, tabId, ...values }) => {
    if (createInGroup && groupId) {
      const options = { ...values, source: 'task' as const }
      logFailure('Failed to add a resource to the task.', createWorkspaceTab(kind, groupId, options))
    } else {
      logFailure('Failed to transform the launcher tab.', transformLauncherTab(tabId, kind, values))
    }
  },
  'corvana:workspace-create-group': () => {
    logFailure('Failed to create task group.', createTaskGroup())
  },
  'corvana:workspace-create-research-group': search => {
    logFailure('Failed to open the web search.', openWebSearch(search))
  },
  'corvana:workspace-import-file': () => {
    logFailure('Failed to open the import dialog.', openImportFileDialog())
  },
  'corvana:workspace-document-link-open': ({ url }) => {
    // Until the page tells its own.
    const title = webHostName(url)
    const options = { inheritActiveTaskPlacement: true, source: 'link' as const, title, url }
    logFailure(
      'Failed to open a document link in a workspace tab.',
      createWorkspaceTab('browser', undefined, options),
    )
  },
  'corvana:workspace-open-task': ({ tabId }) => revealTask(tabId),
  'corvana:workspace-tab-title-change': ({ tabId, title }) =>
    updateTabs(tabs => renameTask(tabs, tabId, title)),
  'corvana:workspace-tab-header-action': ({ action, filePath, tabId, title }) => {
    if (action === 'pin') pinShown(tabId, filePath)
    else if (action === 'duplicate') void duplicateShownTask(tabId)
    else if (filePath)
      logFailure('Failed to delete the document.', awaitChange(deleteWorkspaceFile(filePath, title)))
    else logFailure('Failed to close the Task.', requestClose(tabId))
  },
  'corvana:workspace-title-commit': commit => logFailure('Failed to rename.', renameTarget(commit)),
  'corvana:workspace-open-file-in-new-task': request => {
    logFailure('Failed to open the file in a new task.', turnKeyboard(openLinkedFile(request)))
  },
  'corvana:workspace-open-file': ({ filePath }) => {
    openFilePreview(filePath)
    turnKeyboard()
  },
  'corvana:workspace-add-file-to-task': request => {
    logFailure('Failed to add the file to the Tasks.', openFileAsTask({ ...request, background: true }))
  },
  'corvana:workspace-tab-browser-metadata-change': ({ tabId, url, ...page }) => {
    // A Task keeps its last web address while its view shows something else, such as an error.
    const address = parseTabUrl(url) ?? undefined
    updateTabs(tabs => applyBrowserPageMetadata(tabs, tabId, { ...page, url: address }), notedWorkspace)
  },
  'corvana:workspace-tab-status-change': ({ status, tabId }) =>
    updateTabs(tabs => setTerminalTaskStatus(tabs, tabId, status)),
  'corvana:office-path-changed': ({ filePath, projectId, tabId }) => {
    const workspace = getWorkspaceOf(projectId)
    if (!workspace) return
    // Saved under another name, in the editor: the new file is what is shown from now on.
    if (!findTask(workspace.tabs, tabId)) openFilePreview(filePath)
    else updateTabs(tabs => tabs.map(tab => (tab.id === tabId ? withFile(tab, filePath) : tab)))
  },
  'corvana:workspace-terminal-layout-change': ({ layout, tabId }) => {
    if (isTerminalLayout(layout)) updateTabs(tabs => setTerminalTaskLayout(tabs, tabId, layout))
  },
  'corvana:workspace-terminal-close-request': ({ tabId }) => {
    if (findTask(getWorkspace()?.tabs ?? [], tabId)?.kind === 'terminal') void closeTask(tabId)
  },
  'corvana:workspace-agent-archive-restore-request': ({
    archive,
    projectId,
    restorations,
    restoreConversation,
  }) => {
    if (getWorkspace()?.projectId !== projectId) return
    restorations.push(() => restoreArchivedAgentTask({ archive, projectId, restoreConversation }))
  },
  'corvana:workspace-closed-draft-archive-request': ({ action, draft, handlers, projectId }) => {
    if (getWorkspace()?.projectId !== projectId) return
    handlers.push(() => (action === 'restore' ? reopenDraft(draft) : dropDraft(draft)))
  },
  'corvana:workspace-tabs-change': ({ projectId }) => {
    logFailure('Failed to load project workspace tabs.', readAgain(projectId))
  },
}

function withFile({ sessionAsset, ...tab }: WorkspaceTab, filePath: string): WorkspaceTab {
  return { ...tab, filePath, title: lastPathSegment(filePath) }
}

/** A file that is only looked at becomes a Task by being pinned. */
function pinShown(tabId: string, filePath: string | undefined): void {
  if (filePath === undefined || findTask(getWorkspace()?.tabs ?? [], tabId)) {
    setTaskPinned(tabId, true)
    return
  }
  const file = { name: lastPathSegment(filePath), path: filePath }
  logFailure('Failed to pin the file.', openFileAsTask({ background: true, file, pinned: true }))
}

async function duplicateShownTask(tabId: string): Promise<void> {
  try {
    await duplicateTask(tabId, undefined, { activate: true })
  } catch (error) {
    console.warn('Failed to duplicate the document.', error)
    toast.error('The copy could not be made', { description: 'The original is unchanged. Please try again.' })
  }
}

/**
 * Opens a project file as a Task. A path that someone else wrote may lead anywhere, and a file may be none that opens
 * here: the main process then asks the user before it hands it to another program.
 */
async function openLinkedFile({
  file,
  inheritSourcePlacement: inheritActiveTaskPlacement,
  requireWorkspaceContainment,
}: WindowEvents['corvana:workspace-open-file-in-new-task']): Promise<void> {
  if (requireWorkspaceContainment) {
    const filePath = resolvePath(getWorkspace()?.rootPath ?? '/', file.path)
    // As the disk spells it: Tasks of one file are known by its path.
    const path = await ipc.client.workspace.isWorkspaceFilePathContained({ filePath }).then(
      answer => answer.path,
      () => undefined,
    )
    const isOwn =
      path !== undefined && canOpenFile({ fileName: file.name, fileType: file.fileType, kind: 'file' })
    if (isOwn) await openFileAsTask({ file: { ...file, path }, inheritActiveTaskPlacement })
    else await ipc.client.shell.openLocalFile({ path: filePath })
    return
  }
  await openFileAsTask({ file, inheritActiveTaskPlacement })
}

/** Someone else changed the stored record. When it can't be read, the lists that are there stay. */
async function readAgain(projectId: string): Promise<void> {
  // What waits to be saved isn't in the record yet, and would be taken back.
  await workspaceSaved()
  const before = getWorkspaceOf(projectId)
  if (!before || unsavedWorkspace(projectId)) return
  const record = await ipc.client.canvasStorage.readWorkspaceSnapshot({ projectId })
  if (record) takeOverRecord(before, record)
}

const HISTORY_MENU_LIMIT = 20

/** Keeps the History menu in step with the closed Tasks. */
function feedHistoryMenu(): () => void {
  let told: unknown
  const tell = () => {
    const closedDrafts = getWorkspace()?.closedDrafts ?? []
    if (closedDrafts === told) return
    told = closedDrafts
    const tasks = restorableDrafts({ closedDrafts }).flatMap(draft => {
      const id = closedDraftKey(draft)
      const title = draft.groupSnapshot?.title ?? draft.tab?.title
      return id ? { id, title: title?.trim() || 'Untitled' } : []
    })
    logFailure(
      'Failed to update the History menu.',
      window.browser.setWorkspaceHistory(tasks.slice(0, HISTORY_MENU_LIMIT)),
    )
  }
  tell()
  return subscribeWorkspace(tell)
}

function reopenFromMenu(id: string): void {
  const draft = getWorkspace()?.closedDrafts.find(draft => closedDraftKey(draft) === id)
  if (draft) logFailure('Failed to reopen a closed Task.', reopenDraft(draft))
}

/** Starts listening for the main window. The answered function ends it. */
export function connectWorkspaceShell(): () => void {
  const names = Object.keys(EVENT_HANDLERS) as WindowEventName[]
  const disposers = [
    ...names.map(name => onWindowEvent(name, EVENT_HANDLERS[name] as (detail: unknown) => void)),
    window.browser.onWorkspaceShortcut(runShortcut),
    window.browser.onWorkspaceHistoryRestore(reopenFromMenu),
    window.browser.onNewWorkspaceCreated(created => void openCreatedWorkspace(created)),
    window.browser.onImportFileDialogComplete(result =>
      logFailure('Failed to open the imported files.', openImportedFiles(result)),
    ),
    window.browser.onKeyboardBack(endLoan),
    window.browser.onKeysPassed(takeBackKeys),
    connectTaskSearch(),
    connectNewTaskList(),
    connectSaveToFiles(),
    followAgentStatuses(),
    followOthers(),
    followGroupNames(),
    endAbandonedTerminals(),
    followProjectFiles(),
    followSchedules(),
    guardUnsavedWorkspace(),
    finishBeforeLeaving(),
    saveBeforeLeaving(),
    feedHistoryMenu(),
    followWebPages(),
  ]
  return () => disposeAll(disposers)
}
