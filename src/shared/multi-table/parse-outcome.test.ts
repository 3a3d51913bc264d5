/*
 * Pins down which stored texts count as valid, migrated, recovered or invalid, using the functions
 * that the index offers. Current tables must survive a round trip unchanged, and faulty ones are
 * checked twice: the schema has to name the exact problem, while the parser answers with one
 * general error. Small builders make the old and the faulty values, and `read` reduces an outcome
 * to its first field and the cells of field f, so a case can state just what matters.
 */
import { describe, expect, test } from 'vitest'
import {
  createDefaultMultiTableDocument,
  MULTI_TABLE_DOCUMENT_SCHEMA,
  parseMultiTableDocument,
  parseMultiTableDocumentStrict,
  serializeMultiTableDocument,
} from './index.ts'

const manual = { kind: 'manual' } as const

/**
 * Parsed as soon as the module loads, so a mistake in this fixture stops the whole suite. The
 * values sit on edges: option names that plain objects inherit, cells that match an option only by
 * key ("constructor" for "Constructor", "A" for "a"), blanks around a text, and fractions in a
 * cell and a width.
 */
const TASKS = parseMultiTableDocumentStrict(
  serializeMultiTableDocument({
    fields: [
      { id: 'name', name: 'Name', source: manual, type: 'text' },
      {
        id: 'state',
        name: 'State',
        options: ['Constructor', '__proto__'],
        role: 'status',
        source: manual,
        type: 'select',
      },
      { id: 'tags', name: 'Tags', options: ['a', 'b'], source: manual, type: 'multi-select' },
      { id: 'count', name: 'Count', source: manual, width: 120.5, type: 'number' },
      {
        id: 'made',
        name: 'Made',
        role: 'created-time',
        source: { kind: 'system', property: 'created-time' },
        type: 'date',
      },
    ],
    rows: [
      { cells: { tags: ['b', 'A'], name: ' first ', state: 'constructor' }, id: 'r1' },
      { cells: { count: 0.5, made: '2026-09-16T08:30:00.000Z' }, id: 'r2' },
    ],
    title: '',
    version: 3,
    views: [{ filters: [], id: 'v', name: 'All', sorts: [{ desc: true, fieldId: 'count' }], type: 'table' }],
  }),
)

function outcomeOf(value: unknown) {
  return parseMultiTableDocument(JSON.stringify(value))
}

/**
 * Each cell gets a row of its own, r0, r1 and so on, under field f. `field` and `document` are
 * spread last and can replace what stands before them, `views` for example.
 */
function legacy(version: 1 | 2, type: string, cells: unknown[], field: object = {}, document: object = {}) {
  return {
    fields: [{ id: 'f', name: 'Field', type, ...field }],
    rows: cells.map((cell, index) => ({ cells: { f: cell }, id: `r${index}` })),
    title: 'Old',
    version,
    views: [],
    ...document,
  }
}

/** The one field and its cells after reading. */
function read(value: unknown) {
  const outcome = outcomeOf(value)
  // An error comes back as a bare string, which lets a case expect either a string or an object.
  if (outcome.kind === 'invalid') return outcome.error
  const { fields, rows } = outcome.document
  return { kind: outcome.kind, field: fields[0], cells: rows.map(row => row.cells.f) }
}

