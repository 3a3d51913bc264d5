import {
  cellOf,
  cellSearchText,
  FIELD_TYPES,
  isLinkFieldType,
  type MultiTableCellValue,
  type MultiTableField,
  type MultiTableRow,
} from '../../../shared/multi-table/index.ts'

/** How a record is told in a few words, wherever it has no row of its own. */

const SUMMARY_LIMIT = 4
export const UNTITLED = 'New page'

export function titleFieldOf(
  fields: readonly MultiTableField[],
  titleFieldId?: string,
): MultiTableField | undefined {
  return (
    fields.find(({ id }) => id === titleFieldId) ?? fields.find(({ type }) => type === 'text') ?? fields[0]
  )
}

export function recordTitle(row: MultiTableRow, titleField: MultiTableField | undefined): string {
  return (titleField && propertyText(titleField, cellOf(row, titleField.id)).trim()) || UNTITLED
}

export function propertyText(field: MultiTableField, value: MultiTableCellValue | undefined): string {
  if (value === undefined) return ''
  if (field.type === 'boolean') return value === true ? 'Checked' : ''
  // Of links and files the addresses, too.
  if (isLinkFieldType(field.type)) return cellSearchText(field, value)
  return FIELD_TYPES[field.type].text(value)
}

/** What is told of a record beside its title. */
export function summaryFieldsOf(
  fields: readonly MultiTableField[],
  ...others: (MultiTableField | undefined)[]
): MultiTableField[] {
  return fields.filter(field => !field.hidden && !others.includes(field)).slice(0, SUMMARY_LIMIT)
}
