import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { lstat, open, realpath, stat } from 'node:fs/promises'
import path from 'node:path'
import { UserError } from '../base/user-error.ts'
import {
  isPathInside,
  resolveWorkspaceEntryPath,
  WorkspacePathBoundaryError,
} from '../base/workspace-paths.ts'
import { readCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { runScratchDirectory } from '../project/scratch-directory.ts'
import { SIZE_REPORTER, VISUALIZATION_DEFAULTS } from './visualization-style.ts'

/** HTML pages that agents write to show something. They run their scripts, and reach nothing but themselves. */

const MAX_VISUALIZATION_BYTES = 1024 * 1024
const MAX_VISUALIZATIONS = 32
const ADDRESS = /^corvana-file:\/\/visualization\/([0-9a-f-]{36})$/
const UNAVAILABLE = 'Preview unavailable.'

/**
 * Everything that the page may use is inside it. Each way of loading is a way of sending data out, so none is left;
 * and the page that frames it lets the frame go nowhere else.
 */
export const CLOSED_PAGE_POLICY = [
  'sandbox allow-scripts',
  "default-src 'none'",
  "script-src 'unsafe-inline' 'unsafe-eval' data: blob:",
  "style-src 'unsafe-inline' data: blob:",
  'img-src data: blob:',
  'font-src data: blob:',
  'media-src data: blob:',
  'worker-src data: blob:',
  "connect-src 'none'",
  "frame-src 'none'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  // The script that runs before the page refuses those from which it could make a frame with ways out.
  "require-trusted-types-for 'script'",
].join('; ')

interface Visualization {
  /** The file's text as it was when the visualisation was opened. */
  html: string
  /** The real path of the workspace it belongs to. */
  root: string
}

const visualizations = new Map<string, Visualization>()

export async function openVisualization(filePath: string, workspacePath: string): Promise<string> {
  const root = await currentRealRoot()
  if (root === undefined || root !== (await realpath(workspacePath).catch(() => undefined)))
    throw new UserError('The workspace has changed. Reopen the visualization in its original workspace.')
  if (!path.isAbsolute(filePath) || !/\.html?$/i.test(filePath))
    throw new UserError('Only local HTML visualizations can be previewed.')

  const html = await readVisualization(await acceptedPath(filePath, root))
  const [oldest] = visualizations.keys()
  if (visualizations.size >= MAX_VISUALIZATIONS && oldest !== undefined) visualizations.delete(oldest)
  const id = randomUUID()
  visualizations.set(id, { html, root })
  return `corvana-file://visualization/${id}`
}

/** Only while its own workspace is the open one. */
export async function findVisualization(address: string): Promise<Visualization> {
  const visualization = visualizations.get(ADDRESS.exec(address)?.[1] ?? '')
  if (!visualization || visualization.root !== (await currentRealRoot())) throw new UserError(UNAVAILABLE)
  return visualization
}

export async function serveVisualization(address: string): Promise<Response> {
  const visualization = await findVisualization(address).catch(() => undefined)
  if (!visualization) return new Response('Preview unavailable', { status: 404 })
  return new Response(withDefaults(visualization.html), {
    headers: {
      'cache-control': 'no-store',
      'content-security-policy': CLOSED_PAGE_POLICY,
      'content-type': 'text/html; charset=utf-8',
      'x-content-type-options': 'nosniff',
    },
  })
}

/** Before the document type the styles would switch the page to the layout rules of the nineties. */
function withDefaults(html: string): string {
  const documentType = /^\s*<!doctype\s+html\s*>/i.exec(html)?.[0] ?? ''
  return documentType + VISUALIZATION_DEFAULTS + html.slice(documentType.length) + SIZE_REPORTER
}

export async function currentRealRoot(): Promise<string | undefined> {
  const root = await readCurrentWorkspaceRoot()
  return root === undefined ? undefined : realpath(root).catch(() => undefined)
}

/** The real path of a file in the workspace or in the folder for its agents' intermediate files. */
async function acceptedPath(filePath: string, root: string): Promise<string> {
  try {
    return (
      await resolveWorkspaceEntryPath((await readCurrentWorkspaceRoot()) ?? root, filePath, {
        boundaryErrorMessage: 'The visualization is outside this workspace.',
      })
    ).canonicalPath
  } catch (error) {
    if (!(error instanceof WorkspacePathBoundaryError)) throw error
  }
  const scratch = runScratchDirectory(root)
  const outside = () =>
    new UserError('The visualization is outside this workspace and its scratch directory.')
  // The chat asks by itself for what a text names, and Windows signs in to the machine of a file that it looks up.
  if (path.relative(path.parse(scratch).root, path.parse(filePath).root) !== '') throw outside()
  const entry = await lstat(scratch).catch(() => undefined)
  if (entry?.isSymbolicLink()) throw new UserError('The visualization scratch directory is invalid.')
  const realFile = await realpath(filePath)
  if (!entry || !isPathInside(await realpath(scratch), realFile)) throw outside()
  return realFile
}

/** The agent may still be writing, or may swap the file for a link: what was opened is compared with what was checked. */
async function readVisualization(filePath: string): Promise<string> {
  // The flag does not exist on Windows, where the comparison below has to do.
  const file = await open(filePath, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0)).catch(error => {
    if (error.code === 'ELOOP') throw changed()
    throw error
  })
  try {
    const [opened, named, realFile] = await Promise.all([file.stat(), stat(filePath), realpath(filePath)])
    if (realFile !== filePath || opened.dev !== named.dev || opened.ino !== named.ino) throw changed()
    if (!opened.isFile() || opened.nlink !== 1 || opened.size > MAX_VISUALIZATION_BYTES)
      throw new UserError('The visualization must be a regular HTML file of at most 1 MiB.')
    const content = Buffer.alloc(MAX_VISUALIZATION_BYTES + 1)
    let length = 0
    while (length < content.length) {
      const { bytesRead } = await file.read(content, length, content.length - length, length)
      if (bytesRead === 0) break
      length += bytesRead
    }
    if (length > MAX_VISUALIZATION_BYTES) throw new UserError('The visualization exceeds 1 MiB.')
    return content.toString('utf8', 0, length)
  } finally {
    await file.close()
  }
}

function changed(): UserError {
  return new UserError('The visualization changed while opening it.')
}
