import { BlockNoteEditor, BlockNoteSchema, createHeadingBlockSpec, defaultBlockSpecs } from '@blocknote/core'
import { en } from '@blocknote/core/locales'
import type { BlockType } from '../../shared/document/index.ts'
import { limitMergedCells } from '../base/merged-cells.ts'
import { indexBlocks } from './block-index.ts'
import { createCalloutBlockSpec } from './blocks/callout-block.ts'
import { createDocumentCodeBlockSpec } from './blocks/code-block.ts'
import { createDocumentDividerBlockSpec } from './blocks/divider-block.ts'
import { inlineImageSpec } from './blocks/inline-image.ts'
import { inlineMathSpec } from './blocks/inline-math.ts'
import { isAllowedLinkAddress } from './blocks/link-address.ts'
import { createLinkPreviewBlockSpec } from './blocks/link-preview-block.ts'
import {
  createDocumentAudioBlockSpec,
  createDocumentFileBlockSpec,
  createDocumentImageBlockSpec,
  createDocumentVideoBlockSpec,
  createPdfBlockSpec,
} from './blocks/media-blocks.tsx'
import { createMultiTableBlockSpec } from './blocks/multi-table-block.tsx'
import { documentStyleSpecs } from './document-styles.ts'
import { createCheckListItemSpec, createToggleListItemSpec } from './lists/list-controls.ts'
import { createNumberedListItemSpec } from './lists/numbered-list-block.ts'
import { rememberRows } from './table/known-rows.ts'
import { createDocumentTableBlockSpec } from './table/table-block.ts'

/**
 * The one schema of every document editor, in a Task, on a canvas or detached. The type names are stored in documents
 * and never change.
 */
export const documentSchema = BlockNoteSchema.create({
  blockSpecs: {
    ...defaultBlockSpecs,
    // Markdown has no heading that folds, so none is offered.
    heading: createHeadingBlockSpec({ allowToggleHeadings: false }),
    audio: createDocumentAudioBlockSpec(),
    callout: createCalloutBlockSpec(),
    checkListItem: createCheckListItemSpec(),
    codeBlock: createDocumentCodeBlockSpec(),
    divider: createDocumentDividerBlockSpec(),
    file: createDocumentFileBlockSpec(),
    image: createDocumentImageBlockSpec(),
    linkPreview: createLinkPreviewBlockSpec(),
    multiTable: createMultiTableBlockSpec(),
    numberedListItem: createNumberedListItemSpec(),
    pdf: createPdfBlockSpec(),
    table: createDocumentTableBlockSpec(),
    toggleListItem: createToggleListItemSpec(),
    video: createDocumentVideoBlockSpec(),
  } satisfies Record<BlockType, unknown>,
  inlineContentSpecs: {
    text: { config: 'text', implementation: {} as never },
    link: { config: 'link', implementation: {} as never },
    inlineImage: inlineImageSpec,
    inlineMath: inlineMathSpec,
  },
  styleSpecs: documentStyleSpecs,
})

export type DocumentEditor = typeof documentSchema.BlockNoteEditor
export type PartialDocumentBlock = typeof documentSchema.PartialBlock

type EditorOptions = Parameters<typeof BlockNoteEditor.create>[0]

/** An editor on the document schema. Without a view around it, it serves to convert blocks. */
export function createDocumentEditor(
  options: Omit<NonNullable<EditorOptions>, 'schema'> = {},
): DocumentEditor {
  const editor = BlockNoteEditor.create({
    ...options,
    dictionary: { ...en, toggle_blocks: { add_block_button: 'Empty toggle. Click or drop blocks inside.' } },
    schema: documentSchema,
    // The kit would take the asterisks out of a pasted "2 * 3 * 4". What is Markdown has been read by then.
    _tiptapOptions: { editorProps: { transformPastedHTML: limitMergedCells }, enablePasteRules: false },
    links: { isValidLink: isAllowedLinkAddress, ...options.links },
    tables: { cellBackgroundColor: true, cellTextColor: true, headers: true, ...options.tables },
  } as never) as unknown as DocumentEditor
  indexBlocks(editor)
  rememberRows(editor)
  return editor
}
