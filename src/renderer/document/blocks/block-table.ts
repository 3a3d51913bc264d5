import {
  createDefaultMultiTableDocument,
  type MultiTableDocument,
  parseMultiTableDocument,
  serializeMultiTableDocument,
} from '../../../shared/multi-table/index.ts'
import { EmbeddedTableWriter } from '../../multi-table/index.ts'
import { rememberCanonical } from './multi-table-text.ts'

export type TableChange = MultiTableDocument | ((document: MultiTableDocument) => MultiTableDocument)

/** The text of a new table in a document. */
export function createDatabaseBlockDocument(): string {
  return serializeMultiTableDocument({ ...createDefaultMultiTableDocument(), title: 'Database' })
}

/**
 * The table that a block holds as text. The one that was written last is answered for its text as long as that stands
 * there: one that was read anew would pass for another edit.
 */
export class BlockTable {
  #known: { document: MultiTableDocument | undefined; text: string } | undefined
  readonly #readText: () => string
  readonly #writeText: (text: string) => void
  readonly #writer = new EmbeddedTableWriter()

  constructor(readText: () => string, writeText: (text: string) => void) {
    this.#readText = readText
    this.#writeText = writeText
  }

  /** Nothing when the text is no table. It then stays as it is. */
  read(text = this.#readText()): MultiTableDocument | undefined {
    if (this.#known?.text !== text) {
      const outcome = parseMultiTableDocument(text)
      this.#known = { document: outcome.kind === 'invalid' ? undefined : outcome.document, text }
    }
    return this.#known.document
  }

  readonly change = (change: TableChange): void => {
    const document = this.read()
    if (!document) return
    const changed = typeof change === 'function' ? change(document) : change
    if (changed === document) return
    const text = rememberCanonical(this.#writer.write(changed))
    this.#known = { document: changed, text }
    this.#writeText(text)
  }
}
