/*
 * Merges three versions of a table: the shared base, the own one and that of the others. Rows and
 * fields are merged first, each on its own; then the cells are fitted to the merged fields, the
 * options to the fitted cells, and the views to the fields that remain. The result is read as a
 * whole document before it is returned. Along the way objects that need no change are passed on
 * themselves, so that callers can compare by identity.
 */
import { isEqual, mergeLists, mergeMembers, type Versions } from '../../shared/merge-lists.ts'
import {
  assignOptionColors,
  cellOf,
  coerceCellValue,
  holdsList,
  isSelectOrMultiSelect,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
  type MultiTableView,
  mergeUniqueOptions,
  readMultiTableDocument,
  removeFieldFromView,
  viewFieldIds,
} from '../../shared/multi-table/index.ts'
import { extendFieldOptions, withCellValue } from './cell-changes.ts'

/**
 * Brings what others have written into a table that was changed here since both were the same. Of a cell that both
 * changed, the own one stands. What stayed as it was here is answered itself.
 */
export function mergeTables(versions: Versions<MultiTableDocument>): MultiTableDocument {
  const { base, mine, theirs } = versions
  const rows = mergeLists(pick(versions, 'rows'), mergeRow)
  const fields = mergeLists(pick(versions, 'fields'), mergeField)
  // Needs both merged lists: a row may have kept a cell whose field the other side deleted or gave
  // another type.
  const readable = rowsForFields(rows, fields, retypedFields(mine.fields, theirs.fields))
  // The title is wrapped in an object because the merge works on members.
  const { title } = mergeMembers({
    base: { title: base.title },
    mine: { title: mine.title },
    theirs: { title: theirs.title },
  })
  // The options are taken from the fitted rows, not the merged ones, so that values from before a
  // change of type do not become options.
  const merged = readMultiTableDocument({
    fields: fields.map(field => withOptions(field, readable)),
    rows: readable,
    title,
    version: 3,
    views: viewsForFields(mergeLists(pick(versions, 'views'), mergeMembers), fields),
  })
  // Rows, fields and views were merged apart and may not fit together, so an invalid whole is
  // refused, not returned.
  if (merged.kind === 'invalid') throw new Error('The changes of others do not fit into this table.')
  return merged.document
}

function pick<Member extends 'fields' | 'rows' | 'views'>(
  { base, mine, theirs }: Versions<MultiTableDocument>,
  member: Member,
): Versions<MultiTableDocument[Member]> {
  return { base: base[member], mine: mine[member], theirs: theirs[member] }
}

function mergeRow({ base, mine, theirs }: Versions<MultiTableRow>): MultiTableRow {
  const cells = mergeMembers({ base: base.cells, mine: mine.cells, theirs: theirs.cells })
  // If the merge gives back the own cells, the row is answered itself and keeps its identity.
  return cells === mine.cells ? mine : { cells, id: mine.id }
}

function mergeField(versions: Versions<MultiTableField>): MultiTableField {
  const { base, mine, theirs } = versions
  let merged = mergeMembers(versions)
  // Merged member by member, a field could get its type from one side and its renderer from the
  // other.
  if (mine.type !== theirs.type) {
    // They go with the type.
    const { renderer, role, source } = merged.type === mine.type ? mine : theirs
    merged = { ...merged, renderer, role, source }
  }
  const [before = [], ofMine = [], ofTheirs = []] = [base.options, mine.options, theirs.options]
  // Equal lists need no merging, and a field that has lost its options must not get them back
  // here.
  if (!merged.options || isEqual(ofMine, ofTheirs)) return merged
  // An option stays if the other side has it too or if it is new since the base; one that either
  // side removed goes. From A, B with own A, C and theirs A, B, D, the lists to join are A, D and
  // A, C.
  const options = mergeUniqueOptions(
    ofTheirs.filter(option => ofMine.includes(option) || !before.includes(option)),
    ofMine.filter(option => ofTheirs.includes(option) || !before.includes(option)),
  )
  return { ...merged, options }
}

/** The colours of the merged options, and an option for every value in use. */
function withOptions(field: MultiTableField, rows: readonly MultiTableRow[]): MultiTableField {
  // Fields of other types lose options and colours left from an earlier type. One that has neither
  // is returned as the same object.
  if (!isSelectOrMultiSelect(field.type)) {
    const { optionColors: _colors, options: _options, ...plain } = field
    return field.options || field.optionColors ? plain : field
  }
  const { options = [] } = field
  const complete = { ...field, optionColors: assignOptionColors(options, field.optionColors), options }
  // A cell with a list gives each of its values, and an empty cell gives none.
  return extendFieldOptions(
    complete,
    rows.flatMap(row => cellOf(row, field.id) ?? []),
  )
}

function retypedFields(mine: readonly MultiTableField[], theirs: readonly MultiTableField[]): Set<string> {
  const types = new Map(theirs.map(({ id, type }) => [id, type]))
  // The two sides are compared with each other, not with the base, as rows from either may hold
  // values of its type. A field that only this side has counts too, since the map knows no type
  // for it.
  return new Set(mine.filter(({ id, type }) => types.get(id) !== type).map(({ id }) => id))
}

/** Without cells whose field is gone, and with those of a field that now has another type read anew. */
function rowsForFields(
  rows: readonly MultiTableRow[],
  fields: readonly MultiTableField[],
  retyped: ReadonlySet<string>,
): MultiTableRow[] {
  const byId = new Map(fields.map(field => [field.id, field]))
  return rows.map(row => {
    // Cells are replaced on a following row, so that a row without any such cell is returned
    // itself.
    let next = row
    for (const fieldId of Object.keys(row.cells)) {
      const field = byId.get(fieldId)
      // Goes on only for cells whose field is gone or was retyped.
      if (field && !retyped.has(fieldId)) continue
      const value = cellOf(row, fieldId)
      // A field that holds lists gets a single value as a list of one text, 12 as "12".
      const given = field && holdsList(field.type) && !Array.isArray(value) ? [String(value)] : value
      // Without a field the new value is undefined, which empties the cell.
      next = withCellValue(next, fieldId, field && coerceCellValue(field, given))
    }
    return next
  })
}

function viewsForFields(
  views: readonly MultiTableView[],
  fields: readonly MultiTableField[],
): MultiTableView[] {
  // Views may still name fields that the merge dropped. These are taken out one after the other,
  // starting from the view itself, so a view without them stays the same object.
  const known = new Set(fields.map(({ id }) => id))
  return views.map(view =>
    viewFieldIds(view)
      .filter(id => !known.has(id))
      .reduce(removeFieldFromView, view),
  )
}
