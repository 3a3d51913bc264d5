import {
  createDefaultMultiTableDocument,
  type MultiTableDocument,
  type MultiTableRow,
  readMultiTableDocument,
  storableMultiTableDocument,
  type TableFileEnvelope,
} from '../../shared/multi-table/index.ts'
import { UnreadableContent } from '../surface/stored-text.ts'

/**
 * Reads what is stored of a table: in the data of a Task, or in a file, which older versions wrote without its envelope.
 * What was never written is a new table. Anything else is no table, and must not be taken for a new one.
 */
export function readTableText(text: string | undefined): MultiTableDocument {
  const stored = text === undefined ? {} : parse(text)
  const isObject = typeof stored === 'object' && stored !== null && !Array.isArray(stored)
  if (isObject && 'document' in stored) return readTable(stored.document)
  const isNew = isObject && (Object.keys(stored).length === 0 || isEmptyEnvelope(stored))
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
/** What is written around records that stand as deep in lists as they stand in a table's text. */
const BEFORE_BLOCK = '[\n  [\n    [\n'
const AFTER_BLOCK = '\n    ]\n  ]\n]'
const NO_ROWS = '\n    "rows": []'

/** The records of one table as they were last written, some at a time. Only where one has changed is written anew. */
export class WrittenRows {
  #blocks: { rows: readonly MultiTableRow[]; text: string }[] = []

  textOf(rows: readonly MultiTableRow[]): string {
    const count = Math.ceil(rows.length / BLOCK_LENGTH)
    this.#blocks = Array.from({ length: count }, (_, index) => {
      const block = rows.slice(index * BLOCK_LENGTH, (index + 1) * BLOCK_LENGTH)
      const known = this.#blocks[index]
      if (known && isSameBlock(known.rows, block)) return known
      const text = JSON.stringify([[block]], null, 2).slice(BEFORE_BLOCK.length, -AFTER_BLOCK.length)
      return { rows: block, text }
    })
    return this.#blocks.map(({ text }) => text).join(',\n')
  }
}

function isSameBlock(one: readonly MultiTableRow[], other: readonly MultiTableRow[]): boolean {
  const isSame = ({ cells, id }: MultiTableRow, index: number) =>
    cells === other[index]!.cells && id === other[index]!.id
  return one.length === other.length && one.every(isSame)
}

/** Laid out as people can read and compare it. */
export function tableFileText(document: MultiTableDocument, written = new WrittenRows()): string {
  const { rows, ...others } = storableMultiTableDocument(document)
  const envelope: TableFileEnvelope = { type: 'table', version: 1, document: withoutRows(others) }
  return `${withRows(envelope, rows, written)}\n`
}

export function tableTaskText(document: MultiTableDocument, written = new WrittenRows()): string {
  const { rows, ...others } = storableMultiTableDocument(document)
  return withRows({ document: withoutRows(others) }, rows, written)
}

/** The members in the order in which they are stored. */
function withoutRows({ fields, ...others }: Omit<MultiTableDocument, 'rows'>): MultiTableDocument {
  return { fields, rows: [], ...others }
}

function withRows(envelope: object, rows: readonly MultiTableRow[], written: WrittenRows): string {
  const text = JSON.stringify(envelope, null, 2)
  if (rows.length === 0) return text
  return text.replace(NO_ROWS, () => `\n    "rows": [\n${written.textOf(rows)}\n    ]`)
}
