/*
 * Rescues a version 3 document in which some fields have types that `isFieldType` rejects. The
 * first pass rewrites those fields as manual text fields and collects their ids; the second needs
 * these ids to turn the matching cells into text. Fields, rows and cells of an unexpected shape go
 * on untouched, and the document check at the end decides about the whole.
 */
import { isRecord } from '../unknown-values.ts'
import type { MultiTableDocument } from './document.ts'
import { checkMultiTableDocument } from './document-check.ts'
import { isFieldType } from './field-types.ts'

/** Turns fields of types that this version doesn't know into text fields. Undefined when there are none. */
export function recoverUnknownFieldTypes(value: unknown): MultiTableDocument | undefined {
  if (!isRecord(value) || value.version !== 3) return undefined
  if (!Array.isArray(value.fields) || !Array.isArray(value.rows)) return undefined
  const recovered = new Set<string>()
  const fields = value.fields.map((field: unknown) => {
    if (!isRecord(field) || typeof field.id !== 'string' || typeof field.type !== 'string') return field
    if (isFieldType(field.type)) return field
    recovered.add(field.id)
    // Nothing else is carried over, so settings that belonged to the unknown type are dropped.
    const { hidden, id, name, width } = field
    return {
      ...(typeof hidden === 'boolean' && { hidden }),
      id,
      name,
      source: { kind: 'manual' },
      ...(Number.isFinite(width) && { width }),
      type: 'text',
    }
  })
  if (recovered.size === 0) return undefined
  const rows = value.rows.map((row: unknown) => {
    if (!isRecord(row) || !isRecord(row.cells)) return row
    const cells = Object.entries(row.cells).flatMap(([fieldId, cell]) => {
      if (!recovered.has(fieldId)) return [[fieldId, cell]]
      const text = textOf(cell)
      // A cell without text loses its entry: ["a", "b"] becomes "a, b" and 3 becomes "3", but null
      // or an object is left out.
      return text === '' ? [] : [[fieldId, text]]
    })
    return { ...row, cells: Object.fromEntries(cells) }
  })
  return checkMultiTableDocument({ ...value, fields, rows }).document
}

function textOf(cell: unknown): string {
  if (typeof cell === 'string') return cell
  if (typeof cell === 'boolean' || Number.isFinite(cell)) return String(cell)
  return Array.isArray(cell) && cell.every(entry => typeof entry === 'string') ? cell.join(', ') : ''
}
