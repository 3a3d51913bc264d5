import { type BrowserWindow, dialog } from 'electron'
import { z } from 'zod'
import { fileNameWithTypeExtension } from '../../../shared/entry-names.ts'
import { IPC_CHANNELS } from '../../../shared/ipc-channels.ts'
import {
  dialogHeightSchema,
  type SaveToFilesRequest,
  saveToFilesRequestSchema,
} from '../../../shared/window-records.ts'
import { answerRequest, pushToWindow } from '../window-messages.ts'
import { fitHeight, mainWindow, OverlayWindow, TRANSPARENT } from './overlay-window.ts'
import { PageSignal } from './page-answers.ts'

const LEAST_HEIGHT = 492
const DRAWING_LIMIT_MS = 1_000

let current: SaveToFilesRequest | undefined
/** The page has drawn the request that it was sent last. */
const drawn = new PageSignal()

export const saveToFilesDialog: OverlayWindow = new OverlayWindow({
  view: 'native-save-to-files-dialog',
  look: () => ({
    ...TRANSPARENT,
    title: 'Save to Files',
    modal: true,
    useContentSize: true,
    width: 600,
    height: LEAST_HEIGHT,
  }),
  cancel: () => close(),
  gone: () => {
    drawn.reset()
    close()
  },
})

function close(): void {
  current = undefined
  saveToFilesDialog.push(IPC_CHANNELS.SAVE_TO_FILES_DIALOG_REQUEST, null)
  saveToFilesDialog.hide()
}

function complete({ projectId, tabId }: SaveToFilesRequest, filePath: string): void {
  close()
  pushToWindow(mainWindow(), IPC_CHANNELS.SAVE_TO_FILES_DIALOG_COMPLETE, { filePath, projectId, tabId })
}

async function saveOutside(window: BrowserWindow, name: string): Promise<void> {
  const request = current
  if (!request || request.fileType === 'session-asset') return
  const defaultPath = fileNameWithTypeExtension(request.fileType, name)
  const extension = defaultPath.slice(defaultPath.lastIndexOf('.') + 1)
  const { canceled, filePath } = await dialog.showSaveDialog(window, {
    title: 'Save to Another Location',
    defaultPath,
    filters: [{ name: `${extension.toUpperCase()} files`, extensions: [extension] }],
    properties: ['createDirectory'],
  })
  if (canceled || !filePath) {
    if (!window.isDestroyed()) window.focus()
    return
  }
  const { saveSessionDraftTo } = await import('../../files/session-drafts.ts')
  const saved = await saveSessionDraftTo(filePath, request)
  if (current === request) complete(request, saved.filePath)
}

export function registerSaveToFilesDialogMessages(): void {
  const fromDialog = saveToFilesDialog.current
  answerRequest(
    IPC_CHANNELS.SAVE_TO_FILES_DIALOG_OPEN,
    { from: mainWindow, payload: saveToFilesRequestSchema },
    async request => {
      if (saveToFilesDialog.isVisible()) {
        saveToFilesDialog.show()
        return
      }
      current = request
      const window = await saveToFilesDialog.ready()
      if (!window || current !== request) return
      drawn.reset()
      saveToFilesDialog.push(IPC_CHANNELS.SAVE_TO_FILES_DIALOG_REQUEST, request)
      await drawn.given(DRAWING_LIMIT_MS)
      if (current === request) saveToFilesDialog.showCentred()
    },
  )
  answerRequest(
    IPC_CHANNELS.SAVE_TO_FILES_DIALOG_GET_REQUEST,
    { from: fromDialog, refuse: () => null },
    () => current ?? null,
  )
  answerRequest(
    IPC_CHANNELS.SAVE_TO_FILES_DIALOG_COMPLETE,
    { from: fromDialog, payload: z.object({ filePath: z.string().min(1) }) },
    ({ filePath }) => {
      if (current) complete(current, filePath)
    },
  )
  answerRequest(
    IPC_CHANNELS.SAVE_TO_FILES_DIALOG_SAVE_OUTSIDE,
    { from: fromDialog, payload: z.object({ name: z.string() }) },
    async ({ name }) => {
      const window = fromDialog()
      if (window) await saveOutside(window, name)
    },
  )
  answerRequest(
    IPC_CHANNELS.SAVE_TO_FILES_DIALOG_RESIZE,
    { from: fromDialog, payload: dialogHeightSchema },
    height => {
      const window = fromDialog()
      if (window) fitHeight(window, height, LEAST_HEIGHT)
      drawn.give()
    },
  )
  answerRequest(IPC_CHANNELS.SAVE_TO_FILES_DIALOG_CLOSE, { from: fromDialog }, close)
}
