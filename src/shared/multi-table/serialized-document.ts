import type { MultiTableDocument, MultiTableField } from './document.ts'
import { MULTI_TABLE_DOCUMENT_SCHEMA } from './document-check.ts'
import { isSelectOrMultiSelect } from './field-types.ts'
import { assignOptionColors } from './option-colors.ts'

/** The document with its members in the stored order. Fails with the problems of an invalid one. */
export function storableMultiTableDocument(document: MultiTableDocument): MultiTableDocument {
  const { fields, rows, title, version, views } = MULTI_TABLE_DOCUMENT_SCHEMA.parse(
    completeOptionColors(document),
  )
  // Rows are kept as they came; fields and views have left their schemas in the stored order.
  const orderedRows = rows.map(({ cells, id }) => ({ cells, id }))
  return { fields, rows: orderedRows, title, version, views }
}

/** The stored text of a document: the same text for the same content. */
export function serializeMultiTableDocument(document: MultiTableDocument): string {
  return `${JSON.stringify(storableMultiTableDocument(document), null, 2)}\n`
}

/** Gives every option a colour and drops those of former options. */
export function completeOptionColors(document: MultiTableDocument): MultiTableDocument {
  return { ...document, fields: document.fields.map(completeFieldColors) }
}

function completeFieldColors(field: MultiTableField): MultiTableField {
  if (!isSelectOrMultiSelect(field.type)) return field
  const options = field.options ?? []
  return { ...field, options, optionColors: assignOptionColors(options, field.optionColors) }
}
