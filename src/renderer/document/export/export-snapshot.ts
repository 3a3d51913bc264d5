import {
  type DocumentExportImage,
  type DocumentExportSnapshot,
  exportHindrance,
  pictureKey,
} from '../../../shared/document/export-snapshot.ts'
import { uploadLongText } from '../../surface/stored-text.ts'
import type { BlockRecord } from '../blocks/block-record.ts'
import type { DocumentFont } from '../document-look.ts'
import type { DocumentEditor } from '../document-schema.ts'

const MAX_WIDTH = 640
const IMAGE_TIME_MS = 15_000
/** Up to there a call is quicker than an address of its own. */
const MAX_CALL_LENGTH = 1024 * 1024

/** All that a Word file is made of. The main process reads the pictures; only the page knows how large they are. */
export async function buildDocumentExportSnapshot(
  { document, resolveFileUrl }: Pick<DocumentEditor, 'document' | 'resolveFileUrl'>,
  font: DocumentFont,
): Promise<DocumentExportSnapshot> {
  const text = JSON.stringify(document, withoutUsual)
  const hindrance = exportHindrance(document.length, text)
  if (hindrance) throw new Error(hindrance)
  const images = await Promise.all(
    [...picturesOf(document as unknown as BlockRecord[])].map(
      async ([key, { height, url, width }]): Promise<[string, DocumentExportImage][]> => {
        try {
          const fileUrl = (await resolveFileUrl?.(url)) ?? url
          return [[key, { fileUrl, ...(await measure(fileUrl, width, height)) }]]
        } catch {
          // Its name stands in its place.
          return []
        }
      },
    ),
  )
  const blocksUrl = text.length > MAX_CALL_LENGTH ? await uploadLongText(text) : undefined
  const blocks = blocksUrl === undefined ? { blocks: text } : { blocksUrl }
  return { ...blocks, font, images: Object.fromEntries(images.flat()) }
}

const USUAL: Readonly<Record<string, unknown>> = {
  backgroundColor: 'default',
  textAlignment: 'left',
  textColor: 'default',
  type: 'text',
}

/** What is as usual needs no word: a long document is on its way for longer than its file takes to be written. */
function withoutUsual(this: { type?: string }, key: string, value: unknown): unknown {
  // Only pictures are looked for by their block.
  if (key === 'id' && this.type !== 'image') return undefined
  const isUsual = Object.hasOwn(USUAL, key) && USUAL[key] === value
  return isUsual || (key === 'children' && Array.isArray(value) && value.length === 0) ? undefined : value
}

interface Picture {
  height?: number
  url: string
  width?: number
}

/** By their keys in the snapshot. */
function picturesOf(blocks: readonly BlockRecord[], found = new Map<string, Picture>()) {
  for (const { children, content, id, props, type } of blocks) {
    if (type === 'image' && props.url && props.showPreview !== false) {
      const { previewWidth: width, url } = props as { previewWidth: number; url: string }
      found.set(id, { url, width })
    }
    const cells = Array.isArray(content) ? [{ content }] : (content?.rows.flatMap(row => row.cells) ?? [])
    for (const item of cells.flatMap(cell => cell.content)) {
      if (item.type === 'inlineImage' && item.props.url) found.set(pictureKey(item.props), item.props)
    }
    picturesOf(children, found)
  }
  return found
}

async function measure(address: string, width?: number, height?: number) {
  const image = new Image()
  await new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error('The picture could not be loaded.'))
    const timer = setTimeout(fail, IMAGE_TIME_MS)
    image.addEventListener('load', () => resolve(clearTimeout(timer)))
    image.addEventListener('error', fail)
    image.src = address
  })
  return printedSize({ height: image.naturalHeight, width: image.naturalWidth }, width, height)
}

/** No wider than the page. What isn't said follows from the picture's own proportions. */
export function printedSize(natural: { height: number; width: number }, width = 0, height = 0) {
  const ratio = natural.height / natural.width
  const wanted = width || (height ? height / ratio : natural.width)
  const scale = Math.min(1, MAX_WIDTH / wanted)
  const sized = (length: number) => Math.max(1, Math.round(length * scale))
  return { height: sized(height || wanted * ratio), width: sized(wanted) }
}
