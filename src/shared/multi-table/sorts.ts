import { cellSearchText, cellValueText } from './cell-text.ts'
import {
  cellOf,
  type MultiTableCellValue,
  type MultiTableField,
  type MultiTableRow,
  type MultiTableSortRule,
} from './document.ts'
import { FIELD_TYPES } from './field-types.ts'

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
  const positionOf = FIELD_TYPES[field.type].order(field)
  const read: SortKeyReader = value => ({
    isBlank: cellValueText(value).trim() === '',
    position: positionOf(value),
    text: cellSearchText(field, value),
  })
  READERS.set(field, read)
  return read
}
