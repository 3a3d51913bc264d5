/*
 * Request handlers that preview, copy and save the user's files and the project's pictures. Input
 * is checked by its schema before a handler runs, and much of the work is then handed to the file
 * and project modules. Stored pictures go through `imageAsset`, which looks a reference up in the
 * current workspace and refuses what is not an image. Saving goes through `chooseTarget`, so the
 * user picks the destination before a byte is written, and the result tells the page whether a
 * file was saved. Copied pictures end in `copyImage`, which puts them on the clipboard as PNG.
 */
import { copyFile, readFile, stat } from 'node:fs/promises'
import path from 'node:path'
import { type BrowserWindow, ClipboardItem, clipboard, dialog, type NativeImage, nativeImage } from 'electron'
import { z } from 'zod'
import { ASSET_URL_PREFIX } from '../../../shared/document/index.ts'
import { fileExtension } from '../../../shared/file-types.ts'
import { ASSET_ID_PATTERN, MAX_ASSET_BYTES } from '../../../shared/workspace-record.ts'
import { writeFileAtomically } from '../../base/atomic-write.ts'
import { fileVersion } from '../../base/file-version.ts'
import { mediaTypeForExtension } from '../../base/media-types.ts'
import { UserError } from '../../base/user-error.ts'
import { resolveWorkspaceEntryPath } from '../../base/workspace-paths.ts'
import { closeDesignedPage, openDesignedPage } from '../../files/designed-pages.ts'
import {
  registerDocumentMediaPreview,
  registerFilePreview,
  resolveDocumentMedia,
  resolvePreviewDownloadSource,
} from '../../files/file-previews.ts'
import { readPictureSizes } from '../../files/picture-sizes.ts'
import { offerToPage } from '../../files/text-offers.ts'
import { captureVisualization } from '../../files/visualization-capture.ts'
import { findVisualization, openVisualization } from '../../files/visualizations.ts'
import { readWebPdf } from '../../files/web-pdf.ts'
import type { StoredAsset } from '../../project/asset-store.ts'
import { readCurrentWorkspaceRoot } from '../../project/current-workspace.ts'
import { projectStore } from '../../project/project-store.ts'
import { appFiles } from '../../windows/app-page.ts'
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'

/**
 * Checks only that the path is not empty. Where it may lead is decided later, for instance by
 * `resolveWorkspaceEntryPath` against the current root.
 */
const filePath = z.string().min(1)
const longPath = z.string().min(1).max(4096)
const previewUrl = z.string().min(1).max(256)
/**
 * A malformed reference is refused before any handler asks the store for it.
 */
const assetRef = z.string().regex(ASSET_ID_PATTERN)
/**
 * Trimmed before it is measured, so a name of blanks only is refused as empty.
 */
const suggestedName = z.string().trim().min(1).max(255)

/**
 * Adds the window to a handler's context. The save procedures need it as the parent of their
 * dialog.
 */
const windowProcedure = rpcProcedureBuilder.use(IPC_CONTEXT.mainWindowContext)

