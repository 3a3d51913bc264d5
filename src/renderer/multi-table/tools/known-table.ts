import type { Versions } from '../../../shared/merge-lists.ts'
import { cellOf, type MultiTableDocument, type MultiTableRow } from '../../../shared/multi-table/index.ts'
import { membersOf } from '../../../shared/unknown-values.ts'
import { AgentReads } from '../../surface/agent-reads.ts'
import { rowIndexOf } from '../grid-cells.ts'
import { mergeTables } from '../merge-tables.ts'
import { readTableText } from '../table-text.ts'
import { titleFieldOf } from '../views/record-summary.ts'

/** Tables as agents have read them. Who writes a whole one knows nothing of what was changed since. */

const MAX_TABLES = 50
/** What was read as a text is looked through only when that matters. */
type ReadTable = MultiTableDocument | string

const READS = new Map<string, AgentReads<ReadTable>>()
const tableOf = (read: ReadTable) => (typeof read === 'string' ? readTableText(read) : read)

const merge = ({ base, mine, theirs }: Versions<ReadTable>) =>
  mergeTables({ base: tableOf(base), mine: tableOf(mine), theirs: tableOf(theirs) })

/** Of the table that has its selection under this id. */
export function agentReadsOf(key: string): AgentReads<ReadTable> {
  const reads = READS.get(key) ?? new AgentReads<ReadTable>({ contentOf: tableOf, merge })
  READS.delete(key)
  READS.set(key, reads)
  const [oldest] = READS.keys()
  if (READS.size > MAX_TABLES) READS.delete(oldest!)
  return reads
}

/** The table as the agent knows it, and as it knew it before. One that has read none means what is there. */
export function knownTables(
  key: string,
  runId: string | undefined,
  now: MultiTableDocument,
): [MultiTableDocument, ...MultiTableDocument[]] {
  const [known = now, ...older] = agentReadsOf(key).knownTo(runId, now)
  return [tableOf(known), ...older.map(tableOf)]
}

/** The known table after some records were read again. */
export function withReadRows(
  known: MultiTableDocument,
  now: MultiTableDocument,
  ids: ReadonlySet<string>,
): MultiTableDocument {
  if (known === now) return now
  const read = new Map(now.rows.filter(({ id }) => ids.has(id)).map(row => [row.id, row]))
  const isNew = ({ id }: MultiTableRow) => rowIndexOf(known.rows, id) === -1
  const rows = [...known.rows.map(row => read.get(row.id) ?? row), ...[...read.values()].filter(isNew)]
  return { ...known, rows }
}

/** The known table with the columns that have come since: a record may name them. */
export function withNewFields(known: MultiTableDocument, now: MultiTableDocument): MultiTableDocument {
  const added = now.fields.filter(({ id }) => !known.fields.some(field => field.id === id))
  return added.length === 0 ? known : { ...known, fields: [...known.fields, ...added] }
}

/**
 * A record that was written anew is still the same one if it has the id that it was read with, or all of its cells, or its
 * name. `given` is what the agent has sent for each.
 */
export function asFormerRecords(
  rows: readonly MultiTableRow[],
  given: readonly unknown[],
  { fields, rows: former }: MultiTableDocument,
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
  const taken = new Set<MultiTableRow>()
  for (const markOf of marks) {
    const free = new Map<unknown, MultiTableRow[]>()
    for (const row of former) {
      if (taken.has(row)) continue
      const mark = markOf(row)
      const alike = free.get(mark)
      if (alike) alike.push(row)
      else free.set(mark, [row])
    }
    for (const row of rows) {
      const mark = pairs.has(row) ? undefined : markOf(row)
      const same = mark === undefined ? undefined : free.get(mark)?.shift()
      if (!same) continue
      pairs.set(row, same)
      taken.add(same)
    }
  }
  return rows.map(row => {
    const same = pairs.get(row)
    if (!same) return row
    const kept = system.flatMap(({ id }) => (same.cells[id] === undefined ? [] : [[id, same.cells[id]]]))
    return { cells: { ...row.cells, ...Object.fromEntries(kept) }, id: same.id }
  })
}
