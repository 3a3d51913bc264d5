import { ORPCError } from '@orpc/client'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'

/** A text as it is stored. None stands there as long as nothing was ever written. */
export interface StoredText {
  text?: string
  /** Where a save can be refused because somebody else has saved since. */
  revision?: number
  /** Another one whenever a file has changed. */
  version?: string
}

/** Where the text of an open Task is kept: in a file of the user's, or in the project's own data. */
export interface TextStore {
  /** Answers `known` itself when that still holds. Fails with `NOT_FOUND` for a file that is gone. */
  read: (tab: WorkspaceTab, known?: StoredText) => Promise<StoredText>
  /**
   * Answers the new revision, if there are any. Fails with `PROJECT_CONFLICT` when somebody else has written since `known`
   * was read, and with `FILE_MISSING` when the file is gone: without `known` it is made again. The last text of a page that
   * goes has to leave in one message.
   */
  write: (
    tab: WorkspaceTab,
    text: string,
    known?: StoredText,
    isLast?: boolean,
  ) => Promise<number | undefined>
}

/**
 * For every kind of Task whose data is JSON. It travels as text however long it is: to be sent as an object, a large
 * table would hold the page for longer than a key may take.
 */
export const storedTexts: TextStore = {
  async read({ filePath, id: tabId, projectId }, known) {
    if (filePath) return readFile(filePath, known)
    if (projectId === undefined) return {}
    const stored = await ipc.client.canvasStorage.readTabText({
      knownRevision: known?.revision,
      projectId,
      tabId,
    })
    if (!stored) return {}
    const { revision, text, textUrl } = stored
    // Made with the Task, to be there: nobody has written it.
    if (revision === 0 && text === '{}') return { revision }
    if (textUrl !== undefined) return { revision, text: await fetchText(textUrl) }
    return text === undefined && known ? known : { revision, text }
  },
  async write({ filePath, id: tabId, projectId = '' }, text, known, isLast = false) {
    const textUrl = isLast ? undefined : await uploadLongText(text)
    if (filePath) {
      const content = textUrl === undefined ? { content: text } : { contentUrl: textUrl }
      await ipc.client.workspace.writeWorkspaceFile({
        ...content,
        expectedVersion: known?.version,
        filePath,
        projectId,
        refuseMissing: isLast || known !== undefined,
      })
      return undefined
    }
    const content = textUrl === undefined ? { text } : { textUrl }
    const saved = await ipc.client.canvasStorage.saveTabText({
      ...content,
      expectedRevision: known?.revision,
      projectId,
      tabId,
    })
    return saved.revision
  },
}

/**
 * What is sent is copied first, and no key and no pen should wait for that: a megabyte takes many times as long as its
 * quarters do.
 */
const MAX_PIECE_LENGTH = 256 * 1024

/** Answers the address that the text was sent to, piece by piece, and nothing when it can as well go with the call. */
export async function uploadLongText(text: string): Promise<string | undefined> {
  if (text.length <= MAX_PIECE_LENGTH) return undefined
  try {
    const { textUrl } = await ipc.client.canvasStorage.createTextUpload()
    let sent = 0
    for (const body of piecesOf(text)) {
      const response = await fetch(textUrl, { body, method: 'POST' })
      sent += body.length
      if (!response.ok || (await response.text()) !== String(sent)) return undefined
    }
    return textUrl
  } catch (error) {
    console.warn('A long text could not be sent to its address.', error)
  }
  return undefined
}

export function* piecesOf(text: string): Generator<string> {
  for (let start = 0; start < text.length; ) {
    const end = endOfPiece(text, start)
    yield text.slice(start, end)
    start = end
  }
}

/** The two halves of a character stay together. */
function endOfPiece(text: string, start: number): number {
  const end = start + MAX_PIECE_LENGTH
  return /[\uD800-\uDBFF]/.test(text.charAt(end - 1)) ? end + 1 : Math.min(end, text.length)
}

/** A file that keeps changing is given up after as many tries. */
const MAX_READS = 5

async function readFile(filePath: string, known: StoredText | undefined): Promise<StoredText> {
  let version = await versionOf(filePath)
  for (let count = 0; count < MAX_READS; count++) {
    if (version === known?.version) return known
    const { fileUrl } = await ipc.client.workspace.getWorkspaceFilePreview({ filePath })
    const content = await fetchContent(fileUrl)
    const newest = await versionOf(filePath)
    // Replaced while it was read, it may have come cut off.
    if (newest === version) return { text: utf8TextOf(content), version }
    version = newest
  }
  throw new Error('The file changes faster than it can be read.')
}

async function versionOf(filePath: string): Promise<string> {
  const { version } = await ipc.client.workspace.getWorkspaceFileVersion({ filePath })
  if (version === undefined) throw new ORPCError('NOT_FOUND', { message: 'This file was moved or deleted.' })
  return version
}

/** A text as it was offered, with the byte order mark that a document may begin with. */
export async function fetchText(address: string): Promise<string> {
  return utf8TextOf(await fetchContent(address), { ignoreBOM: true })
}

async function fetchContent(address: string): Promise<ArrayBuffer> {
  const response = await fetch(address, { cache: 'no-store' })
  if (!response.ok) throw new Error('The stored text could not be read.')
  return response.arrayBuffer()
}

/** In another encoding the text would not survive being read and written. */
function utf8TextOf(content: ArrayBuffer, options?: TextDecoderOptions): string {
  try {
    return new TextDecoder('utf-8', { fatal: true, ...options }).decode(content)
  } catch (cause) {
    throw new UnreadableContent('This file is not stored as UTF-8 text.', { cause })
  }
}

/** Something else than what the surface can show. Its message is written for the user. */
export class UnreadableContent extends Error {
  override name = 'UnreadableContent'
}
