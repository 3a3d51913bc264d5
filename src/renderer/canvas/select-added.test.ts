/*
 * Runs selectAdded against a real tldraw editor, made anew before each test and disposed after it.
 * The test groups two boxes, copies the group's content once and pastes that same content three
 * times, checking positions and, after the second paste, that a single group is selected.
 */
import {
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  defaultTools,
  Editor,
} from 'tldraw'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { selectAdded } from './select-added.ts'

let editor: Editor

beforeEach(() => {
  const options = { bindingUtils: defaultBindingUtils, shapeUtils: defaultShapeUtils }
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
  // The order is that of the page's children, so the copy at 0 comes last: it was pasted after
  // those at 20 and 40.
  expect(places()).toEqual([20, 40, 0])
})
