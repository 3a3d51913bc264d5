import type { BlockNoteEditorOptions } from '@blocknote/core'
import { Fragment, Slice } from 'prosemirror-model'
import { TextSelection, type Transaction } from 'prosemirror-state'
import { addFiles, storeCopiedPictures } from '../added-files.ts'
import { blockPopoverOf } from '../blocks/block-popover.ts'
import { type BlockRecord, createBlockMaker, type InlineItem, textItem } from '../blocks/block-record.ts'
import { isListItemType } from '../blocks/document-defaults.ts'
import { isFileName } from '../blocks/link-address.ts'
import { pastedLinkPreviewProps } from '../blocks/link-preview.ts'
import type { DocumentEditor, PartialDocumentBlock } from '../document-schema.ts'
import { deleteFromTitle } from '../headings/protected-title.ts'
import { isInTitle } from '../headings/title-info.ts'
import { documentBlockToNode } from '../table/table-nodes.ts'
import { lineBelow } from '../write-below.ts'
import { isInCell } from './copied-cells.ts'
import { type Copied, lineContent, linesAsBlocks, readCopied } from './copied-content.ts'
import { clearSelected, placeCopied } from './place-copied.ts'

type PasteHandler = NonNullable<BlockNoteEditorOptions<never, never, never>['pasteHandler']>

/** Puts what was copied into a document: files, Markdown, what a page shows, or lines as they are. */
export function handleDocumentPaste(
  editor: DocumentEditor,
  { event: { clipboardData } }: Pick<Parameters<PasteHandler>[0], 'event'>,
): boolean {
  if (!clipboardData) return true
  const copied = readCopied(editor, clipboardData)
  const { files, kitHtml, text } = copied
  editor.transact(selectDownwards)
  const { selection, tr } = editor.prosemirrorState
  const isOverTitle = deleteFromTitle(tr) !== undefined
  if (files.length > 0) {
    editor.transact(transaction => {
      deleteFromTitle(transaction)
      void addFiles(editor, files, editor.getTextCursorPosition().block, { goesOnBelow: true })
    })
  } else if (selection.$from.parent.type.spec.code) {
    if (text) placeCopied(editor, new Slice(Fragment.from(editor.pmSchema.text(text)), 0, 0))
  } else if (isOverTitle || isInTitle(selection)) {
    const blocks = copied.readBlocks()
    pasteInTitle(editor, blocks.length > 0 ? blocks : linesAsBlocks(editor, text))
    storePictures(editor, copied, blocks)
  } else if (kitHtml) {
    if (kindsWithoutText(editor).some(type => kitHtml.includes(`data-content-type="${type}"`)))
      leaveTable(editor)
    editor.pasteHTML(kitHtml, true)
    storePictures(editor, copied)
  } else if (copied.codeLanguage) pasteCode(editor, text, copied.codeLanguage)
  else if (!pasteLinkPreview(editor, copied) && !linkSelected(editor, text)) pasteContent(editor, copied)
  return true
}

/** The kit's place of the cursor is where the selection began. What is pasted belongs to its upper end. */
function selectDownwards(transaction: Transaction): void {
  const { anchor, from, head, to } = transaction.selection
  if (transaction.selection instanceof TextSelection && anchor > head)
    transaction.setSelection(TextSelection.create(transaction.doc, from, to))
}

/** In an empty line, the address of a page is shown as that page. */
function pasteLinkPreview(editor: DocumentEditor, { html, text }: Copied): boolean {
  const { block } = editor.getTextCursorPosition()
  const isEmptyLine =
    block.type === 'paragraph' &&
    block.content.length === 0 &&
    editor.prosemirrorState.selection.$from.parent.type.name === 'paragraph'
  const props = isEmptyLine && !isFileName(text) ? pastedLinkPreviewProps(text, html) : null
  if (!props) return false
  editor.transact(() => {
    const preview = { type: 'linkPreview', props: { ...props, showPasteAsMenu: false } }
    const { insertedBlocks } = editor.replaceBlocks([block], [preview as PartialDocumentBlock])
    const [link] = insertedBlocks
    editor.setTextCursorPosition(lineBelow(editor, link!), 'start')
    blockPopoverOf(editor).set({ blockId: link!.id, name: 'pasteAs' })
  })
  return true
}

/** Selected words become a link to an address that is pasted over them. One goes on behind it. */
function linkSelected(editor: DocumentEditor, text: string): boolean {
  const { selection } = editor.prosemirrorState
  const isLinked =
    !selection.empty && selection instanceof TextSelection && /^\s*https?:\/\/\S+\s*$/i.test(text)
  if (!isLinked) return false
  editor.createLink(text.trim())
  editor.transact(transaction =>
    transaction.setSelection(TextSelection.create(transaction.doc, transaction.selection.to)),
  )
  return true
}

