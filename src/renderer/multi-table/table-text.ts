import {
  createDefaultMultiTableDocument,
  type MultiTableDocument,
  type MultiTableRow,
  readMultiTableDocument,
  storableMultiTableDocument,
  type TableFileEnvelope,
} from '../../shared/multi-table/index.ts'
import { isRecord } from '../../shared/unknown-values.ts'
import { UnreadableContent } from '../surface/stored-text.ts'

/**
 * Reads what is stored of a table: in the data of a Task, or in a file, which older versions wrote without its envelope.
 * What was never written is a new table. Anything else is no table, and must not be taken for a new one.
 */
export function readTableText(text: string | undefined): MultiTableDocument {
  const stored = text === undefined ? {} : parse(text)
  if (isRecord(stored) && 'document' in stored) return readTable(stored.document)
  const isNew = isRecord(stored) && (Object.keys(stored).length === 0 || isEmptyEnvelope(stored))
  return isNew ? createDefaultMultiTableDocument() : readTable(stored)
}

function isEmptyEnvelope(stored: object): boolean {
  return 'type' in stored && stored.type === 'table' && !('fields' in stored)
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (cause) {
    throw new UnreadableContent('It holds no table.', { cause })
  }
}

function readTable(value: unknown): MultiTableDocument {
  const outcome = readMultiTableDocument(value)
  if (outcome.kind === 'invalid') throw new UnreadableContent('It holds no table that can be read here.')
  return outcome.document
}

const BLOCK_LENGTH = 250

interface WrittenBlock {
  rows: readonly MultiTableRow[]
  text: string
}

/**
 * The records of one table as they were last written, some at a time. Only those that have changed are checked and
 * written anew.
 */
export class WrittenRows {
  readonly #depth: number
  #blocks: readonly WrittenBlock[] = []
  #fields: MultiTableDocument['fields'] | undefined

  /** `depth`: in how many objects the records stand, from the table on outwards. */
  constructor(depth = 2) {
    this.#depth = depth
  }

  /**
   * Writes the records of a table that was opened, in steps: with the first letter typed there it would hold up the next
   * ones.
   */
  *prepare(document: MultiTableDocument): Generator<void, void> {
    const { fields } = document
    const blocks: WrittenBlock[] = []
    for (let index = 0; index * BLOCK_LENGTH < document.rows.length; index++) {
      yield
      blocks.push(this.#blockOf(document, index))
    }
    this.#blocks = blocks
    this.#fields = fields
  }

  /** The whole table as its text, around which an envelope stands. Fails for one that must not be stored. */
  piecesOf(document: MultiTableDocument, envelope: (table: MultiTableDocument) => object): string[] {
    const { fields, rows } = document
    // The members in the order in which they are stored.
    const table = storableMultiTableDocument({ ...document, rows: [] })
    const count = Math.ceil(rows.length / BLOCK_LENGTH)
    const blocks = Array.from({ length: count }, (_, index) => this.#blockOf(document, index))
    assertDifferentIds(rows)
    this.#blocks = blocks
    this.#fields = fields
    const text = JSON.stringify(envelope(table), null, 2)
    if (rows.length === 0) return [text]
    const indent = '  '.repeat(this.#depth)
    const noRows = `\n${indent}"rows": []`
    const place = text.indexOf(noRows)
    const texts = blocks.flatMap((block, index) => (index === 0 ? [block.text] : [',\n', block.text]))
    const end = text.slice(place + noRows.length)
    return [`${text.slice(0, place)}\n${indent}"rows": [\n`, ...texts, `\n${indent}]${end}`]
  }

  #blockOf(document: MultiTableDocument, index: number): WrittenBlock {
    const rows = document.rows.slice(index * BLOCK_LENGTH, (index + 1) * BLOCK_LENGTH)
    const known = this.#blocks[index]
    const isSame = known !== undefined && isSameBlock(known.rows, rows)
    if (isSame && document.fields === this.#fields) return known
    const { rows: storable } = storableMultiTableDocument({ ...document, rows })
    return isSame ? known : { rows, text: textOfBlock(storable, this.#depth) }
  }
}

/** Written as deep in lists as they stand in the table's text. What these add is as long before as behind. */
function textOfBlock(rows: readonly MultiTableRow[], depth: number): string {
  let nested: unknown = rows
  for (let list = 0; list < depth; list++) nested = [nested]
  const added = (depth + 1) * (depth + 2)
  return JSON.stringify(nested, null, 2).slice(added, -added)
}

function isSameBlock(one: readonly MultiTableRow[], other: readonly MultiTableRow[]): boolean {
  const isSame = ({ cells, id }: MultiTableRow, index: number) =>
    cells === other[index]!.cells && id === other[index]!.id
  return one.length === other.length && one.every(isSame)
}

/** Within a block the check of the table has looked. */
function assertDifferentIds(rows: readonly MultiTableRow[]): void {
  if (new Set(rows.map(({ id }) => id)).size !== rows.length)
    throw new Error('Two records of the table have the same ID.')
}

/** Laid out as people can read and compare it. */
export function tableFilePieces(document: MultiTableDocument, written = new WrittenRows()): string[] {
  const envelope = (table: MultiTableDocument): TableFileEnvelope => ({
    type: 'table',
    version: 1,
    document: table,
  })
  return [...written.piecesOf(document, envelope), '\n']
}

/** The text of a table that stands in another one, as `serializeMultiTableDocument` writes it. */
export class EmbeddedTableWriter {
  readonly #written = new WrittenRows(1)

  write(document: MultiTableDocument): string {
    return `${this.#written.piecesOf(document, table => table).join('')}\n`
  }
}

export function tableTaskPieces(document: MultiTableDocument, written = new WrittenRows()): string[] {
  return written.piecesOf(document, table => ({ document: table }))
}
