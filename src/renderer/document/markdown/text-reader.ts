import { type BlockRecord, type BlockSchemaSource, createBlockMaker } from '../blocks/block-record.ts'
import { readsAs } from './block-state.ts'
import { DocumentLexer } from './document-lexer.ts'
import { type ReadMarkdown, readMarkdown } from './markdown-reader.ts'
import { storedForm } from './stored-form.ts'

/** So many characters may be read to find a way to write a change. */
const MOST_READ = 2_000_000

/** Reads texts to find one that says what it has to. */
export class TextReader {
  /** So many blocks the best of them said as they have to be. */
  rightCount = 0
  readonly #read = new Map<string, ReadMarkdown | undefined>()
  #length = 0
  #most = MOST_READ

  constructor(
    private readonly source: BlockSchemaSource,
    /** The addresses that labels have in the text around it. */
    private readonly links: DocumentLexer['links'],
    private readonly wanted: readonly BlockRecord[],
    /** What has to stand in it besides. */
    private readonly labels: readonly string[] = [],
  ) {}

  /** Of all that may be read, so much may be by the end of what begins now. */
  begin(share: number): void {
    this.rightCount = 0
    this.#most = MOST_READ * share
  }

  get isTired(): boolean {
    return this.#length > this.#most
  }

  /** The last one is read however long it took. To look at a text that is known takes time, too. */
  read(text: string, isLast = false): ReadMarkdown | undefined {
    this.#length += text.length / 10
    if (!this.#read.has(text) || isLast) {
      const isLost = (this.isTired && !isLast) || !this.labels.every(label => text.includes(label))
      this.#read.set(text, isLost ? undefined : this.#readAnew(text))
    }
    return this.#read.get(text)
  }

  #readAnew(text: string): ReadMarkdown | undefined {
    this.#length += text.length
    const read = readMarkdown(this.source, { body: text }, { lexer: new DocumentLexer(this.links) })
    const blocks = storedForm(read.blocks, createBlockMaker(this.source))
    const difference = this.wanted.findIndex((block, index) => !readsAs(blocks[index], block))
    if (difference === -1 && blocks.length === this.wanted.length) {
      // Within a list they would go with what is written there next.
      const texts = new Set(read.pieces.map(piece => piece.text.trimEnd()))
      return this.labels.every(label => texts.has(label)) ? read : undefined
    }
    this.rightCount = Math.max(this.rightCount, difference === -1 ? this.wanted.length : difference)
    return undefined
  }
}