describe('current documents', () => {
  test.each([
    ['the new document', createDefaultMultiTableDocument()],
    ['one with every kind of cell', TASKS],
  ])('%s is read as valid and written back byte for byte', (_, document) => {
    const stored = serializeMultiTableDocument(document)
    const outcome = parseMultiTableDocument(stored)
    // Equal text alone wouldn't tell whether the table was read as it is or migrated first.
    expect(outcome.kind).toBe('valid')
    expect(serializeMultiTableDocument(parseMultiTableDocumentStrict(stored))).toBe(stored)
  })

  test('ids are read trimmed, and the given value stays as it was', () => {
    const value = { ...TASKS, rows: [{ cells: { tags: [' a '] }, id: ' r1 ' }] }
    const before = JSON.stringify(value)
    expect(MULTI_TABLE_DOCUMENT_SCHEMA.parse(value).rows).toEqual([{ cells: { tags: ['a'] }, id: 'r1' }])
    expect(JSON.stringify(value)).toBe(before)
  })

  test('colour keys that a Turkish system stored are accepted and renewed', () => {
    // Turkish lower-casing makes a dotless "ı" of the "I", so the colour of "In progress" is found
    // only under its former key and is then stored under the present one; "open" is the same in
    // both.
    const field = {
      id: 'f',
      name: 'State',
      optionColors: { 'ın progress': 'rose', open: 'gray' },
      options: ['In progress', 'Open'],
      source: manual,
      type: 'select',
    }
    // Rows and views are emptied because those of TASKS refer to fields that are replaced here.
    expect(read({ ...TASKS, fields: [field], rows: [], views: [] })).toMatchObject({
      kind: 'valid',
      field: { optionColors: { 'in progress': 'rose', open: 'gray' } },
    })
  })

  const select = { id: 'f', name: 'F', options: ['Open'], optionColors: { open: 'blue' }, type: 'select' }
  const field = (change: object) => ({
    fields: [{ id: 'f', name: 'F', source: manual, type: 'text', ...change }],
  })
  const cell = (change: object, value: unknown) => ({
    ...field(change),
    rows: [{ cells: { f: value }, id: 'r' }],
  })
  // Each case pairs the expected message with the members that cause it. "toString" must count as
  // unknown although plain objects inherit it, "OPEN" fails as a repetition of "Open" and not for
  // lack of an option, and the colour key "Open" fails because keys are lower-cased.
  test.each<[string, object]>([
    ['Duplicate field ID: f', { fields: [...field({}).fields, ...field({ id: ' f ' }).fields] }],
    ['Duplicate option: open', field({ ...select, options: ['Open', 'open '] })],
    [
      'Option colors must map every configured option exactly once.',
      field({ ...select, optionColors: { Open: 'blue' } }),
    ],
    [
      'Option colors must map every configured option exactly once.',
      field({ ...select, optionColors: { open: 'blue', gone: 'blue' } }),
    ],
    ['Only option fields may define options.', field({ options: [] })],
    ['Only option fields may define option colors.', field({ optionColors: {} })],
    [
      'System fields must define a semantic role.',
      field({ source: { kind: 'system', property: 'created-time' } }),
    ],
    ['Created time must be a system Date field.', field({ type: 'date', role: 'created-time' })],
    ['Status and Priority roles require a Select field.', field({ role: 'status' })],
    ['Checkbox renderer requires a Boolean field.', field({ renderer: 'checkbox' })],
    [
      'Duplicate row ID: r',
      {
        rows: [
          { cells: {}, id: 'r' },
          { cells: {}, id: 'r' },
        ],
      },
    ],
    ['Unknown field ID: toString', { rows: [{ cells: { toString: 'x' }, id: 'r' }] }],
    ['Invalid number cell value.', cell({ type: 'number' }, '5')],
    ['Invalid text cell value.', cell({}, ['x'])],
    ['Unknown option: Closed', cell(select, 'Closed')],
    ['Invalid multi-select option: OPEN', cell({ ...select, type: 'multi-select' }, ['Open', 'OPEN'])],
    ['Duplicate view ID: v', { views: [...TASKS.views, { id: 'v', name: 'V', type: 'list' }] }],
    ['Unknown view field ID: gone', { views: [{ id: 'v', name: 'V', titleFieldId: 'gone', type: 'list' }] }],
  ])('refuses: %s', (message, change) => {
    // A case with its own fields starts without rows and views, since those of TASKS would add
    // unknown IDs to the problems; rows given by the case come last and win.
    const value = { ...TASKS, ...('fields' in change ? { rows: [], views: [] } : {}), ...change }
    const problems = MULTI_TABLE_DOCUMENT_SCHEMA.safeParse(value).error?.issues.map(issue => issue.message)
    expect(problems).toContain(message)
    expect(outcomeOf(value)).toEqual({ kind: 'invalid', error: 'Unsupported multi-table document.' })
  })

  // Unknown members are refused at each of these levels instead of being dropped without notice.
  test.each<[string, object]>([
    ['the document', { theme: 'dark' }],
    ['a field', { fields: [{ ...TASKS.fields[0], formula: '1' }] }],
    ['a row', { rows: [{ cells: {}, id: 'r', color: 'red' }] }],
    ['a view', { views: [{ id: 'v', name: 'V', type: 'list', locked: true }] }],
  ])('an unknown member of %s makes it unsupported', (_, change) => {
    const value = { ...createDefaultMultiTableDocument(), ...change }
    expect(outcomeOf(value)).toMatchObject({ kind: 'invalid' })
  })
})

