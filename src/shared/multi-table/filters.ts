import { cellSearchText, cellValueText, normalizeSearchText } from './cell-text.ts'
import {
  cellOf,
  type MultiTableCellValue,
  type MultiTableField,
  type MultiTableFilterCondition,
  type MultiTableFilterConjunction,
  type MultiTableRow,
} from './document.ts'
import { FIELD_TYPES } from './field-types.ts'
import { operatorTakesValue } from './filter-operators.ts'
import { optionKey } from './options.ts'
import { isTruthyText, normalizeStringList } from './value-reading.ts'

type Comparison = (left: number, right: number) => boolean

const COMPARISONS = new Map<string, Comparison>([
  ['equals', (left, right) => left === right],
  ['not-equals', (left, right) => left !== right],
  ['greater-than', (left, right) => left > right],
  ['greater-than-or-equal', (left, right) => left >= right],
  ['less-than', (left, right) => left < right],
  ['less-than-or-equal', (left, right) => left <= right],
  ['before', (left, right) => left < right],
  ['after', (left, right) => left > right],
  ['on-or-before', (left, right) => left <= right],
  ['on-or-after', (left, right) => left >= right],
])

/** The rows that a view shows, in their given order: all that match its search and its conditions. */
export function filterMultiTableRows(
  rows: MultiTableRow[],
  fields: readonly MultiTableField[],
  search: string,
  conditions: readonly MultiTableFilterCondition[],
  conjunction: MultiTableFilterConjunction = 'and',
): MultiTableRow[] {
  const searchKey = normalizeSearchText(search)
  const tests = conditions
    .filter(({ operator, value }) => !operatorTakesValue(operator) || value.trim() !== '')
    .map(condition => rowTest(fields, condition))
  if (searchKey === '' && tests.length === 0) return rows

  const passes = (row: MultiTableRow) =>
    tests.length === 0 ||
    (conjunction === 'or' ? tests.some(test => test(row)) : tests.every(test => test(row)))
  const isFound = (row: MultiTableRow) => searchKey === '' || rowSearchText(row, fields).includes(searchKey)
  const found = rows.filter(row => passes(row) && isFound(row))
  // Nothing needs to be drawn anew then.
  return found.length === rows.length ? rows : found
}

/** Does ahead what takes longest in the first search of a long table, with places to pause. */
export function* gatherSearchTexts(
  rows: readonly MultiTableRow[],
  fields: readonly MultiTableField[],
): Generator<void, void> {
  for (const row of rows) {
    rowSearchText(row, fields)
    yield
  }
}

interface RowSearchText {
  fields: readonly MultiTableField[]
  text: string
}

const SEARCH_TEXTS = new WeakMap<MultiTableRow, RowSearchText>()

/** The texts of all cells. Kept with the row: with every letter of a search the same ones are looked through again. */
function rowSearchText(row: MultiTableRow, fields: readonly MultiTableField[]): string {
  const known = SEARCH_TEXTS.get(row)
  if (known?.fields === fields) return known.text
  let texts = ''
  for (const field of fields) {
    const value = cellOf(row, field.id)
    // Nobody types what stands between them, so that nothing is found across two cells.
    if (value !== undefined)
      texts += `${Array.isArray(value) ? value.join(' ') : cellSearchText(field, value)}\u0000`
  }
  // Once for all cells: it takes longer than everything else.
  const text = normalizeSearchText(texts)
  SEARCH_TEXTS.set(row, { fields, text })
  return text
}

export function cellMatchesFilter(
  value: MultiTableCellValue | undefined,
  field: MultiTableField,
  condition: Pick<MultiTableFilterCondition, 'operator' | 'value'>,
): boolean {
  return cellTest(field, condition)(value ?? '')
}

type CellTest = (value: MultiTableCellValue) => boolean

function rowTest(
  fields: readonly MultiTableField[],
  condition: MultiTableFilterCondition,
): (row: MultiTableRow) => boolean {
  const field = fields.find(({ id }) => id === condition.fieldId)
  if (!field) return () => false
  const test = cellTest(field, condition)
  return row => test(cellOf(row, field.id) ?? '')
}

/** The condition's own side is read here, once for all rows. */
function cellTest(
  field: MultiTableField,
  { operator, value: wanted }: Pick<MultiTableFilterCondition, 'operator' | 'value'>,
): CellTest {
  switch (operator) {
    case 'blank':
    case 'empty':
      return value => cellSearchText(field, value).trim() === ''
    case 'not-blank':
    case 'not-empty':
      return value => cellSearchText(field, value).trim() !== ''
    case 'checked':
      return value => isTruthyText(cellValueText(value))
    case 'unchecked':
      return value => !isTruthyText(cellValueText(value))
  }
  const { compared, operators, options } = FIELD_TYPES[field.type]
  // A condition may be older than the type of its column, and have an operator of another one.
  const comparison = operators.includes(operator) ? COMPARISONS.get(operator) : undefined
  if (compared && comparison) return comparisonTest(compared.read, comparison, wanted)
  if (options === 'several') return entriesTest(operator, optionKey(wanted))
  const keyOf = options ? optionKey : normalizeSearchText
  const test = textTest(operator, keyOf(wanted))
  return value => test(keyOf(cellSearchText(field, value)))
}

/** Compares what both sides read as; a side that can't be read fails every comparison, "is not" too. */
function comparisonTest(
  read: (text: string) => number | undefined,
  compare: Comparison,
  wanted: string,
): CellTest {
  const right = read(wanted)
  if (right === undefined) return () => false
  return value => {
    const left = read(cellValueText(value))
    return left !== undefined && compare(left, right)
  }
}

function entriesTest(operator: string, wantedKey: string): CellTest {
  const isEntry: CellTest = value => normalizeStringList(value).some(entry => optionKey(entry) === wantedKey)
  const isOnlyEntry: CellTest = value => normalizeStringList(value).length === 1 && isEntry(value)
  switch (operator) {
    case 'contains':
      return isEntry
    case 'not-contains':
      return value => !isEntry(value)
    case 'equals':
      return isOnlyEntry
    case 'not-equals':
      return value => !isOnlyEntry(value)
    default:
      return () => false
  }
}

function textTest(operator: string, wantedKey: string): (key: string) => boolean {
  switch (operator) {
    case 'equals':
      return key => key === wantedKey
    case 'not-equals':
      return key => key !== wantedKey
    case 'not-contains':
      return key => !key.includes(wantedKey)
    case 'starts-with':
      return key => key.startsWith(wantedKey)
    case 'ends-with':
      return key => key.endsWith(wantedKey)
    default:
      return key => key.includes(wantedKey)
  }
}
