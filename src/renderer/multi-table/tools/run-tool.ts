import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import { isEqual, mergeKnown } from '../../../shared/merge-lists.ts'
import {
  changeMultiTableField,
  createPrefixedId,
  deleteMultiTableField,
  type MultiTableDocument,
  type MultiTableView,
  readMultiTableDocument,
} from '../../../shared/multi-table/index.ts'
import { isRecord, membersOf, trimmedText } from '../../../shared/unknown-values.ts'
import { mergeTables } from '../merge-tables.ts'
import { deleteRows } from '../row-changes.ts'
import { cursorBlocker } from '../table-cursor.ts'
import { getMultiTableSelection } from '../table-selections.ts'
import { agentReadsOf, asFormerRecords, knownTables, withNewFields, withReadRows } from './known-table.ts'
import { countOf, listOf, type Members, textsOf } from './tool-arguments.ts'
import { columnChange, fieldFromToolColumn } from './tool-columns.ts'
import { appendNamedRow, cellError, readNamedCells, writeNamedCells } from './tool-records.ts'
import { toMultiTableToolView, toToolRecord } from './tool-view.ts'
import { readToolViewFilters, viewTypeOf } from './tool-views.ts'

const MAX_LISTED_ROWS = 500
const USUAL_LISTED_ROWS = 100

const REPLACED = 'Records replaced.'
const USER_HAS_WRITTEN = 'What the user has changed since you last read the table stays.'

/** What a tool makes of a table, or why it leaves it alone. */
type Outcome =
  | string
  | { document: MultiTableDocument; message: string; receipt?: Members }
  | { data: unknown; known: MultiTableDocument; message: string }

/** `readKnown` answers the table as the agent knows it, and as it knew it before. */
type Tool = (
  document: MultiTableDocument,
  args: Members,
  readKnown: () => [MultiTableDocument, ...MultiTableDocument[]],
) => Outcome

/**
 * Carries out an agent's tool call on a table, wherever that is kept. The answered table is the given one when nothing
 * has changed.
 */
export function runMultiTableTool(
  document: MultiTableDocument,
  toolName: string,
  args: unknown,
  tableId: string,
  selectionKey = tableId,
  runId?: string,
): { document: MultiTableDocument; result: ToolResult } {
  if (toolName === 'multitable_get_selection') {
    const data = getMultiTableSelection(selectionKey, tableId)
    const message = 'Current multi-dimensional table selection loaded.'
    return { document, result: { data, message, success: true } }
  }
  const tool = Object.hasOwn(TOOLS, toolName) ? TOOLS[toolName] : undefined
  const reads = agentReadsOf(selectionKey)
  const outcome =
    tool?.(document, membersOf(args), () => knownTables(selectionKey, runId, document)) ??
    `MCP tool is not implemented for the current multi-dimensional table tab: ${toolName}`
  if (typeof outcome === 'string') return { document, result: { message: outcome, success: false } }
  const { message } = outcome
  if ('data' in outcome) {
    reads.noteRead(runId, outcome.known)
    return { document, result: { data: outcome.data, message, success: true } }
  }
  const blocker = cursorBlocker(selectionKey, document, outcome.document)
  if (blocker !== undefined) return { document, result: { message: blocker, success: false } }
  // It is answered the whole table.
  const { document: after } = outcome
  reads.noteRead(runId, document)
  if (after !== document) reads.noteChange(runId, { after, before: document, known: after })
  const data = { ...toMultiTableToolView(outcome.document, tableId), ...outcome.receipt }
  return { document: outcome.document, result: { data, message, success: true } }
}

