import {
  type AttachmentItem,
  createPrefixedId,
  parseLinkItems,
  serializeLinkItems,
} from '../../../shared/multi-table/index.ts'
import { ipc } from '../../base/ipc.ts'
import { readBase64 } from '../../files/save-project-asset.ts'

/** Files and links in cells. A file lies in the cell itself, as a `data:` address. */

/** A `files` cell shows only files, a `link` or `superlink` cell only links. */
export type AttachmentMode = AttachmentItem['type']

/** A table is read and written whole, so that what lies in it slows down every save. */
const MAX_FILE_BYTES = 5 * 1024 * 1024

const IMAGE_NAME = /\.(?:avif|gif|jpe?g|png|svg|webp)$/i

export function attachmentsOf(cell: unknown, mode: AttachmentMode): AttachmentItem[] {
  return typeof cell === 'string' ? parseLinkItems(cell).filter(item => item.type === mode) : []
}

export function isImageAttachment({ name, relativePath, url }: AttachmentItem): boolean {
  return (
    /^data:image\//i.test(url) ||
    [name, relativePath, url].some(
      text => text && (IMAGE_NAME.test(text) || IMAGE_NAME.test(text.split(/[?#]/, 1)[0]!)),
    )
  )
}

export function isDataUrlAttachment({ url }: AttachmentItem): boolean {
  return url.startsWith('data:')
}

/** The web address that a typed text means. */
export function normalizeLinkUrl(text: string): string | undefined {
  const trimmed = text.trim()
  if (trimmed === '') return undefined
  const address = /^https?:\/\//i.test(trimmed) ? trimmed : `https://${trimmed}`
  if (!URL.canParse(address)) return undefined
  const { host, href } = new URL(address)
  // The page's own parser takes a host with a blank for one called "a%20b".
  return /[\s%]/.test(host) ? undefined : href
}

/** A cell holds one link. It keeps its id when it leads elsewhere, but not a name that only told the old address. */
export function linkCell(url: string, name: string, former: AttachmentItem | undefined): string {
  const id = former?.id ?? createPrefixedId('link')
  const given = former && name.trim() === hostOf(former.url) ? '' : name.trim()
  return serializeLinkItems([{ id, name: given || hostOf(url), type: 'link', url }])
}

function hostOf(url: string): string {
  return URL.canParse(url) ? new URL(url).host : url
}

/** Fails as a whole, so that a cell gets all of them or keeps what it had. */
export async function readFiles(files: readonly File[]): Promise<AttachmentItem[]> {
  if (files.some(file => file.size > MAX_FILE_BYTES)) throw new Error('A file is larger than 5 MB.')
  return Promise.all(files.map(fileItem))
}

/** The cell with the files after those that it has. */
export function cellWithFiles(cell: unknown, files: readonly AttachmentItem[]): string {
  return serializeLinkItems([...attachmentsOf(cell, 'file'), ...files])
}

async function fileItem(file: File): Promise<AttachmentItem> {
  return {
    id: createPrefixedId('file'),
    name: file.name || 'Attachment',
    type: 'file',
    url: `data:${file.type || 'application/octet-stream'};base64,${await readBase64(file)}`,
  }
}

/** Saves an uploaded file where the user wants it. */
export async function downloadAttachment({ name, url }: AttachmentItem): Promise<void> {
  const content = await (await fetch(url)).blob()
  await ipc.client.workspace.saveAttachment({
    data: await readBase64(new File([content], name)),
    suggestedName: name || 'attachment',
  })
}
