import type { CellPlace } from './workbook.ts'

export const columnIndex = (name: string) =>
  [...name.toUpperCase()].reduce((index, letter) => index * 26 + letter.charCodeAt(0) - 64, 0) - 1

const REFERENCE = /^(?:(?:'((?:[^']|'')+)'|([^'!]+))!)?\$?([A-Z]{1,3})\$?([1-9]\d{0,6})(?::.*)?$/i

interface Workbook {
  /** The names of the sheets that are shown. */
  sheets: readonly string[]
  /** Where a name leads that the workbook gives to cells. */
  rangeOf: (name: string) => string | undefined
}

/** The cell that a link names: "B3" on its own sheet, "Guests!B3", "'Guests 2026'!B3:C4" or a name of the workbook's. */
export function cellPlace(
  address: string,
  ownSheet: number,
  { rangeOf, sheets }: Workbook,
): CellPlace | undefined {
  const [, quoted, plain, column, row] =
    REFERENCE.exec(address) ?? REFERENCE.exec(rangeOf(address) ?? '') ?? []
  if (!column) return undefined
  const name = (quoted?.replaceAll("''", "'") ?? plain)?.toLowerCase()
  const sheet = name === undefined ? ownSheet : sheets.findIndex(other => other.toLowerCase() === name)
  return sheet === -1 ? undefined : { column: columnIndex(column), row: Number(row) - 1, sheet }
}
