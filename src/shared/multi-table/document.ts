import { z } from 'zod'
import { FIELD_TYPE_NAMES } from './field-types.ts'
import { idText } from './id-text.ts'
import { OPTION_COLOR_MAP_SCHEMA } from './option-colors.ts'

/**
 * The shapes of a multi-table, version 3. Unknown members are refused, because dropping one would lose
 * what a newer version has written. Members stand in the order in which they are stored.
 * Documents are never changed in place: parts that an operation leaves alone are shared with its input.
 */

export const DATE_FORMATS = [
  'full',
  'medium',
  'numeric',
  'year-first',
  'iso',
  'day-first',
  'month-day',
  'chinese',
] as const
export type MultiTableDateFormat = (typeof DATE_FORMATS)[number]

export const DATE_MODES = ['date', 'datetime', 'time'] as const
export type MultiTableDateMode = (typeof DATE_MODES)[number]

export const TIME_FORMATS = ['12h', '24h'] as const
export type MultiTableTimeFormat = (typeof TIME_FORMATS)[number]

export const FIELD_ROLES = ['created-time', 'priority', 'status'] as const
export type MultiTableFieldRole = (typeof FIELD_ROLES)[number]

export const VIEW_TYPES = [
  'activity',
  'calendar',
  'chart',
  'form',
  'gallery',
  'kanban',
  'list',
  'map',
  'table',
  'timeline',
] as const
export type MultiTableViewType = (typeof VIEW_TYPES)[number]

const FieldSourceSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('manual') }),
  z.strictObject({ kind: z.literal('system'), property: z.literal('created-time') }),
])

/** One field by its shape alone; what a field may combine is checked with the whole document. */
export const MULTI_TABLE_FIELD_SCHEMA = z.strictObject({
  dateFormat: z.enum(DATE_FORMATS).optional(),
  dateMode: z.enum(DATE_MODES).optional(),
  hidden: z.boolean().optional(),
  id: idText,
  name: idText,
  optionColors: OPTION_COLOR_MAP_SCHEMA.optional(),
  options: z.array(idText).optional(),
  renderer: z.literal('checkbox').optional(),
  role: z.enum(FIELD_ROLES).optional(),
  source: FieldSourceSchema,
  timeFormat: z.enum(TIME_FORMATS).optional(),
  width: z.number().optional(),
  type: z.enum(FIELD_TYPE_NAMES),
})
export type MultiTableField = z.infer<typeof MULTI_TABLE_FIELD_SCHEMA>

const FilterConditionSchema = z.strictObject({
  fieldId: idText,
  id: idText,
  operator: z.string(),
  value: z.string(),
})
export type MultiTableFilterCondition = z.infer<typeof FilterConditionSchema>

const SortRuleSchema = z.strictObject({ desc: z.boolean(), fieldId: idText })
export type MultiTableSortRule = z.infer<typeof SortRuleSchema>

export type MultiTableFilterConjunction = 'and' | 'or'

export const MULTI_TABLE_VIEW_SCHEMA = z.strictObject({
  calendarDateFieldId: idText.optional(),
  coverFieldId: idText.optional(),
  displayFieldIds: z.array(idText).optional(),
  fieldOrder: z.array(idText).optional(),
  filterConjunction: z.enum(['and', 'or']).optional(),
  filters: z.array(FilterConditionSchema).optional(),
  groupByFieldId: idText.optional(),
  hiddenFieldIds: z.array(idText).optional(),
  id: idText,
  name: idText,
  search: z.string().optional(),
  sorts: z.array(SortRuleSchema).optional(),
  titleFieldId: idText.optional(),
  type: z.enum(VIEW_TYPES),
})
export type MultiTableView = z.infer<typeof MULTI_TABLE_VIEW_SCHEMA>

export type MultiTableCellValue = string | number | boolean | string[]

/** An empty cell has no key in `cells`. */
export interface MultiTableRow {
  cells: Record<string, MultiTableCellValue>
  id: string
}

export interface MultiTableDocument {
  fields: MultiTableField[]
  rows: MultiTableRow[]
  title: string
  version: 3
  /** The first view is the default one. */
  views: MultiTableView[]
}

/** The tab data of a multi-table Task that has no file. */
export interface TableTabData {
  document: MultiTableDocument
}

/** The content of a `.table` file. A new file has no `document` yet. */
export interface TableFileEnvelope {
  type: 'table'
  version: 1
  document?: MultiTableDocument
}

export function cellOf(row: MultiTableRow, fieldId: string): MultiTableCellValue | undefined {
  // A field may be named like a member that every object inherits ("constructor").
  return Object.hasOwn(row.cells, fieldId) ? row.cells[fieldId] : undefined
}

/** Every field that a view names, repeats included. */
export function viewFieldIds(view: MultiTableView): string[] {
  return [
    view.calendarDateFieldId,
    view.coverFieldId,
    view.groupByFieldId,
    view.titleFieldId,
    ...(view.displayFieldIds ?? []),
    ...(view.fieldOrder ?? []),
    ...(view.hiddenFieldIds ?? []),
    ...(view.filters ?? []).map(filter => filter.fieldId),
    ...(view.sorts ?? []).map(sort => sort.fieldId),
  ].filter(id => id !== undefined)
}
