/*
 * Converts tables stored as version 1 or 2 into the current document. A version 1 table is first
 * raised to version 2, which means gathering options from its cells and taking its multi-select
 * texts apart; `convertV2ToV3` then rewrites fields and cells and leaves the final judgement to
 * `checkMultiTableDocument`. The strict schemas at the entrances turn away other versions and
 * unknown members, so a caller can try one migration after another. Conversion is all or nothing:
 * a single cell that can't be converted gives undefined for the whole table.
 */
import { z } from 'zod'
import { isRecord } from '../unknown-values.ts'
import { coerceCellValue } from './cell-value.ts'
import {
  DATE_FORMATS,
  DATE_MODES,
  MULTI_TABLE_VIEW_SCHEMA,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  TIME_FORMATS,
  viewFieldIds,
} from './document.ts'
import { checkMultiTableDocument } from './document-check.ts'
import { idText } from './id-text.ts'
import { assignOptionColors, OPTION_COLOR_MAP_SCHEMA } from './option-colors.ts'
import { optionKey } from './options.ts'

/** Versions 1 and 2. Each step leaves its input as it is and answers undefined when it can't convert it. */

const LEGACY_FIELD_TYPES = [
  'checkbox',
  'created-time',
  'date',
  'file',
  'link',
  'multi-select',
  'number',
  'person',
  'priority',
  'select',
  'status',
  'text',
] as const
type LegacyFieldType = (typeof LEGACY_FIELD_TYPES)[number]

/** What cells of these types could hold without the field listing it. */
const LEGACY_DEFAULT_OPTIONS: Partial<Record<LegacyFieldType, string[]>> = {
  priority: ['High', 'Medium', 'Low'],
  status: ['Open', 'In progress', 'Resolved'],
}

const LegacyFieldSchema = z.strictObject({
  dateFormat: z.enum(DATE_FORMATS).optional(),
  dateMode: z.enum(DATE_MODES).optional(),
  hidden: z.boolean().optional(),
  id: idText,
  name: idText,
  optionColors: OPTION_COLOR_MAP_SCHEMA.optional(),
  options: z.array(idText).optional(),
  timeFormat: z.enum(TIME_FORMATS).optional(),
  type: z.enum(LEGACY_FIELD_TYPES),
  width: z.number().optional(),
})
export type LegacyField = z.infer<typeof LegacyFieldSchema>

/**
 * Strict, so a view that has `filterConjunction` fails the schema instead of losing that member
 * unnoticed.
 */
const LegacyViewSchema = MULTI_TABLE_VIEW_SCHEMA.omit({ filterConjunction: true }).strict()

function legacyDocumentSchema<Version extends number, Cell>(
  version: Version,
  isCell: (v: unknown) => v is Cell,
) {
  // A custom check hands the record on as it is, so a cell of a field with the ID "__proto__"
  // isn't dropped, as `z.record` would do.
  const cells = z.custom<Record<string, Cell>>(value => isRecord(value) && Object.values(value).every(isCell))
  return z.strictObject({
    fields: z.array(LegacyFieldSchema),
    rows: z.array(z.strictObject({ cells, id: idText })),
    title: z.string(),
    version: z.literal(version),
    views: z.array(LegacyViewSchema),
  })
}

const isText = (value: unknown) => typeof value === 'string'
const isIdText = (value: unknown) => typeof value === 'string' && value.trim() !== ''
/**
 * A text may be blank, which means an empty cell, but a blank entry in a list is refused: '' and
 * [] pass, [' '] doesn't.
 */
const isV2Cell = (value: unknown): value is string | string[] =>
  isText(value) || (Array.isArray(value) && value.every(isIdText))

const V1DocumentSchema = legacyDocumentSchema(1, isText)
const V2DocumentSchema = legacyDocumentSchema(2, isV2Cell)
export type V2Document = z.infer<typeof V2DocumentSchema>

/**
 * Must agree with the cases of `migrateFieldToV3` that spread `withOptions`: a type missing here
 * would have its version 1 options refused as stray, and its cells would add none.
 */
export function isOptionFieldType(type: LegacyFieldType): boolean {
  return type === 'multi-select' || type === 'priority' || type === 'select' || type === 'status'
}

/** Version 1 kept options only by using them: they are collected from the cells. */
export function migrateMultiTableV1(value: unknown): MultiTableDocument | undefined {
  const parsed = V1DocumentSchema.safeParse(value)
  if (!parsed.success) return undefined
  const { fields, rows, title, views } = parsed.data
  if (fields.some(hasStrayOptions)) return undefined
  const fieldsById = new Map(fields.map(field => [field.id, field]))
  if (views.flatMap(viewFieldIds).some(id => !fieldsById.has(id))) return undefined

  // Every field gets a list, even one that holds no options, so the lookups with `!` below can't
  // miss.
  const usedOptions = new Map<string, string[]>(fields.map(field => [field.id, []]))
  const v2Rows: V2Document['rows'] = []
  for (const row of rows) {
    const cells: [string, string | string[]][] = []
    for (const [fieldId, text] of Object.entries(row.cells)) {
      const field = fieldsById.get(fieldId)
      // An undefined result is a damaged list and ends the migration; an empty one is just an
      // empty cell and is left out below.
      const entries = field?.type === 'multi-select' ? parseV1MultiSelect(text) : [text]
      if (!field || !entries) return undefined
      if (text.trim() === '' || entries.length === 0) continue
      usedOptions.get(fieldId)!.push(...entries)
      cells.push([fieldId, field.type === 'multi-select' ? entries : text])
    }
    v2Rows.push({ cells: Object.fromEntries(cells), id: row.id })
  }
  const v2Fields = fields.map(field => {
    if (!isOptionFieldType(field.type)) return field
    // The order decides the spelling, because the first of equal keys stays. A priority field that
    // lists "low" and has a cell "Urgent" ends with low, High, Medium, Urgent: the default "Low"
    // meets a key already taken.
    const options = uniqueLegacyOptions([
      ...(field.options ?? []),
      ...(LEGACY_DEFAULT_OPTIONS[field.type] ?? []),
      ...usedOptions.get(field.id)!,
    ])
    return { ...field, options, optionColors: assignOptionColors(options, field.optionColors) }
  })
  return convertV2ToV3({ fields: v2Fields, rows: v2Rows, title, version: 2, views })
}

