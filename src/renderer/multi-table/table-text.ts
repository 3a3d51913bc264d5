import {
  createDefaultMultiTableDocument,
  type MultiTableDocument,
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

/** Laid out as people can read and compare it. All at once is several times as fast as record by record. */
export function tableFileText(document: MultiTableDocument): string {
  const envelope: TableFileEnvelope = {
    type: 'table',
    version: 1,
    document: storableMultiTableDocument(document),
  }
  return `${JSON.stringify(envelope, null, 2)}\n`
}

export function tableTaskText(document: MultiTableDocument): string {
  return JSON.stringify({ document: storableMultiTableDocument(document) }, null, 2)
}
