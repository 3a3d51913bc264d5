import { Document, Packer, Paragraph } from 'docx'
import type { DocumentExportSnapshot } from '../../../shared/document/export-snapshot.ts'
import { convertBlocks } from './blocks.ts'
import { FONTS, fontOf, TEXT_COLOR, TEXT_SIZE } from './looks.ts'
import type { LoadedImages } from './pictures.ts'
import { withoutMarks } from './written-text.ts'
import { zipOf } from './zip.ts'

const MARGIN = 907
const TEXT_FILE = 'word/document.xml'

export type DocumentFont = DocumentExportSnapshot['font']

/** The bytes of a Word file. */
export function buildDocumentDocx(
  { blocks, font }: { blocks: readonly unknown[]; font: DocumentFont },
  images: LoadedImages,
): Uint8Array {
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
  // Its types hide it: the kit alone would pack the file, and take longer for that than for all the rest.
  // biome-ignore lint/complexity/useLiteralKeys: only so it can be reached
  const files = Packer['compiler'].compile(document) as Map<string, string | Uint8Array>
  files.set(TEXT_FILE, withoutMarks(files.get(TEXT_FILE) as string))
  return zipOf(files)
}
