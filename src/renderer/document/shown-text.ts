import { nodeToBlock } from '@blocknote/core'
import { TextSelection } from 'prosemirror-state'
import { splitFrontMatter, splitTrailers } from '../../shared/document/index.ts'
import {
  documentTitleOf,
  ensureDocumentTitleHeading,
  isTitleHeading,
  setDocumentTitle,
  type TitledBlock,
} from './blocks/document-title.ts'
import type { DocumentEditor, PartialDocumentBlock } from './document-schema.ts'
import { titleOf } from './headings/title-info.ts'
import { blocksToStoredMarkdown } from './markdown/markdown-writer.ts'
import { keepMine, mergeTexts } from './markdown/merge-texts.ts'
import { WrittenText } from './markdown/written-text.ts'
import { setQuietChange } from './quiet-change.ts'
import { readCursor } from './read-cursor.ts'
import { repairDocumentTitle } from './repair-title.ts'
import { matchBlocks, replaceBlocks, textWithoutIds, withKeptBlocks } from './replace-blocks.ts'
import { documentBlockToNode } from './table/table-nodes.ts'
import { beginTextVersion, textVersionOf } from './text-version.ts'

type Block = DocumentEditor['document'][number]

interface Version {
  /** Every document shows a title. One that its text doesn't have stays out of the text until somebody changes it. */
  addedTitle: string | undefined
  written: WrittenText
}

/** So many texts that were put in place of another one can be taken back exactly as they were written. */
const MAX_VERSIONS = 20

/** A document's text in its editor: shown as blocks, and written back as it was but for what was edited. */
export class ShownText {
  readonly #editor: DocumentEditor
  /** Changes the editor without an edit of the user's. */
  readonly #change: (change: () => void) => void
  /** What was last read. */
  #base: Version
  /** The texts that were put in its place since, to which undoing and redoing lead, by the document's version. */
  readonly #versions = new Map<number, Version>()
  /** Stands where others have taken away the line in which the cursor was, and in no text until somebody writes there. */
  #line: string | undefined

  constructor(editor: DocumentEditor, change: (change: () => void) => void) {
    this.#editor = editor
    this.#change = change
    setQuietChange(editor, change)
    this.#base = { addedTitle: undefined, written: new WrittenText(editor, '') }
  }

