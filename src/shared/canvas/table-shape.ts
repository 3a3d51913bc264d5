import { createDefaultMultiTableDocument } from '../multi-table/default-document.ts'
import type { MultiTableDocument } from '../multi-table/document.ts'
import { readMultiTableDocument } from '../multi-table/parse-outcome.ts'

export interface ShapeTableReading {
  document: MultiTableDocument
  loadError?: string
  /** It was stored by an older version, and is to be stored anew. */
  migrated: boolean
}

export function readMultiTableShapeDocument(stored: unknown): ShapeTableReading {
  if (stored === undefined) return { document: createDefaultMultiTableDocument(), migrated: false }
  const outcome = readMultiTableDocument(stored)
  if (outcome.kind !== 'invalid') {
    return { document: outcome.document, migrated: outcome.kind === 'migrated' }
  }
  const loadError = 'Unsupported multi-table document.'
  return { document: createDefaultMultiTableDocument(), loadError, migrated: false }
}

/** What can be read in a table, for searches and for agents. */
export function multiTableShapeText({ fields, rows, title }: MultiTableDocument): string {
  const values = rows.flatMap(row => Object.values(row.cells))
  return [title, ...fields.map(({ name }) => name), ...values]
    .map(value => (Array.isArray(value) ? value.map(String).join(' ') : String(value ?? '').trim()))
    .filter(text => text !== '')
    .join('\n')
}
