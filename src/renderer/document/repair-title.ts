import { ensureDocumentTitleHeading, isHashOnlyParagraph, type TitledBlock } from './blocks/document-title.ts'
import type { DocumentEditor, PartialDocumentBlock } from './document-schema.ts'

/** Gives a live document its title heading with the smallest change, so that the blocks' ids and the cursor stay. */
export function repairDocumentTitle(editor: DocumentEditor): void {
  const blocks = editor.document as unknown as TitledBlock[]
  const ensured = ensureDocumentTitleHeading(blocks)
  const [first] = blocks
  const replaceAll = () => editor.replaceBlocks(editor.document, ensured as PartialDocumentBlock[])
  if (!first || isHashOnlyParagraph(first)) {
    replaceAll()
  } else if (first.type !== 'heading') {
    editor.insertBlocks([ensured[0] as PartialDocumentBlock], first.id!, 'before')
  } else if (ensured.length < blocks.length) {
    replaceAll()
  } else if (first.props?.level !== 1) {
    editor.updateBlock(first.id!, { type: 'heading', props: { level: 1 } })
  }
}
