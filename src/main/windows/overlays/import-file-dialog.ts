/*
 * Runs the modal dialog for importing files. It keeps one request of the main window and turns the
 * page's choice into a result for it: workspace files go on as paths, dropped files are staged
 * first and go on as a token. The request object itself identifies an opening, so after waiting
 * the code compares it with `current` to see whether it still counts.
 */
import { IPC_CHANNELS } from '../../../shared/ipc-channels.ts'
import {
  dialogHeightSchema,
  type ImportFileDialogRequest,
  type ImportFileDialogResult,
  importFileDialogChoiceSchema,
  importFileDialogRequestSchema,
} from '../../../shared/window-records.ts'
import { stageDroppedFiles } from '../../files/staged-files.ts'
import { answerRequest, pushToWindow } from '../window-messages.ts'
import { fitHeight, mainWindow, OverlayWindow, TRANSPARENT } from './overlay-window.ts'

/**
 * Both the height at creation and the least that a resize by the page can bring.
 */
const LEAST_HEIGHT = 464

let current: ImportFileDialogRequest | undefined

export const importFileDialog: OverlayWindow = new OverlayWindow({
  view: 'native-import-file-dialog',
  look: () => ({
    ...TRANSPARENT,
    title: 'Import file',
    modal: true,
    useContentSize: true,
    width: 600,
    height: LEAST_HEIGHT,
  }),
  cancel: () => close(),
  gone: () => close(),
})

/**
 * The main window isn't told of a close; it only hears of a completed choice.
 */
function close(): void {
  current = undefined
  importFileDialog.push(IPC_CHANNELS.IMPORT_FILE_DIALOG_REQUEST, null)
  importFileDialog.hide()
}

/** Files of the current workspace, by their real place in it; whatever lies elsewhere is left out. */
async function filesInWorkspace(filePaths: unknown[]): Promise<string[]> {
  const [{ readCurrentWorkspaceRoot }, { resolveWorkspaceEntryPath }] = await Promise.all([
    import('../../project/current-workspace.ts'),
    import('../../base/workspace-paths.ts'),
  ])
  const root = await readCurrentWorkspaceRoot()
  // Without a workspace no path can lie inside one.
  if (root === undefined) return []
  // Each path succeeds or fails by itself: if the second of three can't be resolved, the first and
  // third are still returned, in their order.
  const resolved = await Promise.allSettled(
    filePaths
      .filter(filePath => typeof filePath === 'string')
      .map(async filePath => (await resolveWorkspaceEntryPath(root, filePath)).resolvedPath),
  )
  return resolved.flatMap(result => (result.status === 'fulfilled' ? [result.value] : []))
}

export function registerImportFileDialogMessages(): void {
  const fromDialog = importFileDialog.current
  answerRequest(
    IPC_CHANNELS.IMPORT_FILE_DIALOG_OPEN,
    { from: mainWindow, payload: importFileDialogRequestSchema },
    async request => {
      // A visible dialog is only brought to the front. It keeps its request, and the new one is
      // dropped.
      if (importFileDialog.isVisible()) {
        importFileDialog.show()
        return
      }
      // Set before waiting, so a page that asks for its request while it loads already gets this
      // one.
      current = request
      const window = await importFileDialog.ready()
      // Closed meanwhile, or replaced by a later request, which then shows the window itself.
      if (!window || current !== request) return
      importFileDialog.push(IPC_CHANNELS.IMPORT_FILE_DIALOG_REQUEST, request)
      importFileDialog.showCentred()
    },
  )
  answerRequest(
    IPC_CHANNELS.IMPORT_FILE_DIALOG_GET_REQUEST,
    { from: fromDialog, refuse: () => null },
    () => current ?? null,
  )
  answerRequest(
    IPC_CHANNELS.IMPORT_FILE_DIALOG_COMPLETE,
    { from: fromDialog, payload: importFileDialogChoiceSchema },
    async choice => {
      // Held on to, because `current` may change during the waits below.
      const request = current
      if (!request) return
      const { projectId, groupId } = request
      const target = { projectId, ...(groupId === undefined ? {} : { groupId }) }
      let result: ImportFileDialogResult
      if (choice.kind === 'workspace-file') {
        const filePaths = await filesInWorkspace(choice.filePaths)
        // None of the chosen files lies in the workspace: nothing is sent and the dialog stays
        // open.
        if (filePaths.length === 0) return
        result = { ...target, kind: choice.kind, filePaths }
      } else {
        // A file that can't be opened rejects the page's call, which then says so in the dialog.
        result = {
          ...target,
          kind: choice.kind,
          selectionToken: await stageDroppedFiles(choice.files, projectId),
        }
      }
      // The user may have closed the dialog, or asked anew, while the files were looked up.
      if (current !== request) return
      // Closed first, so the main window has the keyboard back when the result arrives.
      close()
      pushToWindow(mainWindow(), IPC_CHANNELS.IMPORT_FILE_DIALOG_COMPLETE, result)
    },
  )
  answerRequest(
    IPC_CHANNELS.IMPORT_FILE_DIALOG_RESIZE,
    { from: fromDialog, payload: dialogHeightSchema },
    height => {
      const window = fromDialog()
      if (window) fitHeight(window, height, LEAST_HEIGHT)
    },
  )
  answerRequest(IPC_CHANNELS.IMPORT_FILE_DIALOG_CLOSE, { from: fromDialog }, close)
}