/** What the page shows of the user's files and the project's pictures, and how they leave the application again. */
export const previewProcedures = {
  getVisualizationPreview: windowProcedure
    .input(z.object({ filePath: longPath, workspacePath: longPath }))
    .handler(async ({ input }) => ({ url: await openVisualization(input.filePath, input.workspacePath) })),

  copyVisualizationPreviewCode: windowProcedure
    .input(z.object({ url: previewUrl }))
    .handler(async ({ input }) => clipboard.writeText((await findVisualization(input.url)).html)),

  copyVisualizationPreviewImage: windowProcedure
    .input(
      z.object({
        size: z.object({ height: z.int().min(200).max(16_384), width: z.int().min(200).max(1200) }),
        url: previewUrl,
      }),
    )
    .handler(async ({ input }) => {
      // The result is not used, but the wait matters: if the lookup fails, the call ends here,
      // before anything is captured or the clipboard is changed.
      await findVisualization(input.url)
      await copyImage(await captureVisualization(input.url, input.size, appFiles().closedPageScript))
    }),

  /** Gives a page that an agent has designed an address. It is kept until `closeDesignedPage`. */
  openDesignedPage: windowProcedure
    .input(z.object({ html: z.string() }))
    .handler(async ({ input }) => ({ url: await openDesignedPage(input.html) })),

  closeDesignedPage: windowProcedure
    .input(z.object({ url: previewUrl }))
    .handler(({ input }) => closeDesignedPage(input.url)),

  /** A picture of a designed page as it is at first, for pictures of its canvas. */
  captureDesignedPage: windowProcedure
    .input(
      z.object({
        html: z.string(),
        size: z.object({ height: z.int().min(1).max(8192), width: z.int().min(1).max(8192) }),
      }),
    )
    .handler(async ({ input }) => {
      // The page is opened just for this capture, so its address never leaves the handler. The
      // caller gets the picture itself as a data URL, which stays usable after the page is closed.
      const url = await openDesignedPage(input.html)
      try {
        return { url: (await captureVisualization(url, input.size, appFiles().closedPageScript)).toDataURL() }
      } finally {
        // Runs when the capture fails too; otherwise each failed capture would leave its page
        // open.
        closeDesignedPage(url)
      }
    }),

  getWorkspaceFilePreview: rpcProcedureBuilder
    .input(z.object({ filePath }))
    .handler(async ({ input }) => ({ fileUrl: await registerFilePreview(input.filePath, 'user-file') })),

  /** Another one whenever the file's content has changed; none while there is no such file. */
  getWorkspaceFileVersion: rpcProcedureBuilder
    .input(z.object({ filePath }))
    .handler(async ({ input }): Promise<{ version?: string }> => {
      // Without an open workspace there is no root to resolve against, so the answer is the same
      // empty object as for a missing file.
      const root = await readCurrentWorkspaceRoot()
      if (root === undefined) return {}
      // `allowMissing` is needed because a file that is gone is an ordinary answer here and not an
      // error.
      const { canonicalPath } = await resolveWorkspaceEntryPath(root, input.filePath, { allowMissing: true })
      const version = await fileVersion(canonicalPath)
      return version === 'none' ? {} : { version }
    }),

  getWorkspaceDocumentMediaPreview: rpcProcedureBuilder
    .input(z.object({ documentFilePath: filePath, mediaUrl: z.string().min(1) }))
    .handler(async ({ input }) => ({
      fileUrl: await registerDocumentMediaPreview(input.documentFilePath, input.mediaUrl),
    })),

  /** Of pictures that a document names, in their order; null where it can't be told. */
  readDocumentPictureSizes: rpcProcedureBuilder
    .input(
      z.object({
        documentFilePath: filePath.optional(),
        mediaUrls: z.array(z.string().min(1)),
      }),
    )
    .handler(({ input: { documentFilePath, mediaUrls } }) =>
      readPictureSizes(
        mediaUrls.map(url => async () => {
          // Pictures come from two places. An address with the asset prefix is cut down to its
          // reference and looked up in the project, so it needs no document. Any other address is
          // resolved against the document that names it, and fails when no document was given.
          // Each lookup is passed on as a function, so it runs only when `readPictureSizes` calls
          // it.
          if (url.startsWith(ASSET_URL_PREFIX))
            return (await imageAsset(url.slice(ASSET_URL_PREFIX.length))).filePath
          if (!documentFilePath) throw new UserError('The media file is unavailable.')
          return resolveDocumentMedia(documentFilePath, url)
        }),
      ),
    ),

  readWebPdf: rpcProcedureBuilder.input(z.object({ url: z.url() })).handler(async ({ input }) => ({
    fileUrl: offerToPage(await readWebPdf(input.url), 'application/pdf'),
  })),

  saveWorkspacePreviewFile: windowProcedure
    .input(z.object({ fileUrl: z.string().min(1), suggestedName: z.string().min(1) }))
    .handler(async ({ context, input }) =>
      saveCopy(context.window, await resolvePreviewDownloadSource(input.fileUrl), input.suggestedName),
    ),

  saveWorkspaceImageAsset: windowProcedure
    .input(z.object({ assetRef, suggestedName }))
    .handler(async ({ context, input }) =>
      saveCopy(context.window, (await imageAsset(input.assetRef)).filePath, input.suggestedName),
    ),

  /** A file that lies in a table itself. */
  saveAttachment: windowProcedure
    .input(z.object({ data: z.base64(), suggestedName }))
    .handler(async ({ context, input }) => {
      // The dialog comes before the decoding, so cancelling costs nothing and returns false with
      // no file written.
      const target = await chooseTarget(context.window, input.suggestedName, 'Download file')
      if (target !== undefined) await writeFileAtomically(target, Buffer.from(input.data, 'base64'))
      return target !== undefined
    }),

  copyWorkspaceImageAsset: rpcProcedureBuilder.input(z.object({ assetRef })).handler(async ({ input }) => {
    // Electron gives back an empty image, not an error, when it can't read or decode the file.
    // Without the check below, an empty picture would replace what the clipboard held.
    const image = nativeImage.createFromPath((await imageAsset(input.assetRef)).filePath)
    if (image.isEmpty()) throw new UserError('This image format cannot be copied.')
    await copyImage(image)
  }),

  readWorkspaceImageAsset: rpcProcedureBuilder.input(z.object({ assetRef })).handler(async ({ input }) => {
    const asset = await imageAsset(input.assetRef)
    // The size is taken from the file's metadata, so an oversized picture is refused before it is
    // loaded into memory. A file of exactly `MAX_ASSET_BYTES` still passes.
    if ((await stat(asset.filePath)).size > MAX_ASSET_BYTES)
      throw new UserError('This image is too large to attach to chat.')
    return new Blob([await readFile(asset.filePath)], { type: asset.mimeType })
  }),
}

