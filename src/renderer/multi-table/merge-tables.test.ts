/*
 * Merges two tables that were changed apart from one shared base, and checks which side wins, what
 * order results and what is dropped. Every case derives its versions from the default table with a
 * select field added, mostly through the functions that also change tables elsewhere. The versions
 * share unchanged objects with the base unless a case clones them.
 */
import { expect, test } from 'vitest'
import {
  createDefaultMultiTableDocument,
  type MultiTableDocument,
  type MultiTableField,
} from '../../shared/multi-table/index.ts'
import { writeCells } from './cell-changes.ts'
import { mergeTables } from './merge-tables.ts'
import { insertRow, moveRows } from './row-changes.ts'

const status: MultiTableField = {
  id: 'field-status',
  name: 'Status',
  options: ['Open'],
  source: { kind: 'manual' },
  type: 'select',
}
const created = createDefaultMultiTableDocument()
/**
 * The added field comes third, behind the two of the default table, which is why its options are
 * looked up at index 2 below.
 */
const base: MultiTableDocument = { ...created, fields: [...created.fields, status] }
const write = (document: MultiTableDocument, rowId: string, fieldId: string, value: string) =>
  writeCells(document, [{ fieldId, rowId, value }])
const idsOf = (items: { id: string }[]) => items.map(({ id }) => id)

test('changes of both sides stand, and of a cell changed twice the own one', () => {
  const mine = write(write(base, 'row-blank', 'field-text', 'Anna'), 'row-blank-2', 'field-status', 'Mine')
  const theirs = write(write(base, 'row-blank', 'field-text', 'Ben'), 'row-blank', 'field-status', 'Theirs')
  // The clone shares no object with the base, so what is unchanged has to be recognised by its
  // content.
  const merged = mergeTables({ base, mine, theirs: structuredClone(theirs) })
  expect(merged.rows[0]!.cells).toEqual({ 'field-status': 'Theirs', 'field-text': 'Anna' })
  expect(merged.rows[1]!.cells).toEqual({ 'field-status': 'Mine' })
  // The third record was touched by neither side and must be the own object, not a copy.
  expect(merged.rows[2]).toBe(mine.rows[2])
  // Both values have become options, those of the others before the own ones.
  expect(merged.fields[2]!.options).toEqual(['Open', 'Theirs', 'Mine'])
})

test('records keep their places, whoever added or moved them', () => {
  const mine = insertRow(base, 'row-blank', 'below')
  const moved = moveRows(base, ['row-blank-3'], 'row-blank', 'top')
  const added = mine.rows[1]!.id
  const expected = ['row-blank-3', 'row-blank', added, 'row-blank-2']
  expect(idsOf(mergeTables({ base, mine, theirs: moved }).rows)).toEqual(expected)
  // With the sides swapped the order must come out the same, so it does not depend on who moved
  // and who added.
  expect(idsOf(mergeTables({ base, mine: moved, theirs: mine }).rows)).toEqual(expected)
})

test('what others deleted goes, unless it was written in here meanwhile', () => {
  // The others have deleted the text field, the status field and the first two records.
  const theirs = { ...base, fields: created.fields.slice(1), rows: base.rows.slice(2) }
  const mine = write(base, 'row-blank', 'field-text', 'Anna')
  const view = { ...created.views[0]!, hiddenFieldIds: ['field-text'] }
  const merged = mergeTables({ base, mine: { ...mine, views: [view] }, theirs })
  // The first record survives because it was written in here, the second goes. The text written is
  // lost all the same, as its field no longer exists.
  expect(idsOf(merged.rows)).toEqual(['row-blank', 'row-blank-3'])
  expect(merged.rows[0]!.cells).toEqual({})
  // The view hid only the deleted field, so the whole member disappears instead of leaving an
  // empty list.
  expect(merged.views[0]!.hiddenFieldIds).toBeUndefined()
})

test('a cell is read anew when others have changed the type of its field', () => {
  const mine = write(base, 'row-blank', 'field-text', '12')
  const fields = base.fields.map(field =>
    field.id === 'field-text' ? { ...field, type: 'number' as const } : field,
  )
  // Only the others changed the type, while the text "12" was written in here. The merged cell
  // must hold the number 12.
  const merged = mergeTables({ base, mine, theirs: { ...base, fields } })
  expect(merged.rows[0]!.cells).toEqual({ 'field-text': 12 })
})

test('a column that both sides have given another type has one of them, with all that goes with it', () => {
  const typed = (change: Partial<MultiTableField>) => ({ ...base, fields: [{ ...status, ...change }] })
  // The others alone set a renderer. Merged member by member, "checkbox" would end up beside the
  // own type "text".
  const checkbox = typed({ options: undefined, renderer: 'checkbox', type: 'boolean' })
  const merged = mergeTables({ base: typed({}), mine: typed({ type: 'text' }), theirs: checkbox })
  expect(merged.fields[0]).toMatchObject({ type: 'text' })
})