const TOOLS: Readonly<Record<string, Tool>> = {
  multitable_get: document => ({ document, message: 'Multi-dimensional table loaded.' }),

  multitable_update_title: (document, args) => ({
    document: { ...document, title: trimmedText(args.title) },
    message: 'Multi-dimensional table title updated.',
  }),

  multitable_add_column(document, { column }) {
    const field = fieldFromToolColumn(column)
    if (!field) return 'column must include a non-empty name.'
    const changed = { ...document, fields: [...document.fields, field] }
    if (!isValid(changed)) return 'Column would create an invalid table.'
    return { document: changed, message: 'Column added.', receipt: { createdColumnId: field.id } }
  },

  multitable_update_column(document, args) {
    const columnId = trimmedText(args.columnId)
    const field = document.fields.find(({ id }) => id === columnId)
    if (!field) return 'Column to update was not found.'
    const change = columnChange(field, membersOf(args.column))
    if ('error' in change) return change.error
    const changed = changeMultiTableField(document, columnId, change)
    if (!changed.applied) return 'Column update would create an invalid table.'
    return { document: changed.document, message: 'Column updated.', receipt: { updatedColumnId: columnId } }
  },

  multitable_delete_columns(document, args) {
    const ids = distinct(args.columnIds)
    const changed = ids.reduce(deleteMultiTableField, document)
    if (changed === document) return `No columns matched: ${ids.join(', ')}.`
    return { document: changed, message: 'Column deleted.' }
  },

  multitable_list_rows(document, args, readKnown) {
    const search = trimmedText(args.search).toLocaleLowerCase()
    const offset = countOf(args.offset, 0)
    const limit = Math.min(MAX_LISTED_ROWS, countOf(args.limit, USUAL_LISTED_ROWS))
    const records = document.rows.map(row => toToolRecord(document.fields, row))
    const matches =
      search === ''
        ? records
        : records.filter(record => JSON.stringify(record).toLocaleLowerCase().includes(search))
    const rows = matches.slice(offset, offset + limit)
    const data = { hasMore: offset + rows.length < matches.length, rows, total: matches.length }
    return {
      data,
      known: withReadRows(readKnown()[0], document, new Set(rows.map(({ id }) => id))),
      message: 'Multi-dimensional table records loaded.',
    }
  },

  multitable_add_rows(document, args) {
    const rows = listOf(args.rows)
    if (rows.length === 0) return 'rows must be a non-empty array of row objects.'
    const added = appendRows(document, rows)
    if (typeof added === 'string') return added
    const { length } = added.rowIds
    return {
      document: added.document,
      message: length === 1 ? 'Record added.' : `${length} records added.`,
      receipt: { createdRowIds: added.rowIds },
    }
  },

  multitable_update_row(document, args) {
    const rowId = trimmedText(args.rowId)
    const row = document.rows.find(({ id }) => id === rowId)
    if (!row || !isRecord(args.row)) return 'Record not found or row is not an object.'
    if (Object.keys(args.row).length === 0) return 'Row update must include a value.'
    const { ambiguous, cells, unknown } = readNamedCells(document.fields, args.row)
    if (unknown.length > 0) return `Unknown column names: ${unknown.join(', ')}.`
    if (ambiguous.length > 0) {
      return `More than one column is named: ${ambiguous.join(', ')}. Address the record's cells by column ID.`
    }
    const error = cells.map(cellError).find(text => text !== undefined)
    if (error !== undefined) return error
    const written = writeNamedCells(document, row, cells)
    const rows = document.rows.map(other => (other === row ? written.row : other))
    const changed = { ...document, fields: written.fields, rows }
    if (!isValid(changed)) return 'Record update would create an invalid table.'
    return { document: changed, message: 'Record updated.', receipt: { updatedRowId: rowId } }
  },

  multitable_delete_rows(document, args) {
    const ids = distinct(args.rowIds)
    const changed = deleteRows(document, ids)
    if (changed === document) {
      return `No records matched: ${ids.join(', ')}. Read the table first for its current record IDs.`
    }
    const deleted = document.rows.length - changed.rows.length
    return { document: changed, message: `Deleted ${deleted} of ${ids.length} requested records.` }
  },

  multitable_replace_rows(document, args, readKnown) {
    const given = listOf(args.rows)
    const [known, ...older] = readKnown()
    const base = withNewFields(known, document)
    // The new records may hold files of the old ones.
    const added = appendRows(base, given)
    if (typeof added === 'string') return added
    const rows = asFormerRecords(added.document.rows.slice(base.rows.length), given, base)
    // What the user has changed since the agent has read it stays.
    const versions = { base, mine: document, theirs: { ...added.document, rows } }
    const changed = mergeKnown(mergeTables, versions, older)
    return {
      document: changed,
      message: isEqual(changed.rows, rows) ? REPLACED : `${REPLACED} ${USER_HAS_WRITTEN}`,
      receipt: { createdRowIds: changed.rows.map(({ id }) => id) },
    }
  },

  multitable_add_view(document, args) {
    const given = membersOf(args.view)
    const read = readToolViewFilters(document, given)
    if ('error' in read) return read.error
    const view: MultiTableView = {
      ...read,
      id: createPrefixedId('view'),
      name: trimmedText(given.name) || 'New view',
      type: viewTypeOf(given.type) ?? 'table',
    }
    return {
      document: { ...document, views: [...document.views, view] },
      message: 'View added.',
      receipt: { createdViewId: view.id },
    }
  },

  multitable_update_view(document, args) {
    const viewId = trimmedText(args.viewId)
    const view = document.views.find(({ id }) => id === viewId)
    if (!view) return 'View to update was not found.'
    const given = membersOf(args.view)
    const read = readToolViewFilters(document, given)
    if ('error' in read) return read.error
    const changed: MultiTableView = {
      ...view,
      ...read,
      name: trimmedText(given.name) || view.name,
      type: viewTypeOf(given.type) ?? view.type,
    }
    return {
      document: { ...document, views: document.views.map(other => (other === view ? changed : other)) },
      message: 'View updated.',
      receipt: { updatedViewId: viewId },
    }
  },

  multitable_delete_views(document, args) {
    const ids = distinct(args.viewIds)
    const [first, ...others] = document.views
    const remaining = others.filter(({ id }) => !ids.includes(id))
    const deleted = others.length - remaining.length
    if (!first || deleted === 0) {
      const isFirst = first !== undefined && ids.includes(first.id)
      return isFirst ? 'The default view cannot be deleted.' : `No views matched: ${ids.join(', ')}.`
    }
    return {
      document: { ...document, views: [first, ...remaining] },
      message: `Deleted ${deleted} of ${ids.length} requested views.`,
    }
  },
}

/** All of them or none. */
function appendRows(
  document: MultiTableDocument,
  rows: readonly unknown[],
): string | { document: MultiTableDocument; rowIds: string[] } {
  const rowIds: string[] = []
  let extended = document
  for (const [index, row] of rows.entries()) {
    const added = appendNamedRow(extended, { row })
    if ('error' in added) return `Row ${index + 1} of ${rows.length}: ${added.error} No rows were added.`
    extended = added.document
    rowIds.push(added.rowId)
  }
  return isValid(extended) ? { document: extended, rowIds } : 'Row would create an invalid table.'
}

const distinct = (ids: unknown) => [...new Set(textsOf(ids))]

const isValid = (document: MultiTableDocument) => readMultiTableDocument(document).kind === 'valid'
