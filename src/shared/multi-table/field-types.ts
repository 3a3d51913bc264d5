import { linkItemsToReadableText, parseLinkItems, serializeLinkItems } from './attachment-list.ts'
import { localDayStart, readDate } from './date-reading.ts'
import type { MultiTableCellValue } from './document.ts'
import { type FieldWithOptions, fieldOptionsOf, mergeUniqueOptions, optionKey } from './options.ts'
import {
  isTruthyText,
  normalizeStringList,
  numberFromText,
  parseNumberText,
  textsOf,
} from './value-reading.ts'

/** What a column of one type holds and can do. How its cells are drawn and edited is in `CELL_KINDS` of the editor. */
export interface FieldType {
  label: string
  /** Menus offer it. Other types come from agents and with files. */
  isOffered: boolean
  /** Whether a stored cell may hold it. Options are checked besides. */
  accepts: (value: MultiTableCellValue) => boolean
  /** What a cell holds of a value from outside. Undefined: it becomes empty. */
  read: (value: unknown) => MultiTableCellValue | undefined
  /** What is left of another type's text when a column becomes one of this type, where that isn't all of it. */
  convert?: (text: string) => string | undefined
  /** The cell as people read it. */
  text: (value: MultiTableCellValue) => string
  /** What a search finds it by, where that is more than its text. */
  searchText?: (value: MultiTableCellValue) => string
  /** Where a cell comes when records are sorted. Its text decides between equal ones, and where the answer is NaN. */
  order: (field: FieldWithOptions) => (value: MultiTableCellValue) => number
  /** Of filter conditions, in the order offered. A new condition starts with the first. */
  operators: readonly string[]
  /** Conditions compare it by more than its text, and their value is typed into a field for such a thing. */
  compared?: { as: 'date' | 'number'; read: (text: string) => number | undefined }
  /** Its cells hold one option of the column, or several. */
  options?: 'one' | 'several'
  /** Its cells hold a list of files and links, and show these of them. */
  attachments?: 'file' | 'link'
  /** A board can have a column for each value. */
  isGroupable?: true
}

const TEXT_OPERATORS = [
  'equals',
  'not-equals',
  'contains',
  'not-contains',
  'starts-with',
  'ends-with',
  'blank',
  'not-blank',
] as const
const CONTAINS_OPERATORS = ['contains', 'not-contains', 'blank', 'not-blank'] as const

const isText = (value: MultiTableCellValue) => typeof value === 'string'
const byText = () => () => Number.NaN

function readText(value: unknown): string | undefined {
  return value === undefined || value === null || value === '' ? undefined : String(value) || undefined
}

const TEXT = {
  accepts: isText,
  operators: TEXT_OPERATORS,
  order: byText,
  read: readText,
  text: String,
} satisfies Partial<FieldType>

const ATTACHMENTS = {
  ...TEXT,
  convert: text => serializeLinkItems(parseLinkItems(text)) || undefined,
  operators: CONTAINS_OPERATORS,
  searchText: value => (typeof value === 'string' ? linkItemsToReadableText(value) : ''),
  text: value =>
    typeof value === 'string'
      ? parseLinkItems(value)
          .map(({ name }) => name)
          .join(', ')
      : '',
} satisfies Partial<FieldType>

/** Texts that are no option stand behind all options; between two of them the difference is NaN. */
function byOption(field: FieldWithOptions): (value: MultiTableCellValue) => number {
  const positions = new Map(fieldOptionsOf(field).map((option, index) => [optionKey(option), index]))
  return value => {
    const option = Array.isArray(value) ? (normalizeStringList(value)[0] ?? '') : String(value)
    return positions.get(optionKey(option)) ?? Number.POSITIVE_INFINITY
  }
}

