import {
  type DocumentExportImage,
  type DocumentExportSnapshot,
  exportHindrance,
} from '../../../shared/document/export-snapshot.ts'
import { uploadLongText } from '../../surface/stored-text.ts'
import type { DocumentFont } from '../document-look.ts'
import type { DocumentEditor } from '../document-schema.ts'

type Block = DocumentEditor['document'][number]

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
    imageBlocksOf(document).map(async ({ id, props }): Promise<[string, DocumentExportImage][]> => {
      try {
        const fileUrl = (await resolveFileUrl?.(props.url)) ?? props.url
        return [[id, { fileUrl, ...(await measure(fileUrl, props.previewWidth)) }]]
      } catch {
        // Its name stands in its place.
        return []
      }
    }),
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

interface ImageBlock {
  id: string
  props: { previewWidth?: number; url: string }
}

function imageBlocksOf(blocks: readonly Block[]): ImageBlock[] {
  return blocks.flatMap(block => {
    const isShown = block.type === 'image' && block.props.url && block.props.showPreview !== false
    return [...(isShown ? [block as unknown as ImageBlock] : []), ...imageBlocksOf(block.children)]
  })
}

async function measure(address: string, wanted: number | undefined) {
  const image = new Image()
  await new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error('The picture could not be loaded.'))
    const timer = setTimeout(fail, IMAGE_TIME_MS)
    image.addEventListener('load', () => resolve(clearTimeout(timer)))
    image.addEventListener('error', fail)
    image.src = address
  })
  return printedSize({ height: image.naturalHeight, width: image.naturalWidth }, wanted)
}

/** No wider than the page, in the picture's own proportions. */
export function printedSize(natural: { height: number; width: number }, wanted: number | undefined) {
  const width = Math.min(MAX_WIDTH, wanted || natural.width)
  return { height: Math.max(1, Math.round((width * natural.height) / natural.width)), width }
}
