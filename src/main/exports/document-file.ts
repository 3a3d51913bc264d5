/*
 * Turns a snapshot of a document into a Word file: it takes the blocks, refuses what can't be
 * exported, loads the pictures and hands it all to a thread for writing. Pictures come from data
 * addresses, the web or local files, and one that can't be read is left out instead of ending the
 * export. The first bytes decide a picture's type, whatever its address says.
 */
import { readFile, stat } from 'node:fs/promises'
import {
  type DocumentExportImage,
  type DocumentExportSnapshot,
  exportHindrance,
} from '../../shared/document/export-snapshot.ts'
import { type PublicRequestOptions, readBody, requestPublicUrl } from '../base/public-request.ts'
import { UserError } from '../base/user-error.ts'
import { resolvePreviewDownloadSource } from '../files/file-previews.ts'
import { takeUploadedText } from '../files/text-offers.ts'
import type { LoadedImage } from './docx/pictures.ts'
import { writeOnThread } from './write-on-thread.ts'

const MAX_IMAGE_BYTES = 8_000_000
const MAX_ALL_IMAGE_BYTES = 12_000_000
const ALL_IMAGES_TIME_MS = 20_000
const AT_ONCE = 8

/** The bytes of a Word file, with as many of its pictures as fit. The others are told by their names. */
export async function writeDocumentDocx(
  snapshot: DocumentExportSnapshot,
  signal: AbortSignal,
): Promise<Uint8Array> {
  const { blocksUrl = '', font } = snapshot
  const blocks = snapshot.blocks ?? takeUploadedText(blocksUrl)
  const hindrance = exportHindrance(0, blocks)
  if (hindrance) throw new UserError(hindrance)
  const images = await loadSnapshotImages(snapshot.images)
  return writeOnThread(['docx', { blocks, font }, images], signal)
}

export async function loadSnapshotImages(
  images: Readonly<Record<string, DocumentExportImage>>,
  options: PublicRequestOptions = {},
): Promise<Map<string, LoadedImage>> {
  const loaded = new Map<string, LoadedImage>()
  const waiting = Object.entries(images)
  // Servers that don't answer hold the file up only once.
  const signal = AbortSignal.timeout(ALL_IMAGES_TIME_MS)
  let total = 0
  while (waiting.length > 0) {
    const next = waiting.splice(0, AT_ONCE)
    // readImage turns its failures into undefined, so one bad picture can't reject the whole
    // batch. The caller's options come last and may replace the signal.
    const read = await Promise.all(next.map(([, { fileUrl }]) => readImage(fileUrl, { signal, ...options })))
    for (const [index, [id, { height, width }]] of next.entries()) {
      const data = read[index]
      const type = data && imageTypeOf(data)
      // Pictures are weighed in the order of the snapshot, not of arrival, so a fast server gains
      // nothing. One that doesn't fit is passed over, and a smaller one after it may still get in:
      // after 10 MB, 5 MB more is too much but 1 MB is not.
      if (!data || !type || total + data.length > MAX_ALL_IMAGE_BYTES) continue
      total += data.length
      loaded.set(id, { data, height, type, width })
    }
  }
  return loaded
}

/** Nothing for one that is too large or can't be had. */
async function readImage(address: string, options: PublicRequestOptions): Promise<Uint8Array | undefined> {
  try {
    if (/^data:/i.test(address)) return Buffer.from(await (await fetch(address)).arrayBuffer())
    if (/^https?:/i.test(address)) {
      const response = await requestPublicUrl(address, options)
      return await readBody(response, { maxBytes: MAX_IMAGE_BYTES, whole: true })
    }
    const filePath = await resolvePreviewDownloadSource(address)
    // The size is asked first, so that a file over the limit isn't read into memory.
    return (await stat(filePath)).size > MAX_IMAGE_BYTES ? undefined : await readFile(filePath)
  } catch (error) {
    console.warn('[corvana] A picture was left out of a Word file:', error)
    return undefined
  }
}

function imageTypeOf(data: Uint8Array): LoadedImage['type'] | undefined {
  if ([0x89, 0x50, 0x4e, 0x47].every((byte, index) => data[index] === byte)) return 'png'
  return data[0] === 0xff && data[1] === 0xd8 ? 'jpg' : undefined
}