describe('older documents', () => {
  test('version 1 status cells become options after the defaults, spelled as they were', () => {
    // "open" has the key of the default "Open", so it adds no option, yet the cell keeps its own
    // spelling; the blank cell is dropped and reads as undefined.
    expect(read(legacy(1, 'status', ['Blocked', 'open', ' ']))).toMatchObject({
      kind: 'migrated',
      field: {
        options: ['Open', 'In progress', 'Resolved', 'Blocked'],
        optionColors: expect.objectContaining({ 'in progress': expect.any(String) }),
        role: 'status',
        type: 'select',
      },
      cells: ['Blocked', 'open', undefined],
    })
  })

  // The refused tables without rows, those with stray options and with `filterConjunction`, show
  // that the field or the view alone is enough. "yes" and "abc" show that one unreadable cell
  // refuses the table.
  test.each<[string, unknown, object | string]>([
    [
      'a JSON list',
      legacy(1, 'multi-select', ['["a","A","constructor"]']),
      { cells: [['a', 'constructor']] },
    ],
    ['plain text', legacy(1, 'multi-select', ['a, b']), { cells: [['a, b']] }],
    ['a damaged list', legacy(1, 'multi-select', ['[a']), 'Unsupported multi-table document.'],
    [
      'options on a text field',
      legacy(1, 'text', [], { options: ['x'] }),
      'Unsupported multi-table document.',
    ],
    [
      'a checkbox',
      legacy(2, 'checkbox', ['true', ' ']),
      { field: { type: 'boolean' }, cells: [true, undefined] },
    ],
    ['a checkbox "yes"', legacy(2, 'checkbox', ['yes']), 'Unsupported multi-table document.'],
    ['a number', legacy(2, 'number', [' 7 ']), { cells: [7] }],
    ['a number "abc"', legacy(2, 'number', ['abc']), 'Unsupported multi-table document.'],
    ['an unlisted priority', legacy(2, 'priority', ['Urgent']), 'Unsupported multi-table document.'],
    [
      'version 2 labelled 3',
      { ...legacy(2, 'priority', ['High'], { options: ['High'] }), version: 3 },
      { kind: 'migrated', field: { role: 'priority', type: 'select' }, cells: ['High'] },
    ],
    [
      'filterConjunction in a legacy view',
      legacy(1, 'text', [], {}, { views: [{ filterConjunction: 'or', id: 'v', name: 'V', type: 'list' }] }),
      'Unsupported multi-table document.',
    ],
  ])('%s', (_, value, expected) => {
    const result = read(value)
    // An object lists only the members that matter, but its arrays must match in length.
    if (typeof expected === 'string') expect(result).toBe(expected)
    else expect(result).toMatchObject(expected)
  })
})

describe('unknown field types', () => {
  // Only the shape comes from `legacy`; the version is then set to 3. Relabelling it as version 2
  // doesn't help, because "rating" is no legacy type either, so the value gets as far as the
  // recovery.
  const newer = {
    ...legacy(2, 'rating', [4, true, ['x', 'y'], '', null], { source: manual, stars: 5, width: 90 }),
    version: 3,
  }

  test('become text fields with their cells as text', () => {
    // Equality, not a partial match, so the unknown member `stars` must be gone. A list is joined
    // with commas, and the empty text and null leave no cell.
    expect(read(newer)).toEqual({
      kind: 'recovered',
      field: { id: 'f', name: 'Field', source: manual, type: 'text', width: 90 },
      cells: ['4', 'true', 'x, y', undefined, undefined],
    })
  })

  test('do not excuse another fault', () => {
    // The same row twice repeats the ID r0, which recovery must not cover up.
    const twice = { ...newer, rows: [newer.rows[0], newer.rows[0]] }
    expect(read(twice)).toBe('Unsupported multi-table document.')
  })
})

test('text that is not JSON is told apart, except by the strict form', () => {
  expect(parseMultiTableDocument('{')).toEqual({ kind: 'invalid', error: 'Invalid multi-table JSON.' })
  expect(() => parseMultiTableDocumentStrict('{')).toThrow('Unsupported multi-table document.')
})
