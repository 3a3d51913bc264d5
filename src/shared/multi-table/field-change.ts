/*
 * Edits a table's columns by building new documents, rows and views around the parts that stay the
 * same. A change runs in a fixed order: the cells are converted first, the field is rebuilt, its
 * options are gathered from the converted cells, and the whole document is then checked. Deleting
 * a field also takes its cells and its mentions in views. An undefined value means "remove this"
 * throughout, for cells as for members of fields and views.
 */
import { linkItemsToPlainText } from './attachment-list.ts'
import { cellValueForEditor, coerceCellValue } from './cell-value.ts'
import {
  cellOf,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
  type MultiTableView,
  type MultiTableViewType,
} from './document.ts'
import { checkMultiTableDocument } from './document-check.ts'
import {
  FIELD_TYPES,
  holdsList,
  isLinkFieldType,
  isSelectOrMultiSelect,
  type MultiTableFieldType,
} from './field-types.ts'
import { assignOptionColors } from './option-colors.ts'
import { optionSpeller } from './option-spelling.ts'
import { mergeUniqueOptions } from './options.ts'

/** The members to replace. One that is present without a value is cleared. Colours follow from the options. */
export type MultiTableFieldChange = Partial<Omit<MultiTableField, 'id' | 'optionColors'>>

export interface MultiTableFieldChangeResult {
  applied: boolean
  /** The given document itself when the change was not applied. */
  document: MultiTableDocument
}

/** Changes one field. A new type converts its cells; options that cells still use always stay. */
export function changeMultiTableField(
  document: MultiTableDocument,
  fieldId: string,
  change: MultiTableFieldChange,
): MultiTableFieldChangeResult {
  const field = document.fields.find(({ id }) => id === fieldId)
  if (!field) return { applied: false, document }
  const type = change.type ?? field.type
  // Cells are touched only when the type differs. New options on a field that keeps its type leave
  // the cells as they are spelled.
  const rows = type === field.type ? document.rows : convertRows(document.rows, field, type, change.options)
  // Needs the converted rows, since the options are collected from what the cells hold after the
  // conversion.
  const changed = withOptions(changedField(field, type, change), field, change.options, rows)
  const fields = document.fields.map(other => (other === field ? changed : other))
  // The check covers the entire document, so a fault anywhere in it makes the change fail. On
  // success the caller gets the document that the check returns, not the one put together here.
  const checked = checkMultiTableDocument({ ...document, fields, rows }).document
  return checked ? { applied: true, document: checked } : { applied: false, document }
}

/**
 * An unknown id returns the given document itself, so callers can compare by identity.
 */
export function deleteMultiTableField(document: MultiTableDocument, fieldId: string): MultiTableDocument {
  if (!document.fields.some(({ id }) => id === fieldId)) return document
  return {
    ...document,
    fields: document.fields.filter(({ id }) => id !== fieldId),
    rows: document.rows.map(row => withCell(row, fieldId, undefined)),
    views: document.views.map(view => removeFieldFromView(view, fieldId)),
  }
}

/** The view without any mention of the field; lists that are then empty go too. */
export function removeFieldFromView(view: MultiTableView, fieldId: string): MultiTableView {
  const unlessField = (id: string | undefined) => (id === fieldId ? undefined : id)
  const otherIds = (ids: string[] | undefined) => nonEmpty(ids?.filter(id => id !== fieldId))
  // Members set to undefined above are dropped as keys, so a view that loses its only filter has
  // no `filters` at all.
  return withoutUndefined({
    ...view,
    calendarDateFieldId: unlessField(view.calendarDateFieldId),
    coverFieldId: unlessField(view.coverFieldId),
    groupByFieldId: unlessField(view.groupByFieldId),
    titleFieldId: unlessField(view.titleFieldId),
    displayFieldIds: otherIds(view.displayFieldIds),
    fieldOrder: otherIds(view.fieldOrder),
    hiddenFieldIds: otherIds(view.hiddenFieldIds),
    filters: nonEmpty(view.filters?.filter(filter => filter.fieldId !== fieldId)),
    sorts: nonEmpty(view.sorts?.filter(sort => sort.fieldId !== fieldId)),
  })
}

