/*
 * Runs `ShapeDocument` against a real tldraw editor and the real kit, without React. `open` builds
 * a canvas with a box and a document and connects the two sides; the tests then type into the
 * editor or change the shape, and call `follow` by hand where the component would do so in an
 * effect. What was typed reaches the shape at `store`, so the order of these calls is what the
 * tests are about.
 */
import {
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  defaultTools,
  Editor,
} from 'tldraw'
import { afterEach, expect, it, vi } from 'vitest'
import { loadLiveDocument } from '../../../document/index.ts'
import { DocumentShapeUtil } from './DocumentShapeUtil.tsx'
import { type DocumentShape, ShapeDocument } from './shape-document.ts'

let canvas: Editor
let written: ShapeDocument
let disconnect = () => {}
// On a busy machine it takes longer to load than a test may take.
const kit = await loadLiveDocument()
/**
 * One mock for all tests, so a test that counts on a call clears it first.
 */
const noteEdit = vi.fn()
const id = createShapeId('document')
const box = createShapeId('box')
const propsOf = () => (canvas.getShape(id) as DocumentShape).props
/**
 * The content as JSON, one string per block with the title first, so tests look for a part of it
 * and not for equality.
 */
const texts = () => written.editor.document.map(block => JSON.stringify(block.content))

function open(props: Partial<DocumentShape['props']>): void {
  const shapeUtils = [...defaultShapeUtils, DocumentShapeUtil]
  const options = { bindingUtils: defaultBindingUtils, shapeUtils }
  canvas = new Editor({
    ...options,
    getContainer: () => document.body,
    store: createTLStore(options),
    tools: defaultTools,
  })
  // A second shape shows whether undo touches more than the document.
  canvas.createShape({ id: box, type: 'geo' })
  canvas.createShape({ id, props, type: 'blocknote' } as never)
  written = new ShapeDocument({ canvas, id, kit, noteEdit, projectId: () => undefined }, propsOf())
  // Connecting fills in the blocks of a shape that has only Markdown, without making an undo step
  // of it.
  disconnect = written.connect()
}
afterEach(() => {
  // Must come before `dispose`: disconnecting still writes unsaved edits into the canvas.
  disconnect()
  canvas.dispose()
})

/**
 * Goes to the editor directly and so counts as an edit, unlike changes that `ShapeDocument` makes
 * itself.
 */
const type = (text: string) =>
  written.editor.insertBlocks(
    [{ type: 'paragraph', content: text }],
    written.editor.document.at(-1)!,
    'after',
  )

it.each([
  ['Markdown, where the two don’t agree', { markdown: '# Plan\n\nText\n' }, ['Plan', 'Text']],
  [
    'blocks, when there is no Markdown',
    { document: [{ type: 'paragraph', content: 'Text' }], markdown: '' },
    ['', 'Text'],
  ],
  ['an empty list of them as a new document', { document: [], markdown: undefined }, ['Untitled', '']],
])('shows its %s', (_name, props, shown) => {
  open(props)
  for (const [index, text] of shown.entries()) expect(texts()[index]).toContain(text)
})

it('has a line to press on below a title that stands alone, which is no edit', () => {
  open({})
  const before = propsOf()
  written.focus()
  expect(written.editor.document).toHaveLength(2)
  written.store()
  // The same object, not just an equal one: `store` returns before it updates the shape.
  expect(propsOf()).toBe(before)
})

it('puts what was typed into the shape as one step, which takes back nothing else', () => {
  open({ markdown: '# Plan\n' })
  // Closes the step that created the shapes, so moving the box is a step of its own and `store`
  // opens another after it.
  canvas.markHistoryStoppingPoint()
  canvas.updateShape({ id: box, type: 'geo', x: 50 })
  noteEdit.mockClear()
  type('One')
  expect(noteEdit).toHaveBeenCalled()
  type('Two')
  // Both insertions are still in the editor alone.
  expect(propsOf().markdown).toBe('# Plan\n')
  written.store()
  expect(propsOf().markdown).toBe('# Plan\n\nOne\nTwo\n')
  expect(JSON.stringify(propsOf().document)).toContain('Two')
  written.follow(propsOf())
  // One undo removes both One and Two, as they were stored together, and leaves the box at 50.
  canvas.undo()
  written.follow(propsOf())
  expect(texts().join()).not.toContain('One')
  expect(canvas.getShape(box)!.x).toBe(50)
})

it('takes in what an agent has renamed while somebody writes', () => {
  open({ markdown: '# Plan\n\nText\n' })
  type('Mine')
  // Only the title differs from what the editor last knew, so the merge changes that line and
  // keeps Mine.
  canvas.updateShape({ id, props: { markdown: '# Idea\n\nText\n' }, type: 'blocknote' } as never)
  written.follow(propsOf())
  written.store()
  expect(propsOf().markdown).toBe('# Idea\n\nText\nMine\n')
})

it('keeps the names by which agents know its blocks', () => {
  const named = (id: string, content: string) => ({ content, id, type: 'paragraph' })
  const title = { content: 'Plan', id: 'title', props: { level: 1 }, type: 'heading' }
  open({ document: [title, named('a', 'One')], markdown: '# Plan\n\nOne\n' })
  const ids = () => (propsOf().document as { id: string }[]).map(({ id }) => id)
  type('Mine')
  written.store()
  expect(ids().slice(0, 2)).toEqual(['title', 'a'])
  // Two is put before One, so names must go by what blocks say and not by their place. Mine keeps
  // the id that it was stored with.
  const document = [title, named('b', 'Two'), named('a', 'One'), named(ids()[2]!, 'Mine')]
  const markdown = '# Plan\n\nTwo\nOne\nMine\n'
  canvas.updateShape({ id, props: { document, markdown }, type: 'blocknote' } as never)
  written.follow(propsOf())
  type('More')
  written.store()
  expect(ids().slice(0, 4)).toEqual(['title', 'b', 'a', document[3]!.id])
})

it('goes on to what the canvas knows when no letters are left to take back, and leaves the canvas alone beside that', () => {
  open({ markdown: '# Plan\n\nOld\n' })
  written.editor.mount(document.body.appendChild(document.createElement('div')))
  const write = (markdown: string) => {
    canvas.markHistoryStoppingPoint()
    // Without blocks the shape has Markdown only, and each call is a step of its own on the
    // canvas.
    canvas.updateShape({ id, props: { document: undefined, markdown }, type: 'blocknote' } as never)
    written.follow(propsOf())
  }
  write('# Plan\n\nNew\n')
  type('Mine')
  written.history.undo()
  expect(texts().join()).toMatch(/New/)
  expect(texts().join()).not.toMatch(/Mine/)
  // The editor has no letters left, so this one undoes the canvas step from Old to New.
  written.history.undo()
  expect(propsOf().markdown).toBe('# Plan\n\nOld\n')
  // Before that the shapes were only created. Undoing this would remove them, so nothing may
  // happen.
  written.history.undo()
  expect([canvas.getShape(id), canvas.getShape(box)]).not.toContain(undefined)
})
