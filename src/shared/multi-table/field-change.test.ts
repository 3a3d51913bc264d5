/*
 * Pins what changing or deleting a field does to the whole table: to its cells, options, colours,
 * roles and views. `table` builds a checked document around one field `f`, and `change` applies
 * members to it and returns the parts to compare. The tests also look at identity: a refused
 * change hands back the same document, and a row that a deletion doesn't touch stays the same
 * object.
 */
import { describe, expect, test } from 'vitest'
import {
  canAddViewType,
  changeMultiTableField,
  createDefaultMultiTableDocument,
  deleteMultiTableField,
  MULTI_TABLE_DOCUMENT_SCHEMA,
  type MultiTableCellValue,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableFieldChange,
  serializeLinkItems,
} from './index.ts'

function table(field: Partial<MultiTableField>, cells: MultiTableCellValue[]): MultiTableDocument {
  // Parsing makes a case with an invalid starting table fail here, before the change under test.
  // The last row has no cells, so each change also meets an empty one.
  return MULTI_TABLE_DOCUMENT_SCHEMA.parse({
    ...createDefaultMultiTableDocument(),
    fields: [{ id: 'f', name: 'Field', source: { kind: 'manual' }, type: 'text', ...field }],
    rows: [
      ...cells.map((cell, index) => ({ cells: { f: cell }, id: `r${index}` })),
      { cells: {}, id: 'empty' },
    ],
  })
}

function change(document: MultiTableDocument, members: MultiTableFieldChange) {
  // The text is compared before and after, because documents are shared and a change must not
  // write into its input.
  const before = JSON.stringify(document)
  const result = changeMultiTableField(document, 'f', members)
  expect(JSON.stringify(document)).toBe(before)
  const { fields, rows } = result.document
  // `slice` leaves out the empty last row, so the cells line up with those that the case was
  // given.
  return { applied: result.applied, field: fields[0]!, cells: rows.slice(0, -1).map(row => row.cells.f) }
}

const tags = { options: ['a', 'b'], optionColors: { a: 'rose', b: 'gray' }, type: 'multi-select' } as const
const file = { id: 'i', name: 'a.png', type: 'file', url: 'data:,a' } as const

describe('retyping', () => {
  // A cell that the new type can't read becomes empty, and the change still applies. `a, b` stays
  // one option, as text isn't split at commas, and `4` is lost because a number alone is no date.
  // `constructor` and `__proto__` are there because plain objects inherit such names: options and
  // colours must hold them as members of their own.
  test.each<[Partial<MultiTableField>, MultiTableCellValue[], MultiTableFieldChange, unknown[]]>([
    [{}, ['a, b', 'c'], { type: 'multi-select' }, [['a, b'], ['c']]],
    [{}, ['1e3', 'x', ' '], { type: 'number' }, [1000, undefined, 0]],
    [{}, ['true', 'yes'], { type: 'boolean' }, [true, undefined]],
    [{}, ['2026-03-01', 'soon', '4'], { type: 'date' }, ['2026-03-01', undefined, undefined]],
    [{}, ['constructor', '  ', '__proto__'], { type: 'select' }, ['constructor', undefined, '__proto__']],
    [{}, ['https://a.example/', 'x'], { type: 'link' }, [expect.stringContaining('legacy-link'), undefined]],
    [{ type: 'boolean' }, [true, false], { type: 'text' }, ['true', undefined]],
    [{ type: 'number' }, [12.5], { type: 'text' }, ['12.5']],
    [tags as never, [['a']], { type: 'text' }, [undefined]],
    [{ type: 'files' }, [serializeLinkItems([file])], { type: 'text' }, ['a.png data:,a']],
    [{ type: 'files' }, [serializeLinkItems([file])], { type: 'link' }, [serializeLinkItems([file])]],
  ])('%j with %j to %j', (field, cells, members, expected) => {
    const result = change(table(field, cells), members)
    expect(result.applied).toBe(true)
    expect(result.field.type).toBe(members.type)
    expect(result.cells).toEqual(expected)
  })

  test('used texts become options, with a colour each', () => {
    // `B ` adds no option beside `b`, and the blank text adds none at all, so four cells give two
    // options in the order of their first use.
    const { field } = change(table({}, ['constructor', 'b', 'B ', '  ']), { type: 'select' })
    expect(field.options).toEqual(['constructor', 'b'])
    expect(Object.keys(field.optionColors!)).toEqual(['constructor', 'b'])
  })

  test('the created-time field becomes a manual one without role', () => {
    const created = {
      role: 'created-time',
      source: { kind: 'system', property: 'created-time' },
      type: 'date',
    } as const
    const { field, cells } = change(table(created, ['2026-09-16T08:30:00.000Z']), { type: 'text' })
    expect(field).toEqual({ id: 'f', name: 'Field', source: { kind: 'manual' }, type: 'text' })
    expect(cells).toEqual(['2026-09-16T08:30:00.000Z'])
  })
})

