/*
 * Turns the stored data of documents, tables and canvases into plain text. Input is taken as
 * unknown, and what has no recognised form gives an empty string. A canvas is read shape by shape,
 * and each shape's content goes back through the document or table reader when it holds one.
 */
import { cellOf, type MultiTableDocument, readMultiTableDocument } from '../multi-table/index.ts'
import { isRecord } from '../unknown-values.ts'

/** What agents read of a Task that is context of a card: its content as text, whatever is stored of it. */

/** Pieces are joined as they are: the space between two words may stand at the end of one. */
function textOf(value: unknown): string {
  // Lists and records are followed down to their strings, in the order text, content, children.
  // Numbers and other values add nothing.
  if (typeof value === 'string') return value
  if (Array.isArray(value)) return value.map(textOf).join('')
  return isRecord(value) ? [value.text, value.content, value.children].map(textOf).join('') : ''
}

const lineOf = (value: unknown) => textOf(value).replace(/\s+/g, ' ').trim()

export function summarizeDocumentData(data: unknown): string {
  // A document stored as text keeps its inner line breaks; only blocks are squeezed into one line
  // each.
  if (typeof data === 'string') return data.trim()
  const blocks = isRecord(data) ? data.document : data
  return Array.isArray(blocks) ? blocks.map(lineOf).filter(Boolean).join('\n') : ''
}

export function summarizeMultiTableData(data: unknown): string {
  if (!isRecord(data)) return ''
  // Accepts a table either wrapped in `document` or on its own.
  const stored = isRecord(data.document) ? data.document : data
  if (!Array.isArray(stored.fields) || !Array.isArray(stored.rows)) return ''
  const outcome = readMultiTableDocument(stored)
  return outcome.kind === 'invalid' ? '' : tableText(outcome.document)
}

function tableText({ fields, rows, title }: MultiTableDocument): string {
  const shown = fields.filter(({ hidden }) => !hidden)
  const lines = rows.flatMap((row, index) => {
    const pairs = shown.flatMap(({ id, name }) => {
      const value = cellOf(row, id)
      // Only null and undefined become empty here, so 0 and false are still written out.
      const text = Array.isArray(value) ? value.map(String).join(', ') : String(value ?? '').trim()
      return text ? [`${name}=${text}`] : []
    })
    // Numbers go by the place among all rows, so a row that is left out as empty leaves a gap
    // instead of shifting the others.
    return pairs.length > 0 ? [`Row ${index + 1}: ${pairs.join('; ')}`] : []
  })
  return [`Title: ${title}`, `Fields: ${shown.map(({ name }) => name).join(' | ')}`, ...lines].join('\n')
}

export function summarizeCanvasData(data: unknown): string {
  if (!isRecord(data)) return ''
  // A canvas file has its snapshot in `data`; otherwise the value itself is taken as the snapshot.
  const { document } = isRecord(data.data) ? data.data : data
  if (!isRecord(document) || !isRecord(document.store)) return ''
  return Object.values(document.store).flatMap(layerText).join('\n\n')
}

function layerText(record: unknown): string[] {
  if (!isRecord(record) || record.typeName !== 'shape') return []
  const content = shapeContent(isRecord(record.props) ? record.props : {})
  // Shapes without any text are left out altogether, even if they have a name.
  if (!content) return []
  const type = typeof record.type === 'string' ? record.type : 'shape'
  const name = isRecord(record.meta) && typeof record.meta.name === 'string' ? record.meta.name.trim() : ''
  return [`Layer: ${name || type}\nType: ${type}\nContent: ${content}`]
}

function shapeContent({ content, document, richText, text }: Record<string, unknown>): string {
  // A list under `document` means text blocks, and a record with fields and rows means a table.
  // Other shapes fall through to their own text props.
  if (Array.isArray(document)) return summarizeDocumentData(document)
  if (isRecord(document) && document.fields && document.rows) return summarizeMultiTableData(document)
  return [text, richText, content]
    .map(value => textOf(value).trim())
    .filter(Boolean)
    .join(' ')
}
