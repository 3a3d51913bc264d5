import type { OfficeDocumentKind } from '../../../shared/file-types.ts'

export type OfficeProblem = 'damaged' | 'protected' | 'too-large'

/** Why a file can't be shown, where the file itself is the reason. */
export class OfficeFileError extends Error {
  readonly problem: OfficeProblem

  constructor(problem: OfficeProblem, options?: ErrorOptions) {
    super(`The Office file is ${problem}.`, options)
    this.problem = problem
  }
}

/** Whatever fails while a file is read, it is the file's fault. */
export const faultOf = (error: unknown): OfficeFileError =>
  error instanceof OfficeFileError ? error : new OfficeFileError('damaged', { cause: error })

const MEGABYTE = 1024 * 1024
const LARGEST_FILE = 150 * MEGABYTE
/**
 * Of their texts unpacked: a small file can hold any amount. A document of a third of this, a thousand pages or more, holds
 * up the window for two or three seconds. Who reads workbooks has a bound of his own.
 */
const LARGEST_TEXT: Record<OfficeDocumentKind, number> = {
  docs: 60 * MEGABYTE,
  sheets: Number.POSITIVE_INFINITY,
  slides: 60 * MEGABYTE,
}

const END_OF_ARCHIVE = 0x06054b50
const ENTRY = 0x02014b50

/** A file within an archive, as the list of contents tells of it. */
export interface ArchivePart {
  isPacked: boolean
  name: string
  packedSize: number
  size: number
  /** Where it begins. */
  start: number
}

export function partsOf(data: DataView): ArchivePart[] {
  let end = data.byteLength - 22
  const earliest = Math.max(0, end - 0xffff)
  while (end >= earliest && data.getUint32(end, true) !== END_OF_ARCHIVE) end--
  if (end < earliest) throw new OfficeFileError('damaged')
  let at = data.getUint32(end + 16, true)
  return Array.from({ length: data.getUint16(end + 10, true) }, () => {
    if (data.getUint32(at, true) !== ENTRY) throw new OfficeFileError('damaged')
    const nameLength = data.getUint16(at + 28, true)
    const part = {
      isPacked: data.getUint16(at + 10, true) !== 0,
      name: new TextDecoder().decode(new Uint8Array(data.buffer, data.byteOffset + at + 46, nameLength)),
      packedSize: data.getUint32(at + 20, true),
      size: data.getUint32(at + 24, true),
      start: data.getUint32(at + 42, true),
    }
    at += 46 + nameLength + data.getUint16(at + 30, true) + data.getUint16(at + 32, true)
    return part
  })
}

/** Files with a password are no archives, but lie in a container of an older kind. */
const isProtected = (data: DataView) => data.byteLength > 8 && data.getUint32(0) === 0xd0cf11e0

export function checkOfficeFile(content: ArrayBuffer, kind: OfficeDocumentKind): void {
  const data = new DataView(content)
  if (isProtected(data)) throw new OfficeFileError('protected')
  let size = 0
  try {
    for (const part of partsOf(data)) if (/\.(?:rels|vml|xml)$/i.test(part.name)) size += part.size
  } catch (error) {
    throw faultOf(error)
  }
  if (size > LARGEST_TEXT[kind]) throw new OfficeFileError('too-large')
}

export async function loadOfficeFile(address: string, kind: OfficeDocumentKind): Promise<ArrayBuffer> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`The file answered ${response.status}.`)
  if (Number(response.headers.get('content-length')) > LARGEST_FILE) {
    await response.body?.cancel()
    throw new OfficeFileError('too-large')
  }
  const content = await response.arrayBuffer()
  checkOfficeFile(content, kind)
  return content
}
