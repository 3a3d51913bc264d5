import { cellOf, type MultiTableField, type MultiTableRow } from '../../../shared/multi-table/index.ts'
import { membersOf } from '../../../shared/unknown-values.ts'
import { titleFieldOf } from '../views/record-summary.ts'

/**
 * A record that was written anew is still the same one if it has the id that it was read with, or all of its cells, or its
 * name. `given` is what the agent has sent for each. Of `former` records one may be there in more than one version.
 */
export function asFormerRecords(
  rows: readonly MultiTableRow[],
  given: readonly unknown[],
  fields: readonly MultiTableField[],
  former: readonly MultiTableRow[],
): MultiTableRow[] {
  const written = fields.filter(({ source }) => source.kind !== 'system')
  const system = fields.filter(({ source }) => source.kind === 'system')
  const titleId = titleFieldOf(fields)?.id ?? ''
  const givenIds = new Map(rows.map((row, index) => [row, membersOf(given[index]).id]))
  const marks: ((row: MultiTableRow) => unknown)[] = [
    row => (givenIds.has(row) ? givenIds.get(row) : row.id),
    row => JSON.stringify(written.map(({ id }) => cellOf(row, id) ?? null)),
    row => cellOf(row, titleId),
  ]
  const pairs = new Map<MultiTableRow, MultiTableRow>()
  const taken = new Set<string>()
  for (const markOf of marks) {
    const free = new Map<unknown, MultiTableRow[]>()
    for (const row of former.toReversed()) {
      if (taken.has(row.id)) continue
      const mark = markOf(row)
      const alike = free.get(mark)
      if (alike) alike.push(row)
      else free.set(mark, [row])
    }
    for (const row of rows) {
      const mark = pairs.has(row) ? undefined : markOf(row)
      const alike = (mark !== undefined && free.get(mark)) || []
      let same = alike.pop()
      while (same && taken.has(same.id)) same = alike.pop()
      if (!same) continue
      pairs.set(row, same)
      taken.add(same.id)
    }
  }
  return rows.map(row => {
    const same = pairs.get(row)
    if (!same) return row
    const kept = system.flatMap(({ id }) => (same.cells[id] === undefined ? [] : [[id, same.cells[id]]]))
    return { cells: { ...row.cells, ...Object.fromEntries(kept) }, id: same.id }
  })
}
