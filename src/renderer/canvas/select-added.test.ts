import {
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  defaultTools,
  Editor,
} from 'tldraw'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { readMultiTableDocument } from '../../shared/multi-table/index.ts'
import { isTextFile, putCopiedCells, putTextFile } from './added-texts.ts'
import { plainBox } from './PlainBoxShapeUtil.tsx'
import { selectAdded } from './select-added.ts'

let editor: Editor

beforeEach(() => {
  const options = {
    bindingUtils: defaultBindingUtils,
    shapeUtils: [...defaultShapeUtils, plainBox('blocknote'), plainBox('multi-table')],
  }
  editor = new Editor({
    ...options,
    getContainer: () => document.body,
    initialState: 'select',
    store: createTLStore(options),
    tools: defaultTools,
  })
})
afterEach(() => editor.dispose())

test('what is pasted again lies beside the first, and what was cut comes back to its place', async () => {
  const group = createShapeId()
  const boxes = [createShapeId(), createShapeId()]
  editor.createShapes(boxes.map((id, at) => ({ id, type: 'geo', x: 200 * at })))
  editor.groupShapes(boxes, { groupId: group })
  const content = editor.getContentFromCurrentPage([group])!
  const paste = () => selectAdded(editor, () => editor.putContentOntoCurrentPage(content))
  await paste()
  await paste()
  const places = () =>
    editor.getSortedChildIdsForParent(editor.getCurrentPageId()).map(id => editor.getShape(id)!.x)
  expect(places()).toEqual([0, 20, 40])
  expect(editor.getOnlySelectedShape()?.type).toBe('group')
  editor.deleteShapes([group])
  await paste()
  expect(places()).toEqual([20, 40, 0])
})

test('cells out of a spreadsheet become a table, and files with notes and lists what they hold', async () => {
  const cell = '<table><tr><td>Ada</td></tr></table>'
  expect(putCopiedCells(editor, cell)).toBe(false)
  expect(putCopiedCells(editor, '<p>Words</p>')).toBe(false)
  const rows = '<tr><td>Name</td><td>Age</td></tr><tr><td>Ada</td><td>36</td></tr>'
  expect(putCopiedCells(editor, `<style></style><table>${rows}</table>`)).toBe(true)
  await putTextFile(editor, new File(['Name;Age\nBob;40'], 'People.CSV'))
  await putTextFile(editor, new File(['Some words'], 'My note.md'))
  const contents = editor.getCurrentPageShapesSorted().map(({ props }) => {
    if ('markdown' in props) return props.markdown
    const read = readMultiTableDocument((props as { document: unknown }).document)
    if (read.kind === 'invalid') return read.error
    const { fields, rows, title } = read.document
    return [title, ...fields.map(({ id, name, type }) => `${name}: ${type} ${rows[0]?.cells[id]}`)]
  })
  expect(contents).toEqual([
    ['Untitled', 'Name: text Ada', 'Age: number 36'],
    ['People', 'Name: text Bob', 'Age: number 40'],
    '# My note\n\nSome words',
  ])
  expect(['a.md', 'a.png', 'constructor'].map(name => isTextFile(new File([], name)))).toEqual([
    true,
    false,
    false,
  ])
})
