/*
 * Shows one image over the main window and saves it to disk on request. Each opening takes a new
 * number, and the window appears only once the page reports that number as drawn. Closing raises
 * the number too, so whatever still runs under an earlier one finds itself outdated. `current` is
 * the source on show or being drawn, and downloads work from it.
 */
import { readFile, stat } from 'node:fs/promises'
import { type BrowserWindow, dialog } from 'electron'
import { z } from 'zod'
import { IPC_CHANNELS } from '../../../shared/ipc-channels.ts'
import {
  IMAGE_PREVIEW_MAX_BYTES,
  type ImagePreviewDownload,
  type ImagePreviewSource,
  imagePreviewDownloadSchema,
  imagePreviewSourceSchema,
} from '../../../shared/window-records.ts'
import { writeFileAtomically } from '../../base/atomic-write.ts'
import { UserError } from '../../base/user-error.ts'
import { answerRequest, pushToWindow, receiveMessage } from '../window-messages.ts'
import { imageDownloadName } from './download-name.ts'
import { coverMainWindow, FLOATING, mainWindow, OverlayWindow } from './overlay-window.ts'
import { PageAnswers, PageSignal } from './page-answers.ts'

let lastRequest = 0
let current: ImagePreviewSource | undefined
/** Losing the focus closes the preview, except while its own save dialog has it. */
let saving = false
const contentReady = new PageSignal()
const rendered = new PageAnswers<true>()

export const imagePreview: OverlayWindow = new OverlayWindow({
  view: 'native-image-preview',
  look: () => ({ ...FLOATING, hasShadow: false }),
  created: (window: BrowserWindow) => {
    window.on('blur', () => {
      // Replacing an image hides the window first, which is no close.
      if (!saving && imagePreview.isVisible()) close()
    })
    coverMainWindow(window)
  },
  cancel: () => close(),
  gone: () => {
    contentReady.reset()
    // Lets go of an opening that still waits, and tells the main window if an image was current.
    close()
  },
})

function close(): void {
  // An opening that waits for its drawing must not show the window after this.
  lastRequest++
  rendered.release()
  const closed = current
  current = undefined
  imagePreview.push(IPC_CHANNELS.IMAGE_PREVIEW_RESET)
  imagePreview.hide()
  // Told only if there was an image, so closing again stays silent.
  if (closed) pushToWindow(mainWindow(), IPC_CHANNELS.IMAGE_PREVIEW_CLOSE, closed.kind)
}

async function open(source: ImagePreviewSource): Promise<void> {
  const window = await imagePreview.ready()
  if (!window || !(await contentReady.given()) || window.isDestroyed()) return
  // An earlier opening that still waits for its drawing ends here without showing anything.
  rendered.release()
  const requestId = ++lastRequest
  // The former image must not stay in view while the new one is drawn.
  imagePreview.hide()
  current = source
  // Registered before the push, so that the page's report can't come too early.
  const drawn = rendered.for(requestId)
  imagePreview.push(IPC_CHANNELS.IMAGE_PREVIEW_OPEN, { request: source, requestId })
  if ((await drawn) && requestId === lastRequest) imagePreview.show()
}

async function download(action: ImagePreviewDownload): Promise<boolean> {
  const window = imagePreview.current()
  const source = current
  // The page names the request that its bytes belong to. Once another image has been opened, they
  // would be saved under the wrong source's name.
  if (!window || !source || action.requestId !== lastRequest) {
    throw new UserError('The image preview is no longer available.')
  }
  // The file on disk is preferred to the bytes that the page sent. An asset that can't be found or
  // is too large fails the download instead of falling back to them.
  const image = (await readAssetImage(source.url)) ?? action
  if (!image.bytes) throw new UserError('The image data is unavailable.')
  if (image.bytes.byteLength === 0 || image.bytes.byteLength > IMAGE_PREVIEW_MAX_BYTES) {
    throw new UserError('The image data is unavailable or too large.')
  }
  // Set before the save dialog takes the focus, and cleared even when writing fails; left on, it
  // would stop the preview from closing on blur.
  saving = true
  try {
    const { canceled, filePath } = await dialog.showSaveDialog(window, {
      title: 'Download image',
      defaultPath: imageDownloadName(source.filename, image.mediaType),
      properties: ['createDirectory'],
    })
    // False means that the user cancelled; failures are thrown.
    if (canceled || !filePath) return false
    await writeFileAtomically(filePath, image.bytes)
    return true
  } finally {
    saving = false
  }
}

/** The original of a project's asset, which may be better than what the page was shown. Nothing for other images. */
async function readAssetImage(url: string): Promise<{ bytes: Uint8Array; mediaType?: string } | undefined> {
  // An address ending in 'preview/a1/photo.png' gives the id 'a1'. More or fewer parts after
  // 'preview' make it no asset.
  const assetId = /^corvana-asset:\/\/preview\/([^/]+)\/[^/]+$/.exec(url)?.[1]
  if (assetId === undefined) return undefined
  const [{ readCurrentWorkspaceRoot }, { projectStore }] = await Promise.all([
    import('../../project/current-workspace.ts'),
    import('../../project/project-store.ts'),
  ])
  const workspace = await readCurrentWorkspaceRoot()
  // Without a current workspace there is no asset either, and the error below follows.
  const asset = workspace && (await projectStore().resolveWorkspaceAsset(workspace, assetId))
  if (!asset) throw new UserError('The image asset is unavailable.')
  // Checked before reading, so that an oversized file is never loaded into memory.
  if ((await stat(asset.filePath)).size > IMAGE_PREVIEW_MAX_BYTES) {
    throw new UserError('The image asset is too large.')
  }
  return { bytes: await readFile(asset.filePath), mediaType: asset.mimeType }
}

export function registerImagePreviewMessages(): void {
  const fromPreview = imagePreview.current
  receiveMessage(IPC_CHANNELS.IMAGE_PREVIEW_CONTENT_READY, { from: fromPreview }, () => contentReady.give())
  receiveMessage(IPC_CHANNELS.IMAGE_PREVIEW_RENDERED, { from: fromPreview, payload: z.int() }, requestId =>
    rendered.answer(requestId, true),
  )
  answerRequest(
    IPC_CHANNELS.IMAGE_PREVIEW_OPEN,
    { from: mainWindow, payload: imagePreviewSourceSchema },
    open,
  )
  answerRequest(IPC_CHANNELS.IMAGE_PREVIEW_CLOSE, { from: fromPreview }, close)
  answerRequest(
    IPC_CHANNELS.IMAGE_PREVIEW_ACTION,
    {
      from: fromPreview,
      payload: imagePreviewDownloadSchema,
      refuse: () => {
        throw new UserError('The image data is unavailable or too large.')
      },
    },
    download,
  )
}
