import { nodeToBlock } from '@blocknote/core'
import { TextSelection } from 'prosemirror-state'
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
import { findParts, type Keyed, mergeChanges } from './markdown/merge-changes.ts'
import { WrittenText } from './markdown/written-text.ts'
import { setQuietChange } from './quiet-change.ts'
import { repairDocumentTitle } from './repair-title.ts'
import { matchBlocks, replaceBlocks, textWithoutIds, withKeptBlocks } from './replace-blocks.ts'
import { documentBlockToNode } from './table/table-nodes.ts'
import { beginTextVersion, textVersionOf } from './text-version.ts'

type Block = DocumentEditor['document'][number]

interface KeyedBlock extends Keyed {
  block: Block
}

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
   * written, with what no block shows.
   */
  rewrite(written: WrittenText, fileTitle = '', keptBlocks: readonly Block[] = []): void {
    const editor = this.#editor
    // A title that was part of the text stays one.
    const { addedTitle, blocks } = withTitle(written, this.isTitleAdded ? fileTitle : '')
    const before = this.#now
    const known = new Set((blocks as Block[]).map(textWithoutIds))
    const kept = new Set(keptBlocks.filter(block => !known.has(textWithoutIds(block))))
    editor.transact(() => {
      const old = editor.document
      const wanted = matchBlocks(
        old.filter(block => !kept.has(block)),
        blocks as Block[],
      )
      replaceBlocks(editor, withKeptBlocks(old, wanted, [...kept]) as PartialDocumentBlock[])
      this.#versions.set(textVersionOf(editor), before)
      this.#versions.set(beginTextVersion(editor), { addedTitle, written })
      const keptIds = new Set([...kept].map(({ id }) => id))
      const shown = editor.document.filter(({ id }) => !keptIds.has(id))
      const places = new Map(blocks.map(({ id }, place) => [id, place]))
      written.showAs(written.blocks.map(({ id }) => shown[places.get(id) ?? -1]))
    })
    const [oldest] = this.#versions.keys()
    if (this.#versions.size > MAX_VERSIONS) this.#versions.delete(oldest!)
  }

  /**
   * Puts what somebody else has made of a text into the editor, beside what was edited there since. Blocks that stay the
   * same stay untouched, and with them the cursor.
   */
  merge(
    base: string,
    markdown: string,
    { fileTitle, isEdited }: { fileTitle?: string; isEdited: boolean },
  ): void {
    const editor = this.#editor
    const written = new WrittenText(editor, markdown)
    const own = this.#ownBlocks()
    const read = written.blocks as Block[]
    const old = isEdited ? (new WrittenText(editor, base).blocks as Block[]) : own
    const [before, mine, theirs] = this.#keyed(old, own, read)
    const merged = mergeChanges(before, mine, theirs)
    const hasTitle = isTitleHeading(merged[0]?.block as TitledBlock | undefined)
    const hadAddedTitle = this.isTitleAdded
    let { addedTitle } = this.#now
    this.#change(() => {
      if (!hasTitle && !hadAddedTitle) {
        const [title] = setDocumentTitle<TitledBlock>([], fileTitle ?? [])
        editor.insertBlocks([title as PartialDocumentBlock], editor.document[0]!, 'before')
        addedTitle = fileTitle ?? ''
      }
      this.#replace(mine, this.#withOwnTables(mine, merged))
      if (hasTitle && hadAddedTitle) editor.removeBlocks([editor.document[0]!])
    })
    this.#begin({ addedTitle: hasTitle ? undefined : addedTitle, written })
    const [parts, shown] = this.#keyed(read, this.#ownBlocks())
    written.showAs(findParts(parts, shown).map(place => (place === undefined ? place : shown[place]!.block)))
  }

  toMarkdown(): string {
    return this.#now.written.write(this.#ownBlocks())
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

  /** Tells what is the same in texts. Where all begin or end alike they aren't written for it: a long one takes seconds. */
  #keyed<Texts extends (readonly Block[])[]>(...texts: Texts): { [Text in keyof Texts]: KeyedBlock[] } {
    const { schema } = this.#editor
    const [first] = texts as readonly (readonly Block[])[]
    const shortest = Math.min(...texts.map(({ length }) => length))
    const isSame = (place: number) => {
      const text = textWithoutIds(first!.at(place)!)
      return texts.every(blocks => textWithoutIds(blocks.at(place)!) === text)
    }
    let start = 0
    while (start < shortest && isSame(start)) start++
    let end = 0
    while (end < shortest - start && isSame(-1 - end)) end++
    const keyOf = (block: Block) => {
      const anyBlock = JSON.parse(JSON.stringify(block, (name, value) => (name === 'id' ? '' : value)))
      return blocksToStoredMarkdown({ document: [anyBlock], schema })
    }
    const keyed = texts.map(blocks =>
      blocks.map((block, index) => {
        if (index < start) return { block, key: `from start ${index}` }
        const fromEnd = blocks.length - index
        return { block, key: fromEnd <= end ? `from end ${fromEnd}` : keyOf(block) }
      }),
    )
    return keyed as { [Text in keyof Texts]: KeyedBlock[] }
  }

  /** Of a table that others have changed in its place only the text is exchanged: somebody may be typing in it. */
  #withOwnTables(shown: readonly KeyedBlock[], wanted: readonly KeyedBlock[]): readonly KeyedBlock[] {
    const known = new Set(shown)
    const isInPlace = (part: KeyedBlock, index: number) => !known.has(part) || part === shown[index]
    if (wanted.length !== shown.length || !wanted.every(isInPlace)) return wanted
    return wanted.map((part, index) => {
      const own = shown[index]!
      if (part === own || part.block.type !== 'multiTable' || own.block.type !== 'multiTable') return part
      this.#editor.updateBlock(own.block, { props: part.block.props, type: 'multiTable' })
      return own
    })
  }

  #replace(shown: readonly KeyedBlock[], wanted: readonly KeyedBlock[]): void {
    const editor = this.#editor
    const old = new Set(shown)
    let above: Block | undefined
    let added: PartialDocumentBlock[] = []
    const insert = () => {
      if (added.length > 0) {
        const below = above ? undefined : shown[0]?.block
        editor.insertBlocks(added, above ?? below ?? editor.document.at(-1)!, below ? 'before' : 'after')
      }
      added = []
    }
    for (const part of wanted) {
      if (old.delete(part)) {
        insert()
        above = part.block
      } else {
        added.push({ ...part.block, id: undefined } as PartialDocumentBlock)
      }
    }
    insert()
    if (old.size > 0) editor.removeBlocks([...old].map(part => part.block))
  }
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