/** In the order in which menus offer them. */
const TYPES = {
  text: { ...TEXT, isOffered: true, label: 'Text' },
  select: {
    ...TEXT,
    isGroupable: true,
    isOffered: true,
    label: 'Select',
    operators: ['equals', 'not-equals', 'blank', 'not-blank'],
    options: 'one',
    order: byOption,
    // Blanks alone are no option, so a cell that held them would make the whole table invalid.
    read: value => (readText(value)?.trim() === '' ? undefined : readText(value)),
  },
  'multi-select': {
    accepts: Array.isArray,
    isOffered: true,
    label: 'Multi-select',
    operators: CONTAINS_OPERATORS,
    options: 'several',
    order: byOption,
    read: value => {
      const entries = mergeUniqueOptions(textsOf(value))
      return entries.length === 0 ? undefined : entries
    },
    searchText: value => normalizeStringList(value).join(' '),
    text: value => normalizeStringList(value).join(', '),
  },
  number: {
    accepts: value => typeof value === 'number',
    compared: { as: 'number', read: parseNumberText },
    isOffered: true,
    label: 'Number',
    operators: [
      'equals',
      'not-equals',
      'greater-than',
      'greater-than-or-equal',
      'less-than',
      'less-than-or-equal',
      'blank',
      'not-blank',
    ],
    order: () => value => parseNumberText(String(value)) ?? Number.NaN,
    read: value => {
      if (typeof value === 'string') return value === '' ? undefined : numberFromText(value)
      if (typeof value === 'boolean') return Number(value)
      return typeof value === 'number' && Number.isFinite(value) ? value : undefined
    },
    text: String,
  },
  date: {
    ...TEXT,
    compared: { as: 'date', read: localDayStart },
    convert: text => (readDate(text) === undefined ? undefined : text),
    isOffered: true,
    label: 'Date',
    operators: [
      'equals',
      'not-equals',
      'before',
      'after',
      'on-or-before',
      'on-or-after',
      'blank',
      'not-blank',
    ],
    order: () => value => readDate(String(value)) ?? Number.NaN,
  },
  files: { ...ATTACHMENTS, attachments: 'file', isOffered: true, label: 'File' },
  link: { ...ATTACHMENTS, attachments: 'link', isOffered: true, label: 'Link' },
  person: { ...TEXT, isGroupable: true, isOffered: true, label: 'Person' },
  superlink: { ...ATTACHMENTS, attachments: 'link', isOffered: true, label: 'Superlink' },
  boolean: {
    accepts: value => typeof value === 'boolean',
    isOffered: false,
    label: 'Checkbox',
    operators: ['checked', 'unchecked'],
    order: () => value => Number(isTruthyText(String(value))),
    read: value => {
      if (typeof value === 'boolean') return value
      return value === 'true' ? true : value === 'false' ? false : undefined
    },
    text: String,
  },
} as const satisfies Record<string, FieldType>

export type MultiTableFieldType = keyof typeof TYPES

export const FIELD_TYPES: Readonly<Record<MultiTableFieldType, FieldType>> = TYPES
/** In the order of the alphabet. */
export const FIELD_TYPE_NAMES = (Object.keys(TYPES) as MultiTableFieldType[]).sort()
export const FIELD_TYPE_LABELS = Object.fromEntries(
  FIELD_TYPE_NAMES.map(type => [type, TYPES[type].label]),
) as Readonly<Record<MultiTableFieldType, string>>

export function isFieldType(value: unknown): value is MultiTableFieldType {
  return typeof value === 'string' && Object.hasOwn(TYPES, value)
}

/** The types whose cells hold an attachment list. */
export function isLinkFieldType(type: MultiTableFieldType): boolean {
  return FIELD_TYPES[type].attachments !== undefined
}

/** The types whose cells hold a list of values. */
export function holdsList(type: MultiTableFieldType): boolean {
  return FIELD_TYPES[type].options === 'several'
}

export function isSelectOrMultiSelect(type: MultiTableFieldType): boolean {
  return FIELD_TYPES[type].options !== undefined
}