test('an option that a row still uses comes back last, in its colour', () => {
  // The new options name only `c`, but the row still holds `a`, so the result is `c`, `a`. No row
  // uses `b`, and it goes.
  const { field, cells } = change(table({ ...tags, options: [...tags.options] }, [['a']]), { options: ['c'] })
  expect(field.options).toEqual(['c', 'a'])
  expect(field.optionColors).toMatchObject({ a: 'rose' })
  expect(cells).toEqual([['a']])
})

test('a member given without a value is cleared', () => {
  expect(change(table({ width: 90 }, []), { width: undefined, name: 'New' }).field).toEqual({
    id: 'f',
    name: 'New',
    source: { kind: 'manual' },
    type: 'text',
  })
})

// The starting field is a manual text field. A status needs a Select field, a checkbox a Boolean
// one, and a system source needs the created-time role, so each of these changes breaks a rule of
// the document check.
test.each<MultiTableFieldChange>([
  { name: '  ' },
  { role: 'status' },
  { renderer: 'checkbox' },
  { source: { kind: 'system', property: 'created-time' } },
])('a change to an invalid table is not applied: %j', members => {
  const document = table({}, ['x'])
  const result = changeMultiTableField(document, 'f', members)
  expect(result.applied).toBe(false)
  expect(result.document).toBe(document)
})

test('a deleted field leaves no trace in rows and views', () => {
  const document = {
    ...table({}, ['x']),
    views: [
      {
        calendarDateFieldId: 'f',
        displayFieldIds: ['f'],
        filters: [{ fieldId: 'f', id: 'c', operator: 'blank', value: '' }],
        groupByFieldId: 'f',
        hiddenFieldIds: [],
        id: 'v',
        name: 'Board',
        search: '',
        sorts: [{ desc: false, fieldId: 'f' }],
        type: 'kanban' as const,
      },
    ],
  }
  const deleted = deleteMultiTableField(document, 'f')
  expect(deleted.fields).toEqual([])
  expect(deleted.rows[0]).toEqual({ cells: {}, id: 'r0' })
  // The row had no cell for the field, so it must be the very same object, not an equal copy.
  expect(deleted.rows[1]).toBe(document.rows[1])
  // Unlike `toEqual`, the list of keys would also show a member left behind as undefined. Lists
  // that end up empty go as well, even `hiddenFieldIds`, which was empty before, while the empty
  // `search` stays.
  expect(Object.keys(deleted.views[0]!)).toEqual(['id', 'name', 'search', 'type'])
  expect(deleteMultiTableField(document, 'gone')).toBe(document)
})

test('a table has one grid and any number of other views', () => {
  const document = createDefaultMultiTableDocument()
  // The default document already has a view of type `table`, so a second is refused and a kanban
  // view is allowed.
  expect([canAddViewType(document, 'table'), canAddViewType(document, 'kanban')]).toEqual([false, true])
})