/**
 * Nothing is collected from cells here and no defaults are added, so a select, status or priority
 * cell needs its option in the field's own list; otherwise the final check refuses the table.
 */
export function migrateMultiTableV2(value: unknown): MultiTableDocument | undefined {
  const parsed = V2DocumentSchema.safeParse(value)
  return parsed.success ? convertV2ToV3(parsed.data) : undefined
}

/** Some documents were labelled version 3 while they still had the fields and cells of version 2. */
export function migrateMislabeledV3(value: unknown): MultiTableDocument | undefined {
  return isRecord(value) && value.version === 3 ? migrateMultiTableV2({ ...value, version: 2 }) : undefined
}

export function convertV2ToV3(document: V2Document): MultiTableDocument | undefined {
  const fieldsById = new Map(document.fields.map(field => [field.id, field]))
  const rows: MultiTableDocument['rows'] = []
  for (const row of document.rows) {
    const cells: [string, MultiTableCellValue][] = []
    for (const [fieldId, value] of Object.entries(row.cells)) {
      const field = fieldsById.get(fieldId)
      const converted = field && convertV2CellValue(field, value)
      if (!converted) return undefined
      // Compared with undefined, not tested for truth: 0 and false are real values and must stay.
      if (converted.value !== undefined) cells.push([fieldId, converted.value])
    }
    rows.push({ cells: Object.fromEntries(cells), id: row.id })
  }
  const fields = document.fields.map(migrateFieldToV3)
  // Repeated ids and unknown fields in views are found here.
  return checkMultiTableDocument({ ...document, fields, rows, version: 3 }).document
}

/** No `value` when the cell becomes empty; undefined when the cell can't be converted. */
export function convertV2CellValue(
  field: LegacyField,
  value: string | string[],
): { value?: MultiTableCellValue } | undefined {
  // A multi-select cell must already be a list here, and an empty list stays a value; the other
  // types take a text only.
  if (field.type === 'multi-select') {
    return Array.isArray(value) ? { value: uniqueLegacyOptions(value) } : undefined
  }
  if (Array.isArray(value)) return undefined
  if (value.trim() === '') return {}
  // Blanks around these texts are kept; options are still found, since they are compared by
  // `optionKey`.
  if (field.type !== 'number' && field.type !== 'checkbox') return { value }
  const converted = coerceCellValue({ type: field.type === 'number' ? 'number' : 'boolean' }, value)
  return converted === undefined ? undefined : { value: converted }
}

export function migrateFieldToV3(field: LegacyField): MultiTableField {
  // Options and colours are taken out of `kept`, so they reach only the types that spread
  // `withOptions`.
  const { options = [], optionColors, type, ...kept } = field
  const manual = { ...kept, source: { kind: 'manual' } } as const
  // Colours assigned during the version 1 step are found again under the same keys, so this second
  // pass changes nothing for them.
  const withOptions = { options, optionColors: assignOptionColors(options, optionColors) }
  switch (type) {
    case 'checkbox':
      return { ...manual, renderer: 'checkbox', type: 'boolean' }
    case 'created-time':
      return {
        ...kept,
        role: 'created-time',
        source: { kind: 'system', property: 'created-time' },
        type: 'date',
      }
    case 'file':
      return { ...manual, type: 'files' }
    case 'priority':
    case 'status':
      return { ...manual, ...withOptions, role: type, type: 'select' }
    case 'multi-select':
    case 'select':
      return { ...manual, ...withOptions, type }
    default:
      return { ...manual, type }
  }
}

/** The entries of a version 1 cell: a JSON list of texts, else the text as the only entry. */
export function parseV1MultiSelect(text: string): string[] | undefined {
  const trimmed = text.trim()
  if (trimmed === '') return []
  try {
    const list: unknown = JSON.parse(trimmed)
    // A list must hold texts alone: "[1]" is valid JSON but becomes the single option "[1]", and
    // "5" becomes "5". The list ["a","A"] gives just "a".
    return Array.isArray(list) && list.every(isText) ? uniqueLegacyOptions(list) : [trimmed]
  } catch {
    // Text that begins like a list was meant to be one: taking it for an option would hide the damage.
    return trimmed.startsWith('[') ? undefined : [trimmed]
  }
}

/** Like `mergeUniqueOptions`, but in the normalised spelling that the older versions stored. */
export function uniqueLegacyOptions(list: readonly string[]): string[] {
  const options = new Map<string, string>()
  for (const option of list) {
    const text = option.normalize('NFKC').trim()
    const key = optionKey(text)
    if (text !== '' && !options.has(key)) options.set(key, text)
  }
  return [...options.values()]
}

/** Options on a field that can't have any: what they meant is unknown. */
function hasStrayOptions(field: LegacyField): boolean {
  // An empty list or an empty colour map says nothing and is let through.
  return (
    !isOptionFieldType(field.type) &&
    ((field.options ?? []).length > 0 || Object.keys(field.optionColors ?? {}).length > 0)
  )
}
