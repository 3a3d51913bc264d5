import {
  createDefaultMultiTableDocument,
  type MultiTableDocument,
} from '../../../shared/multi-table/index.ts'
import { trimmedText } from '../../../shared/unknown-values.ts'
import type { Members } from './tool-arguments.ts'
import { fieldFromToolColumn } from './tool-columns.ts'
import { appendNamedRows } from './tool-records.ts'

/** A whole table from what an agent says of it. Fails with a sentence for the agent. */
export function buildMultiTableFromToolInput({ columns, rows, title }: Members): MultiTableDocument {
  const created = createDefaultMultiTableDocument()
  let document = { ...created, title: trimmedText(title) || 'Untitled' }
  if (Array.isArray(columns)) {
    const fields = columns.map(column => {
      const field = fieldFromToolColumn(column)
      if (!field) throw new Error('Every column must include a non-empty name.')
      return field
    })
    if (new Set(fields.map(({ name }) => name)).size < fields.length)
      throw new Error('Column names must be unique.')
    document = { ...document, fields, rows: [] }
  }
  if (!Array.isArray(rows)) return document
  const added = appendNamedRows({ ...document, rows: [] }, rows)
  if ('error' in added) throw new Error(added.error)
  return added.document
}