/**
 * Encodes as PNG whatever format the picture was read from, so the type given to the clipboard
 * always fits the bytes.
 */
function copyImage(image: NativeImage): Promise<void> {
  const picture = new Blob([new Uint8Array(image.toPNG())], { type: 'image/png' })
  return clipboard.write([new ClipboardItem({ 'image/png': picture })])
}

/** False when the user cancels. */
async function saveCopy(window: BrowserWindow, source: string, suggestedName: string): Promise<boolean> {
  // The extension comes from the source and is added only when the suggested name doesn't end in
  // one of 1 to 8 word characters. For a source `a1.png`, "Red fox" becomes "Red fox.png", while
  // "fox.jpg" stays as it is. The content is copied unchanged in both cases.
  const extension = path.extname(source)
  // What a picture shows may stand in place of its name.
  const name = /\.\w{1,8}$/.test(suggestedName) ? suggestedName : `${suggestedName}${extension}`
  // Judged by the final name, so an extension that was just added counts. An unknown extension
  // gives undefined and so the plain file title.
  const isImage = mediaTypeForExtension(fileExtension(name))?.startsWith('image/')
  const target = await chooseTarget(window, name, isImage ? 'Download image' : 'Download file')
  if (target !== undefined) await copyFile(source, target)
  return target !== undefined
}

/**
 * Asks where to save and returns undefined when the user cancels or no path comes back. Only the
 * last part of the suggested name is offered, so "a/b.png" is shown as "b.png" and can't preselect
 * another folder.
 */
async function chooseTarget(
  window: BrowserWindow,
  suggestedName: string,
  title: string,
): Promise<string | undefined> {
  const { canceled, filePath } = await dialog.showSaveDialog(window, {
    defaultPath: path.basename(suggestedName),
    properties: ['createDirectory'],
    title,
  })
  return canceled || !filePath ? undefined : filePath
}

/**
 * Looks a reference up in the current workspace. No open workspace, an unknown reference, a
 * missing media type and a type other than an image all end in the same error, so callers can use
 * the result without further checks.
 */
async function imageAsset(ref: string): Promise<StoredAsset> {
  const root = await readCurrentWorkspaceRoot()
  const asset = root === undefined ? null : await projectStore().resolveWorkspaceAsset(root, ref)
  if (!asset?.mimeType?.toLowerCase().startsWith('image/'))
    throw new UserError('The generated image is no longer available.')
  return asset
}
