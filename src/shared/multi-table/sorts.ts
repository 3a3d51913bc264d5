import { cellSearchText, cellValueText, isTruthyText, parseNumberText } from './cell-text.ts'
import { normalizeStringList } from './cell-value.ts'
import { readDate } from './date-reading.ts'
import {
  cellOf,
  type MultiTableCellValue,
  type MultiTableField,
  type MultiTableRow,
  type MultiTableSortRule,
} from './document.ts'
import { fieldOptionsOf, optionKey } from './options.ts'

/** "item 2" before "item 10"; letter case and accents don't count. */
const CELL_COLLATOR = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

/** The rows in the order of the rules; the first rule that tells two rows apart decides. Equal rows keep their order. */
export function sortMultiTableRows(
  rows: MultiTableRow[],
  fields: readonly MultiTableField[],
  sorts: readonly MultiTableSortRule[],
): MultiTableRow[] {
  const rules = sorts.flatMap(({ desc, fieldId }) => {
    const field = fields.find(({ id }) => id === fieldId)
    return field ? [{ field, sign: desc ? -1 : 1 }] : []
  })
  if (rules.length === 0) return rows
  // Each cell is read once, not at every comparison.
  const keyed = rows.map(row => ({
    row,
    keys: rules.map(({ field }) => sortKeyReader(field)(cellOf(row, field.id) ?? '')),
  }))
  keyed.sort((left, right) => {
    for (const [index, { sign }] of rules.entries()) {
      const order = compareSortKeys(left.keys[index]!, right.keys[index]!)
      if (order !== 0) return sign * order
    }
    return 0
  })
  return keyed.map(({ row }) => row)
}

/** Ascending order of two cells of one field, blank ones last. */
export function compareCellValues(
  left: MultiTableCellValue,
  right: MultiTableCellValue,
  field: MultiTableField,
): number {
  const read = sortKeyReader(field)
  return compareSortKeys(read(left), read(right))
}

interface SortKey {
  isBlank: boolean
  /** Decides before the text. NaN when the cell has none. */
  position: number
  text: string
}

function compareSortKeys(left: SortKey, right: SortKey): number {
  if (left.isBlank || right.isBlank) return Number(left.isBlank) - Number(right.isBlank)
  const order = left.position - right.position
  return Number.isNaN(order) ? CELL_COLLATOR.compare(left.text, right.text) : order
}

type SortKeyReader = (value: MultiTableCellValue) => SortKey

const READERS = new WeakMap<MultiTableField, SortKeyReader>()

/** Kept for each field: a grid asks for one comparison at a time, and the options need not be read for each. */
function sortKeyReader(field: MultiTableField): SortKeyReader {
  const known = READERS.get(field)
  if (known) return known
  const positionOf = positionReader(field)
  const read: SortKeyReader = value => {
    const text = cellValueText(value)
    return {
      isBlank: text.trim() === '',
      position: positionOf(value, text),
      text: cellSearchText(field, value),
    }
  }
  READERS.set(field, read)
  return read
}

function positionReader(field: MultiTableField): (value: MultiTableCellValue, text: string) => number {
  switch (field.type) {
    case 'boolean':
      return (_, text) => Number(isTruthyText(text))
    case 'number':
      return (_, text) => parseNumberText(text) ?? Number.NaN
    case 'date':
      return (_, text) => readDate(text) ?? Number.NaN
    case 'select':
    case 'multi-select': {
      const positions = new Map(fieldOptionsOf(field).map((option, index) => [optionKey(option), index]))
      // Texts that are no option stand behind all options; between two of them the difference is NaN.
      return (value, text) =>
        positions.get(optionKey(Array.isArray(value) ? (normalizeStringList(value)[0] ?? '') : text)) ??
        Number.POSITIVE_INFINITY
    }
    default:
      return () => Number.NaN
  }
}
