/*
 * Runs `ShapeTable` against a real tldraw editor, with a geo shape beside the table to tell their
 * undo steps apart. Each test compares two places: `table.state`, which is what the user sees, and
 * the document in the shape's props. No component is mounted, so the tests call `follow`
 * themselves wherever the shape has changed from outside.
 */
import {
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  defaultTools,
  Editor,
} from 'tldraw'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MultiTableDocument } from '../../../../shared/multi-table/index.ts'
import { MultiTableShapeUtil } from './MultiTableShapeUtil.tsx'
import { ShapeTable, type TableShape } from './shape-table.ts'

let editor: Editor
let table: ShapeTable
const noteEdit = vi.fn()
const id = createShapeId('table')
const box = createShapeId('box')
const shapeOf = () => editor.getShape(id) as TableShape
const stored = () => shapeOf().props.document as unknown as MultiTableDocument

function open(document?: unknown): void {
  const shapeUtils = [...defaultShapeUtils, MultiTableShapeUtil]
  const options = { bindingUtils: defaultBindingUtils, shapeUtils }
  editor = new Editor({
    ...options,
    getContainer: () => globalThis.document.body,
    store: createTLStore(options),
    tools: defaultTools,
  })
  editor.createShape({ id: box, type: 'geo' })
  editor.createShape({ id, props: document === undefined ? {} : { document }, type: 'multi-table' } as never)
  // The shape must exist by now, since the constructor reads its props. `connect` then writes the
  // document into a shape that was created without one.
  table = new ShapeTable(editor, shapeOf(), noteEdit)
  table.connect()
}
beforeEach(() => open())
afterEach(() => editor.dispose())

const rename = (title: string) => table.change(current => ({ ...current, title }))

it('is one step on the canvas for all that was typed while it was in use', () => {
  // The move of the box comes after this mark and before the table's own, so undoing the table's
  // step must leave the box at 50.
  editor.markHistoryStoppingPoint()
  editor.updateShape({ id: box, type: 'geo', x: 50 })
  const before = stored().title
  for (const title of ['One', 'Two']) {
    rename(title)
    expect(noteEdit).toHaveBeenCalled()
    // Cleared in each round, so that the second title has to report its edit as well.
    noteEdit.mockClear()
    table.store()
    expect(stored().title).toBe(title)
  }
  // Closes the step. The store of 'Two' found it still open and set no new mark, which is why one
  // undo takes back both titles.
  table.leave()
  editor.undo()
  expect(stored().title).toBe(before)
  expect(editor.getShape(box)!.x).toBe(50)
  table.follow(shapeOf().props)
  expect(table.state.get().document.title).toBe(before)

  // What an agent does meanwhile is a step of its own.
  rename('Mine')
  table.store()
  // A new step on the canvas ends the table's open one. 'Mine, too' therefore gets a mark of its
  // own, and undo returns to 'Mine' while the box stays at 80.
  editor.markHistoryStoppingPoint()
  editor.updateShape({ id: box, type: 'geo', x: 80 })
  rename('Mine, too')
  table.leave()
  editor.undo()
  expect([stored().title, editor.getShape(box)!.x]).toEqual(['Mine', 80])
})

it('keeps what somebody else has changed beside what is being edited', () => {
  rename('Mine')
  // The title in this copy is still the old one, because 'Mine' isn't stored yet. Merging against
  // the last stored table shows that only the fields changed here and only the title there, so
  // both survive.
  const document = { ...stored(), fields: stored().fields.map(field => ({ ...field, name: 'Theirs' })) }
  editor.updateShape({ id, props: { document }, type: 'multi-table' } as never)
  table.follow(shapeOf().props)
  table.store()
  expect(stored().title).toBe('Mine')
  expect(new Set(stored().fields.map(({ name }) => name))).toEqual(new Set(['Theirs']))
})

it('leaves what it can’t read as it was', () => {
  const foreign = { version: 99, what: 'ever' }
  open(foreign)
  expect(table.state.get().loadError).toBe('Unsupported multi-table document.')
  expect(editor.getShapeUtil(shapeOf()).getText(shapeOf())).toBe('Unsupported multi-table document')
  // With a `loadError`, `change` returns before it touches the state and `store` before it writes,
  // so the foreign document stays whole.
  rename('Mine')
  table.store()
  expect(stored()).toEqual(foreign)
})
