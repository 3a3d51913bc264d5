export * from './attachment-list.ts'
export { cellSearchText, cellValueText, normalizeSearchText } from './cell-text.ts'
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
  convertV2CellValue,
  convertV2ToV3,
  isOptionFieldType,
  migrateFieldToV3,
  migrateMislabeledV3,
  migrateMultiTableV1,
  migrateMultiTableV2,
  parseV1MultiSelect,
  uniqueLegacyOptions,
} from './legacy-document.ts'
export {
  assignOptionColors,
  hashedOptionColor,
  MULTI_TABLE_OPTION_COLORS,
  type MultiTableOptionColor,
  type OptionColorMap,
  optionColorOf,
  PRINTED_OPTION_COLORS,
} from './option-colors.ts'
export * from './option-spelling.ts'
export * from './options.ts'
export * from './parse-outcome.ts'
export * from './prefixed-id.ts'
export { serializeMultiTableDocument, storableMultiTableDocument } from './serialized-document.ts'
export { compareCellValues, sortMultiTableRows } from './sorts.ts'
export { recoverUnknownFieldTypes } from './unknown-field-types.ts'
export { isTruthyText, normalizeStringList, numberFromText, uniqueStringsOf } from './value-reading.ts'
