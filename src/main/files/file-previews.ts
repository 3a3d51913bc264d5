import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'
import path from 'node:path'
import { fileExtension } from '../../shared/file-types.ts'
import { mediaTypeForExtension } from '../base/media-types.ts'
import { UserError } from '../base/user-error.ts'
import {
  isPathInside,
  projectDataDirectoryOf,
  resolveProjectDataPath,
  resolveWorkspaceEntryPath,
} from '../base/workspace-paths.ts'
import { readCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { respondWithFileRange } from './file-range-response.ts'

/**
 * Files that pages may show. A page never names a path: it gets an address with an unguessable id, and every request
 * for it is checked against the workspace that is open then.
 */

export type PreviewAccess = 'user-file' | 'project-asset'

interface FilePreviewEntry {
  access: PreviewAccess
  contentType?: string
  /** The folder of an HTML file, from which it may load what lies beside and below it. */
  directoryPath?: string
  filePath: string
}

const HTML_HOST_PREFIX = 'html-preview-'
const PAGE_PARTS = /^(?:font\/|text\/(?:css|javascript)\b)/
const previews = new Map<string, FilePreviewEntry>()

export async function registerFilePreview(
  filePath: string,
  access: PreviewAccess,
  contentType?: string,
): Promise<string> {
  const realPath = await checkedPath(filePath, access)
  const id = randomUUID()
  const resolved = path.resolve(filePath)
  const isPage = access === 'user-file' && realPath.toLocaleLowerCase('en-US').endsWith('.html')
  previews.set(id, {
    access,
    filePath: resolved,
    ...(contentType && { contentType }),
    ...(isPage && { directoryPath: path.dirname(resolved) }),
  })
  const name = encodeURIComponent(path.basename(realPath))
  return isPage ? `corvana-file://${HTML_HOST_PREFIX}${id}/${name}` : `corvana-file://preview/${id}/${name}`
}

/** The file behind a preview address, for saving or reading it elsewhere in the main process. */
export async function resolvePreviewDownloadSource(address: string): Promise<string> {
  if (!URL.canParse(address)) throw new UserError('The image preview URL is invalid.')
  const url = new URL(address)
  if (url.protocol !== 'corvana-file:' || url.hostname !== 'preview')
    throw new UserError('Only workspace image previews can be downloaded.')
  const entry = previews.get(segmentsOf(url)[0] ?? '')
  if (!entry) throw new UserError('The image preview is no longer available.')
  return checkedPath(entry.filePath, entry.access)
}

export async function serveFilePreview(request: Request): Promise<Response> {
  const url = new URL(request.url)
  const segments = segmentsOf(url)
  const isPageHost = url.hostname.startsWith(HTML_HOST_PREFIX)
  const id = isPageHost ? url.hostname.slice(HTML_HOST_PREFIX.length) : segments[0]
  const entry = previews.get(id ?? '')
  if (!entry || (isPageHost ? !entry.directoryPath : url.hostname !== 'preview')) return notFound()
  try {
    const filePath = isPageHost
      ? await resourceBesidePage(entry, segments)
      : await checkedPath(entry.filePath, entry.access)
    const contentType = entry.contentType ?? contentTypeOf(filePath)
    return await respondWithFileRange(
      filePath,
      {
        ...contentHeaders(contentType),
        // The application's page draws pictures into canvases and reads files with `fetch`. A page of the user's own
        // may show what lies beside it, but its scripts may read no more than what pages are made of: without that, a
        // sandboxed page has neither fonts nor modules.
        ...((!isPageHost || PAGE_PARTS.test(contentType)) && {
          'access-control-allow-origin': '*',
          'access-control-expose-headers': 'content-range',
        }),
      },
      request.headers.get('range'),
      { isChecked: true },
    )
  } catch {
    // Whatever is wrong with the file, the page only learns that there is nothing to show.
    return notFound()
  }
}

export function notFound(): Response {
  return new Response('Not found', { status: 404 })
}

/** The scripts of such a page may ask the web, but read no address of ours: the platform lets any page read these. */
const DOCUMENT_POLICY = `sandbox allow-scripts; connect-src https: wss: data: blob: ${[
  'localhost',
  '127.0.0.1',
]
  .map(host => `http://${host}:* ws://${host}:*`)
  .join(' ')}`

/**
 * A document that comes from a file runs without the application's origin, whatever frame shows it. Media cannot run
 * anything, and the viewer of PDF files does not work inside a sandbox.
 */
export function contentHeaders(contentType: string | undefined): Record<string, string> {
  const isMedia = /^(?:image\/(?!svg)|video\/|audio\/|font\/|application\/pdf)/.test(contentType ?? '')
  return {
    ...(contentType && { 'content-type': contentType }),
    ...(!isMedia && { 'content-security-policy': DOCUMENT_POLICY }),
    'x-content-type-options': 'nosniff',
  }
}

function contentTypeOf(filePath: string): string {
  const mediaType = mediaTypeForExtension(fileExtension(filePath)) ?? 'application/octet-stream'
  return /^text\//.test(mediaType) ? `${mediaType}; charset=utf-8` : mediaType
}

function segmentsOf(url: URL): string[] {
  return url.pathname.split('/').filter(Boolean)
}

async function checkedPath(filePath: string, access: PreviewAccess): Promise<string> {
  const realPath = access === 'user-file' ? await userFile(filePath) : await assetObject(filePath)
  if (!(await stat(realPath)).isFile()) throw new UserError('The selected item is not a file.')
  return realPath
}

async function currentWorkspace(message: string): Promise<string> {
  const root = await readCurrentWorkspaceRoot()
  if (root === undefined) throw new UserError(message)
  return root
}

async function userFile(filePath: string): Promise<string> {
  const boundaryErrorMessage = 'The file is outside the current workspace.'
  const root = await currentWorkspace(boundaryErrorMessage)
  return (await resolveWorkspaceEntryPath(root, filePath, { boundaryErrorMessage })).canonicalPath
}

async function assetObject(filePath: string): Promise<string> {
  const root = await currentWorkspace('The asset is outside the current workspace.')
  const boundaryErrorMessage = 'The asset is outside project data.'
  const folder = path.join(projectDataDirectoryOf(root), 'assets', 'objects')
  const [object, objects] = await Promise.all([
    resolveProjectDataPath(root, filePath, { boundaryErrorMessage }),
    resolveProjectDataPath(root, folder, { allowMissing: true, boundaryErrorMessage }),
  ])
  if (!isPathInside(objects.canonicalPath, object.canonicalPath))
    throw new UserError('Only project asset objects can use internal previews.')
  return object.canonicalPath
}

async function resourceBesidePage(entry: FilePreviewEntry, segments: readonly string[]): Promise<string> {
  const folder = entry.directoryPath
  if (!folder) throw new Error('The HTML preview directory is unavailable.')
  const root = await currentWorkspace('The file is outside the current workspace.')
  await userFile(entry.filePath)
  const names = segments.map(decodeURIComponent)
  if (names.length === 0 || names.some(name => ['', '.', '..'].includes(name) || /[/\\\0]/.test(name)))
    throw new Error('The HTML preview resource path is invalid.')

  const boundaryErrorMessage = 'The preview resource is outside the HTML directory.'
  const [directory, resource] = await Promise.all([
    resolveWorkspaceEntryPath(root, folder, { allowWorkspaceRoot: true, boundaryErrorMessage }),
    resolveWorkspaceEntryPath(root, path.join(folder, ...names), { boundaryErrorMessage }),
  ])
  if (!isPathInside(directory.canonicalPath, resource.canonicalPath)) throw new Error(boundaryErrorMessage)
  if (!(await stat(resource.canonicalPath)).isFile()) throw new Error('The selected item is not a file.')
  return resource.canonicalPath
}

/** A preview of a file that a document names, by a path relative to the document. */
export async function registerDocumentMediaPreview(
  documentFilePath: string,
  mediaUrl: string,
): Promise<string> {
  return registerFilePreview(await documentMediaPath(documentFilePath, mediaUrl), 'user-file')
}

/** The file itself, which is checked. */
export async function resolveDocumentMedia(documentFilePath: string, mediaUrl: string): Promise<string> {
  return checkedPath(await documentMediaPath(documentFilePath, mediaUrl), 'user-file')
}

async function documentMediaPath(documentFilePath: string, mediaUrl: string): Promise<string> {
  await checkedPath(documentFilePath, 'user-file')
  const notRelative = () => new UserError('The document media path must be relative.')
  if (/^(?:[a-z][a-z\d+.-]*:|\/\/|\\\\)/i.test(mediaUrl)) throw notRelative()
  let relative: string
  try {
    relative = decodeURIComponent(mediaUrl.replace(/[?#].*$/s, ''))
  } catch {
    throw new UserError('The document media path has invalid URL encoding.')
  }
  if (relative === '' || path.isAbsolute(relative)) throw notRelative()
  return path.resolve(path.dirname(documentFilePath), relative)
}
