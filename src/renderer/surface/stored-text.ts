import { ORPCError } from '@orpc/client'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { changeBetween, isHighHalf, type TextChange } from './text-change.ts'

/** A text as it is stored. None stands there as long as nothing was ever written. */
export interface StoredText {
  text?: string
  /** Where a save can be refused because somebody else has saved since. */
  revision?: number
  /** Another one whenever a file has changed. */
  version?: string
  /** The text in the pieces in which it was written. */
  pieces?: readonly string[]
  /** What somebody else had read who has written this text. */
  madeFrom?: string
}

/** A text as an editor has written it. It is put together only for those who ask, which takes long for a long one. */
export class EditedText implements StoredText {
  readonly pieces: readonly string[]
  revision?: number
  version?: string
  #text: string | undefined

  constructor(pieces: readonly string[]) {
    this.pieces = pieces
  }

  get text(): string {
    this.#text ??= this.pieces.length === 1 ? this.pieces[0]! : this.pieces.join('')
    return this.#text
  }

  isSame(stored: StoredText): boolean {
    return stored.pieces?.length === this.pieces.length
      ? this.pieces.every((piece, index) => piece === stored.pieces![index])
      : this.text === stored.text
  }

  /** Nothing where the text is short, or most of it new. */
  changeSince(stored: StoredText): TextChange | undefined {
    const length = this.pieces.reduce((sum, piece) => sum + piece.length, 0)
    const former = stored.pieces ?? (stored.text === undefined ? undefined : [stored.text])
    return former && length > MAX_PIECE_LENGTH ? changeBetween(former, this.pieces) : undefined
  }
}

/** Where the text of an open Task is kept: in a file of the user's, or in the project's own data. */
export interface TextStore {
  /** Answers `known` itself when that still holds. Fails with `NOT_FOUND` for a file that is gone. */
  read: (tab: WorkspaceTab, known?: StoredText) => Promise<StoredText>
  /**
   * Answers the new revision, or of a file its new version, where the store tells. Fails with `PROJECT_CONFLICT` when
   * somebody else has written since `known` was read, and with `FILE_MISSING` when the file is gone: without `known` it
   * is made again. The last text of a page that goes has to leave in one message.
   */
  write: (
    tab: WorkspaceTab,
    text: string,
    known?: StoredText,
    isLast?: boolean,
  ) => Promise<number | string | undefined>
  /** The same for a long text in which little has changed since `known`. False when the store needs all of it. */
  writeChange?: (
    tab: WorkspaceTab,
    change: TextChange,
    known: StoredText,
  ) => Promise<false | number | string | undefined>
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
  write: (tab, text, known, isLast) => send(tab, { text }, known, isLast),
  async writeChange(tab, change, known) {
    // Only where the store can tell whether it is still the same text.
    if (known.revision === undefined && known.version === undefined) return false
    try {
      return await send(tab, change, known)
    } catch (error) {
      // Of a damaged file the page has only what can be read.
      if (error instanceof ORPCError && error.code === 'PRECONDITION_FAILED') return false
      throw error
    }
  },
}

async function send(
  { filePath, id: tabId, projectId = '' }: WorkspaceTab,
  { kept, text }: TextChange,
  known: StoredText | undefined,
  isLast = false,
): Promise<number | string | undefined> {
  const textUrl = isLast ? undefined : await uploadLongText(text)
  if (filePath) {
    const content = textUrl === undefined ? { content: text } : { contentUrl: textUrl }
    const { version } = await ipc.client.workspace.writeWorkspaceFile({
      ...content,
      expectedVersion: known?.version,
      filePath,
      kept,
      projectId,
      refuseMissing: isLast || known !== undefined,
    })
    return version
  }
  const content = textUrl === undefined ? { text } : { textUrl }
  const saved = await ipc.client.canvasStorage.saveTabText({
    ...content,
    expectedRevision: known?.revision,
    kept,
    projectId,
    tabId,
  })
  return saved.revision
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

function endOfPiece(text: string, start: number): number {
  const end = start + MAX_PIECE_LENGTH
  return isHighHalf(text, end - 1) ? end + 1 : Math.min(end, text.length)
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