/** A converted text that the new type can't show is dropped. */
export function normalizeConvertedCell(
  type: MultiTableFieldType,
  value: MultiTableCellValue | undefined,
): MultiTableCellValue | undefined {
  // Only texts are converted, and only for types with a `convert`. A date column drops a text that
  // `readDate` can't read, while a number or a list passes unchanged.
  const { convert } = FIELD_TYPES[type]
  return typeof value === 'string' && convert ? convert(value) : value
}

/** A table shows its grid once; every other layout can be added again. */
export function canAddViewType(document: MultiTableDocument, type: MultiTableViewType): boolean {
  return type !== 'table' || !document.views.some(view => view.type === 'table')
}

function changedField(
  field: MultiTableField,
  type: MultiTableFieldType,
  change: MultiTableFieldChange,
): MultiTableField {
  // Options and colours are taken out of both sides here. `withOptions` puts them back for option
  // types alone, so a column that becomes text keeps neither.
  const { options: _options, optionColors: _colors, ...kept } = field
  const { options: _requested, ...members } = change
  const retyped: Partial<MultiTableField> =
    type === field.type
      ? {}
      : {
          renderer: type === 'boolean' ? 'checkbox' : undefined,
          role: undefined,
          source: { kind: 'manual' },
        }
  // The order decides who wins: the change overrides the resets of a new type, and `type` comes
  // last so that an undefined one in the change can't erase it.
  return withoutUndefined({ ...kept, ...retyped, ...members, type })
}

function withOptions(
  changed: MultiTableField,
  field: MultiTableField,
  requested: string[] | undefined,
  rows: readonly MultiTableRow[],
): MultiTableField {
  if (!isSelectOrMultiSelect(changed.type)) return changed
  // `flatMap` opens lists, so a multi-select cell gives each of its entries and a select cell its
  // one text. Empty cells give nothing.
  const used = rows.flatMap(row => cellOf(row, field.id) ?? []).filter(value => typeof value === 'string')
  // With options Open and Done, a request for Open alone still ends with Done as well if a cell
  // holds it.
  const options = mergeUniqueOptions(requested ?? field.options ?? [], used)
  return { ...changed, options, optionColors: assignOptionColors(options, field.optionColors) }
}

function convertRows(
  rows: readonly MultiTableRow[],
  field: MultiTableField,
  type: MultiTableFieldType,
  options = field.options,
): MultiTableRow[] {
  const spell = isSelectOrMultiSelect(type) ? optionSpeller({ options }) : undefined
  return rows.map(row => {
    const value = cellOf(row, field.id)
    if (value === undefined) return row
    const converted = convertCell(value, field, type)
    // A conversion that leaves undefined removes the cell from its row.
    return withCell(row, field.id, spell ? spell(converted) : converted)
  })
}

function convertCell(
  value: MultiTableCellValue,
  field: MultiTableField,
  type: MultiTableFieldType,
): MultiTableCellValue | undefined {
  const takesList = holdsList(type)
  // A list goes over only to a type that holds lists; for others the cell is emptied.
  if (Array.isArray(value) && !takesList) return undefined
  let converted = cellValueForEditor(field, value)
  if (typeof converted === 'string') {
    // Must come before the wrapping into a list, as it works on the bare text. Between two
    // attachment types the stored form stays.
    if (isLinkFieldType(field.type) && !isLinkFieldType(type))
      converted = linkItemsToPlainText(converted).trim()
    if (takesList) converted = [converted]
  }
  return normalizeConvertedCell(type, coerceCellValue({ type }, converted))
}

/** The row with this cell set or emptied; the same row when it had none to empty. */
function withCell(
  row: MultiTableRow,
  fieldId: string,
  value: MultiTableCellValue | undefined,
): MultiTableRow {
  // A cell is never added here, only replaced or removed. `hasOwn` keeps an id such as
  // "constructor" from matching an inherited member.
  if (!Object.hasOwn(row.cells, fieldId)) return row
  const { [fieldId]: _previous, ...cells } = row.cells
  return { ...row, cells: value === undefined ? cells : { ...row.cells, [fieldId]: value } }
}

function nonEmpty<T>(list: T[] | undefined): T[] | undefined {
  return list?.length === 0 ? undefined : list
}

/**
 * Shallow, and only undefined goes: false, null and empty texts stay.
 */
function withoutUndefined<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T
}
