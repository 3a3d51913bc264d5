/*
 * Covers how stored canvases are recognised, unwrapped, repaired and imported. Small builders make
 * shapes and whole snapshots with the real schema, and each test then varies one thing about them.
 * Two promises return throughout: a value that needs no change comes back as the same object, and
 * what isn't a canvas is told apart from a canvas on which nothing was drawn yet.
 */
import { expect, it } from 'vitest'
import { readImportedCanvas } from './imported-canvas.ts'
import { createCanvasSchema } from './schema.ts'
import { defaultShapeProps } from './shape-defaults.ts'
import { CANVAS_SHAPE_TYPES } from './shape-props.ts'
import { isNewCanvas, migrateCanvasSnapshot, storedCanvasOf, unwrapCanvasFile } from './snapshot.ts'

/**
 * `more` is spread last, so a test can replace any of the usual fields, such as `x` or `parentId`.
 */
const shape = (id: string, type: string, props: object, more: object = {}) => ({
  id,
  index: 'a1',
  isLocked: false,
  meta: {},
  opacity: 1,
  parentId: 'page:page',
  props,
  rotation: 0,
  type,
  typeName: 'shape',
  x: 0,
  y: 0,
  ...more,
})
const page = { id: 'page:page', index: 'a1', meta: {}, name: 'Page 1', typeName: 'page' }
/**
 * Puts the page in front of the given records and files each under its own id, as the store
 * expects.
 */
const canvas = (...records: { id: string }[]) => ({
  document: {
    schema: createCanvasSchema().serialize(),
    store: Object.fromEntries([page, ...records].map(record => [record.id, record])),
  },
  session: { version: 0 },
})

// An empty drawing isn't new, since it already has a document, and an unknown key such as `nodes`
// is enough to rule a value out.
it.each([
  ['a new Task', {}, true],
  ['a new file', { type: 'canvas', version: 1 }, true],
  ['a file without data', { data: null, type: 'canvas', version: 1 }, true],
  ['a drawing', canvas(), false],
  ['another program’s canvas', { edges: [], nodes: [] }, false],
  ['a list', [], false],
])('tells whether nothing was ever drawn: %s', (_name, value, isNew) => {
  expect(isNewCanvas(value)).toBe(isNew)
})

it('finds a canvas in a file, in a Task, or as its records alone', () => {
  const stored = canvas()
  for (const value of [{ data: stored, type: 'canvas', version: 1 }, stored])
    expect(storedCanvasOf(unwrapCanvasFile(value))).toEqual(stored)
  // Bare records are wrapped in `document`, and no session is made up for them.
  expect(storedCanvasOf(stored.document)).toEqual({ document: stored.document })
  expect(storedCanvasOf({ edges: [], nodes: [] })).toBeUndefined()
})

it('drops cards without a place with all that names them, and enlarges those of the old size', () => {
  // The text '12' is no place: `Number.isFinite` doesn't convert it, so this card counts as lost.
  const lost = shape('shape:lost', 'flow-node', {}, { x: '12' })
  const old = shape('shape:old', 'flow-node', { h: 88, label: 'Plan', w: 220 })
  // Both sides must match the old 220 by 88; one pixel more in height and the card keeps its size.
  const almostOld = shape('shape:almost', 'flow-node', { h: 89, w: 220 })
  // It has the old size but is no card, so it must stay as it is.
  const note = shape('shape:note', 'todo', { h: 88, w: 220 })
  // One lost end is enough for an edge to go, even though its source survives.
  const edge = shape('shape:edge', 'flow-edge', { source: 'shape:old', target: 'shape:lost' })
  const binding = { fromId: 'shape:edge', id: 'binding:1', toId: 'shape:lost', typeName: 'binding' }
  const before = canvas(lost, old, almostOld, note, edge, binding)
  const { document, session } = migrateCanvasSnapshot(before)
  // Checked by identity, because the repair only replaces the store and hands on the rest
  // untouched.
  expect(session).toBe(before.session)
  expect(document.schema).toBe(before.document.schema)
  expect(document.store).toEqual({
    'page:page': page,
    'shape:almost': almostOld,
    'shape:note': note,
    'shape:old': { ...old, props: { h: 300, label: 'Plan', w: 300 } },
  })

  const fine = canvas(almostOld)
  // Getting the same object back tells a caller that nothing was repaired.
  expect(migrateCanvasSnapshot(fine)).toBe(fine)
  expect(migrateCanvasSnapshot({ document: { store: [] } })).toEqual({ document: { store: [] } })
})

it('imports what the application itself has drawn, and nothing that it could not show', () => {
  const shapes = CANVAS_SHAPE_TYPES.map(type => shape(`shape:${type}`, type, defaultShapeProps(type)))
  // An unknown font and a colour given as hex digits must not keep a text from being imported.
  const text = shape('shape:text', 'text', {
    autoSize: true,
    color: '#c0ffee',
    font: 'A font that nobody has',
    lineHeight: 1.35,
    richText: { content: [{ type: 'paragraph' }], type: 'doc' },
    scale: 1,
    size: 'm',
    textAlign: 'start',
    verticalAlign: 'start',
    w: 8,
  })
  const drawing = canvas(...shapes, text)
  expect(readImportedCanvas(drawing)).toBe(drawing)
  expect(readImportedCanvas(drawing.document)).toBe(drawing.document)

  // In order: a prop of the wrong type, an unknown shape type, a place that is NaN, two shapes
  // that are each other's parent, an empty schema, and two values that are no canvas.
  const broken = [
    canvas(shape('shape:1', 'todo', { checked: 'yes', h: 124, text: '', w: 260 })),
    canvas(shape('shape:1', 'spaceship', {})),
    canvas(shape('shape:1', 'todo', defaultShapeProps('todo'), { x: Number.NaN })),
    canvas(
      shape('shape:1', 'todo', defaultShapeProps('todo'), { parentId: 'shape:2' }),
      shape('shape:2', 'todo', defaultShapeProps('todo'), { parentId: 'shape:1' }),
    ),
    { document: { schema: {}, store: {} } },
    { edges: [], nodes: [] },
    [],
  ]
  const quiet = console.error
  console.error = () => {}
  for (const value of broken) expect(readImportedCanvas(value)).toBeUndefined()
  console.error = quiet
})
