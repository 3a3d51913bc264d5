import { Document, Packer, Paragraph } from 'docx'
import type { DocumentExportSnapshot } from '../../../shared/document/export-snapshot.ts'
import { convertBlocks, type LoadedImage } from './blocks.ts'
import { FONTS, fontOf, TEXT_COLOR, TEXT_SIZE } from './looks.ts'

const MARGIN = 907

/** The bytes of a Word file. */
export async function buildDocumentDocx(
  { blocks, font }: Pick<DocumentExportSnapshot, 'blocks' | 'font'>,
  images: ReadonlyMap<string, LoadedImage>,
): Promise<Uint8Array<ArrayBuffer>> {
  const body = convertBlocks(blocks, { images })
  const document = new Document({
    sections: [
      {
        children: body.length > 0 ? body : [new Paragraph('')],
        properties: { page: { margin: { bottom: MARGIN, left: MARGIN, right: MARGIN, top: MARGIN } } },
      },
    ],
    styles: {
      default: { document: { run: { color: TEXT_COLOR, font: fontOf(FONTS[font]), size: TEXT_SIZE } } },
    },
  })
  return new Uint8Array(await Packer.toArrayBuffer(document))
}