  get #now(): Version {
    return this.#versions.get(textVersionOf(this.#editor)) ?? this.#base
  }

  /** What somebody else has written holds, whatever is taken back here. */
  #begin(version: Version): void {
    this.#versions.clear()
    this.#base = version
  }

  get title(): string {
    // It is asked for at every letter: the other blocks needn't be read for it.
    const first = this.#editor.transact(({ doc }) => doc.firstChild?.firstChild)
    return first ? documentTitleOf([nodeToBlock(first, this.#editor.pmSchema) as TitledBlock]) : ''
  }

  get isTitleAdded(): boolean {
    return this.#ownBlocks().length < this.#editor.document.length
  }

  setTitle(title: string): void {
    const editor = this.#editor
    // The name of a file goes on standing there when it changes; a note's name belongs to its text.
    if (this.#now.addedTitle && this.isTitleAdded) this.#now.addedTitle = title
    if (this.title === title) return
    const [heading] = setDocumentTitle(editor.document.slice(0, 1) as TitledBlock[], title)
    this.#change(() => editor.updateBlock(editor.document[0]!, heading as PartialDocumentBlock))
  }

  repairTitle(): void {
    if (this.#editor.document[0]?.type !== 'heading') this.#now.addedTitle = ''
    this.#change(() => repairDocumentTitle(this.#editor))
  }

  /** Puts a text in place of everything. A file's name stands above a text that has no title. */
  show(markdown: string, fileTitle?: string): void {
    const editor = this.#editor
    const written = new WrittenText(editor, markdown)
    const { addedTitle, blocks: titled } = withTitle(written, fileTitle)
    this.#change(() => {
      // The kit's own way puts them in one by one.
      editor.transact(transaction => {
        const nodes = titled.map(block => documentBlockToNode(block, editor.pmSchema))
        for (const node of nodes) node.check()
        transaction.replaceWith(1, transaction.doc.content.size - 1, nodes)
        transaction.setSelection(TextSelection.create(transaction.doc, titleOf(transaction.doc)!.contentEnd))
      })
    })
    this.#begin({ addedTitle, written })
    const shown = new Map(editor.document.map(block => [block.id, block]))
    written.showAs(written.blocks.map(({ id }) => shown.get(id)))
  }

  /**
   * Puts another text in place of everything but some blocks, as an edit. Taking it back brings back the old one as it was
   * written, with what no block shows. What was edited since `before`, when the text was made, is newer than that.
   */
  rewrite(
    written: WrittenText,
    fileTitle = '',
    { before, keptBlocks }: { before: readonly Block[]; keptBlocks: readonly Block[] },
  ): void {
    const editor = this.#editor
    // A title that was part of the text stays one.
    const { addedTitle, blocks } = withTitle(written, this.isTitleAdded ? fileTitle : '')
    const version = this.#now
    const old = editor.document
    const now = new Map(old.map(block => [block.id, block]))
    const edited = new Map(
      before.flatMap(block => {
        const own = now.get(block.id)
        return own && own !== block ? [[block.id, { block, own }] as const] : []
      }),
    )
    const merged = new Set<Block>()
    const made = edited.size > 0 ? matchBlocks(before, blocks as Block[]) : []
    const wanted = (blocks as Block[]).map((block, place) => {
      const { block: base, own } = edited.get(made[place]?.id ?? '') ?? {}
      const both = own && this.#mergeBlock(base!, own, block)
      if (both) merged.add(own)
      return both ?? block
    })
    const known = new Set(wanted.map(textWithoutIds))
    const kept = new Set(keptBlocks.filter(block => !merged.has(block) && !known.has(textWithoutIds(block))))
    editor.transact(() => {
      const matched = matchBlocks(
        old.filter(block => !kept.has(block)),
        wanted,
      )
      this.#replaceBlocks(withKeptBlocks(old, matched, [...kept]) as PartialDocumentBlock[])
      this.#versions.set(textVersionOf(editor), version)
      this.#versions.set(beginTextVersion(editor), { addedTitle, written })
      const keptIds = new Set([this.#line, ...[...kept].map(({ id }) => id)])
      const shown = editor.document.filter(({ id }) => !keptIds.has(id))
      this.#showAs(
        written,
        blocks,
        (blocks as Block[]).map((block, place) =>
          wanted[place] === block ? shown[place] : { ...block, id: shown[place]!.id },
        ) as Block[],
      )
    })
    const [oldest] = this.#versions.keys()
    if (this.#versions.size > MAX_VERSIONS) this.#versions.delete(oldest!)
  }

  /**
   * Puts what somebody else has made of a text into the editor, beside what was edited there since. What stays the same
   * stays untouched, and the cursor in its words.
   */
  merge(
    base: string,
    markdown: string,
    { fileTitle, isByAgent, isEdited }: { fileTitle?: string; isByAgent?: boolean; isEdited: boolean },
  ): void {
    const editor = this.#editor
    if (editor.isFocused()) readCursor(editor.prosemirrorView)
    // An old text that is back as it was brings back what it says, and takes nothing out.
    const known = base === markdown ? undefined : base
    const written = new WrittenText(
      editor,
      isEdited ? mergeTexts(known, this.toMarkdown(), markdown, isByAgent ? keepMine : undefined) : markdown,
    )
    written.goOnFrom(this.#now.written)
    const { addedTitle, blocks } = withTitle(written, this.isTitleAdded ? this.title : fileTitle)
    // Who has changed the text alone has said nothing of its looks.
    const keyOf = isEdited || hasOldTrailers(markdown) ? (block: Block) => this.#wordsOf(block) : undefined
    this.#change(() => {
      const shown = editor.document
      // The empty line at the end goes on waiting there for what the user writes.
      const last = isEmptyLine(shown.at(-1)!) ? shown.slice(-1) : []
      const matched = matchBlocks(shown.slice(0, shown.length - last.length), blocks as Block[], keyOf)
      const end = matched.length - (last.length > 0 && isEmptyLine(matched.at(-1)!) ? 1 : 0)
      this.#replaceBlocks([...matched.slice(0, end), ...last] as PartialDocumentBlock[])
    })
    this.#begin({ addedTitle, written })
    const shown = editor.document.filter(({ id }) => id !== this.#line)
    this.#showAs(
      written,
      blocks,
      (blocks as Block[]).map((block, place) => this.#shownFor(block, shown[place])),
    )
  }

  /** Who is about to write in a line that others take away goes on in an empty one. */
  #replaceBlocks(blocks: readonly PartialDocumentBlock[]): void {
    const editor = this.#editor
    this.#line = editor.transact(transaction => {
      const gone = replaceBlocks(editor, blocks) ?? 0
      // Nothing stands above the title.
      if (gone <= 1 || !editor.isFocused()) return undefined
      let $place = transaction.doc.resolve(gone)
      while ($place.parent.type.name !== 'blockGroup') $place = transaction.doc.resolve($place.after())
      const line = { id: crypto.randomUUID(), type: 'paragraph' }
      transaction.insert($place.pos, documentBlockToNode(line, editor.pmSchema))
      transaction.setSelection(TextSelection.near(transaction.doc.resolve($place.pos + 1)))
      return line.id
    })
  }

  /** A block that two have changed, if it is still one with what both have written. */
  #mergeBlock(base: Block, own: Block, other: Block): Block | undefined {
    if (textWithoutIds(base) === textWithoutIds(other)) return own
    const [old, mine, theirs] = [base, own, other].map(block => this.#textOf(block))
    const { blocks } = new WrittenText(this.#editor, mergeTexts(old!, mine!, theirs!, keepMine))
    return blocks.length === 1 ? (blocks[0] as Block) : undefined
  }

  #wordsOf(block: Block): string {
    return splitTrailers(this.#textOf(block)).body
  }

  #textOf(block: Block): string {
    const anyBlock = JSON.parse(JSON.stringify(block, (name, value) => (name === 'id' ? '' : value)))
    return blocksToStoredMarkdown({ document: [anyBlock], schema: this.#editor.schema })
  }

  /** What the editor shows for a block that was read. Where that isn't what the text says, it is an edit of it. */
  #shownFor(read: Block, shown: Block | undefined): Block | undefined {
    const isSame =
      !shown || textWithoutIds(read) === textWithoutIds(shown) || this.#textOf(read) === this.#textOf(shown)
    return isSame ? shown : ({ ...read, id: shown.id } as Block)
  }

  #showAs(
    written: WrittenText,
    blocks: readonly { id?: string }[],
    shown: readonly (Block | undefined)[],
  ): void {
    const places = new Map(blocks.map(({ id }, place) => [id, place]))
    written.showAs(written.blocks.map(({ id }) => shown[places.get(id) ?? -1]))
  }

  toMarkdown(): string {
    const blocks = this.#ownBlocks()
    const isUnwritten = (block: Block) => block.id === this.#line && isEmptyLine(block)
    return this.#now.written.write(
      blocks.some(isUnwritten) ? blocks.filter(block => !isUnwritten(block)) : blocks,
    )
  }

  /** The blocks that belong to the text. */
  #ownBlocks(): Block[] {
    const blocks = this.#editor.document
    const [title, ...rest] = blocks
    const { addedTitle } = this.#now
    if (addedTitle === undefined || title?.type !== 'heading' || title.children.length > 0) return blocks
    const isPlain = title.content.every(item => item.type === 'text')
    return isPlain && this.title === addedTitle ? rest : blocks
  }
}

function isEmptyLine({ children, content, type }: Block): boolean {
  return type === 'paragraph' && content.length + children.length === 0
}

/** Trailers that hold no more: somebody has changed the text above them. */
function hasOldTrailers(markdown: string): boolean {
  const { colors, tableWidths } = splitTrailers(splitFrontMatter(markdown).body)
  return (
    /<!-- corvana-document-\S+ -->\s*$/.test(markdown) && colors === undefined && tableWidths === undefined
  )
}

/** The blocks to show for a text. A file's name stands above one that has no title. */
function withTitle({ blocks: read }: WrittenText, fileTitle: string | undefined) {
  const blocks = read as TitledBlock[]
  const hasTitle = isTitleHeading(blocks[0]) || (fileTitle === undefined && blocks[0]?.type === 'heading')
  return {
    addedTitle: hasTitle ? undefined : (fileTitle ?? ''),
    blocks: hasTitle ? ensureDocumentTitleHeading(blocks) : setDocumentTitle(blocks, fileTitle ?? []),
  }
}
