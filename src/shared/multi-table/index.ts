export * from './attachment-list.ts'
export { cellSearchText } from './cell-text.ts'
export * from './cell-value.ts'
export { localDayStart, readDate } from './date-reading.ts'
export * from './default-document.ts'
export * from './document.ts'
export { MULTI_TABLE_DOCUMENT_SCHEMA } from './document-check.ts'
export * from './field-change.ts'
export * from './field-types.ts'
export * from './filter-operators.ts'
export * from './filters.ts'
export {
  assignOptionColors,
  type MultiTableOptionColor,
  optionColorOf,
  PRINTED_OPTION_COLORS,
} from './option-colors.ts'
export * from './option-spelling.ts'
export * from './options.ts'
export * from './parse-outcome.ts'
export * from './prefixed-id.ts'
export { serializeMultiTableDocument, storableMultiTableDocument } from './serialized-document.ts'
export { compareCellValues, sortMultiTableRows } from './sorts.ts'
export { normalizeStringList } from './value-reading.ts'