/** The first line belongs to the title, the rest stands below it. */
function pasteInTitle(editor: DocumentEditor, pasted: readonly BlockRecord[]): void {
  const [first, ...rest] = pasted
  if (!first) return
  editor.transact(transaction => {
    if (!deleteFromTitle(transaction)) clearSelected(transaction)
    const { block: title } = editor.getTextCursorPosition()
    const isEmpty = Array.isArray(title.content) && title.content.length === 0
    const hasWords = Array.isArray(first.content) && first.type !== 'codeBlock'
    // A title that is there already only takes words.
    const isTaken = hasWords && (isEmpty || first.type === 'paragraph')
    if (isTaken) {
      const words = (first.content as InlineItem[]).map(item =>
        item.type === 'text' ? { ...item, text: item.text.replaceAll('\n', ' ') } : item,
      )
      // Without words the kit would take the title away.
      if (words.length > 0) editor.insertInlineContent(words as never, { updateSelection: true })
    }
    const below = isTaken ? [...(first.children ?? []), ...rest] : pasted
    if (below.length === 0) return
    const last = editor.insertBlocks(below as PartialDocumentBlock[], title, 'after').at(-1)!
    if (Array.isArray(last.content)) editor.setTextCursorPosition(last, 'end')
    else editor.setTextCursorPosition(lineBelow(editor, last), 'start')
  })
}

const kindsWithoutText = ({ schema: { blockSchema } }: DocumentEditor): string[] =>
  Object.entries(blockSchema).flatMap(([type, { content }]) => (content === 'none' ? [type] : []))

/** No cell holds a picture, or what else is more than text. What brings one stands below the table. */
function leaveTable(editor: DocumentEditor): void {
  if (!isInCell(editor.prosemirrorState.selection)) return
  editor.setTextCursorPosition(lineBelow(editor, editor.getTextCursorPosition().block), 'start')
}

function pasteContent(editor: DocumentEditor, copied: Copied): void {
  const blocks = copied.readBlocks()
  if (blocks.length === 0) {
    if (copied.text) pasteLines(editor, copied.text)
    return
  }
  if (blocks.some(({ type }) => kindsWithoutText(editor).includes(type))) leaveTable(editor)
  pasteBlocks(editor, blocks)
  storePictures(editor, copied, blocks)
}

/** Pictures that came within the text, or from where their addresses lead nowhere, become the document's own. */
function storePictures(editor: DocumentEditor, copied: Copied, blocks: readonly BlockRecord[] = []): void {
  const embedded = blocks.flatMap(({ props: { name, url } }) =>
    String(url).startsWith('data:') ? [{ address: String(url), name: String(name ?? '') }] : [],
  )
  void storeCopiedPictures(editor, [...copied.picturesFromElsewhere, ...embedded])
}

/** A paragraph at either end goes on with the words around it. So does any text that comes alone. */
function pasteBlocks(editor: DocumentEditor, blocks: readonly BlockRecord[], isOpen = false): void {
  const { pmSchema: schema } = editor
  const [first, last] = [blocks[0]!, blocks.at(-1)!]
  const isOneText = first === last && Array.isArray(first.content) && first.type !== 'codeBlock'
  const isJoined = ({ children, type }: BlockRecord) =>
    children.length === 0 && (isOpen || isOneText || type === 'paragraph')
  const nodes = (isOneText ? [withPlainBlanks(first)] : blocks).map(block =>
    documentBlockToNode(block, schema),
  )
  const group = Fragment.from(schema.nodes.blockGroup!.createChecked(null, nodes))
  // Its group, the block and the text in it.
  placeCopied(editor, new Slice(group, isJoined(first) ? 3 : 1, isJoined(last) ? 3 : 1))
}

/** Browsers and Markdown keep the blanks at either end of a text by making them non-breaking. */
function withPlainBlanks(block: BlockRecord): BlockRecord {
  const items = block.content as InlineItem[]
  const content = items.map((item, index) => {
    if (item.type !== 'text') return item
    const start = index === 0 ? item.text.replace(/^\u00a0+/, blanks => ' '.repeat(blanks.length)) : item.text
    return { ...item, text: index === items.length - 1 ? start.replace(/\u00a0$/, ' ') : start }
  })
  return { ...block, content }
}

/** Lines of code become a block of it, and what is part of a line becomes words. */
function pasteCode(editor: DocumentEditor, text: string, language: string): void {
  if (!text.trim().includes('\n') || isInCell(editor.prosemirrorState.selection)) pasteLines(editor, text)
  else
    pasteBlocks(editor, [
      createBlockMaker(editor)('codeBlock', { language }, [textItem(text.replace(/\n$/, ''))]),
    ])
}

/** Each line becomes a paragraph, or an item of the list that it is pasted in. Blank lines only set them apart. */
function pasteLines(editor: DocumentEditor, text: string): void {
  const lines = text
    .replace(/\n$/, '')
    .replace(/\n(\n+)/g, '$1')
    .split('\n')
  const make = createBlockMaker(editor)
  const { block } = editor.getTextCursorPosition()
  const isOneBlock = isInCell(editor.prosemirrorState.selection) || block.type === 'quote'
  const type = isListItemType(block.type) ? block.type : 'paragraph'
  const blocks = isOneBlock
    ? [make('paragraph', {}, lineContent(lines.join('\n')))]
    : lines.map(line => make(type, {}, lineContent(line)))
  pasteBlocks(editor, blocks, true)
}
