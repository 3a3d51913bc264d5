/*
 * Runs the helpers behind the layer list against a real tldraw editor: row order, drops, names,
 * visibility, and selection under locks. Each test starts from a fresh editor with three loose
 * shapes and a frame that holds one more, so the unfolded list reads 'frame in c b a' and the
 * order checks compare against that string. Shapes go by short names, which one helper turns into
 * ids and another turns back. The tests look at what the editor then answers, so a helper has to
 * have changed the document itself.
 */
import {
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  defaultTools,
  Editor,
  type TLShapeId,
} from 'tldraw'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { installLockAwareSelection } from '../selection-guard.ts'
import { applyLayerDrop, layerDropTarget } from './layer-drop.ts'
import { renameLayer, toggleLayerVisibility } from './layer-edits.ts'
import { layerName } from './layer-name.ts'
import { layerRows } from './layer-rows.ts'

let editor: Editor
const id = (name: string) => createShapeId(name)
const names = (ids: readonly TLShapeId[]) => ids.map(one => one.replace('shape:', '')).join(' ')
/**
 * The set of collapsed ids is empty, so what is in the frame shows as well.
 */
const list = () => names(layerRows(editor, editor.getCurrentPageId(), new Set()).map(row => row.id))

/**
 * Takes the same two steps as a drag by hand: the height within the target row, from 0 at its top
 * to 1 at its bottom, is turned into a place, and only a place that exists is applied. A refused
 * drop therefore leaves the list as it was.
 */
function drop(dragged: string, target: string, height: number): void {
  const place = layerDropTarget(editor, id(dragged), id(target), height)
  if (place) applyLayerDrop(editor, id(dragged), place)
}

beforeEach(() => {
  const options = { bindingUtils: defaultBindingUtils, shapeUtils: defaultShapeUtils }
  editor = new Editor({
    ...options,
    getContainer: () => document.body,
    // The forced sign is asked first, so it wins over the hidden one. 'visible' holds even in a
    // hidden frame, where 'inherit' would hide the shape with it.
    getShapeVisibility: ({ meta }) => {
      if (meta.corvanaForceShow) return 'visible'
      return meta.corvanaHidden ? 'hidden' : 'inherit'
    },
    store: createTLStore(options),
    tools: defaultTools,
  })
  // A later shape lies above an earlier one, which is why the list reads c, b, a.
  for (const name of ['a', 'b', 'c']) editor.createShape({ id: id(name), type: 'geo' })
  // The frame stands away from the page's corner, so keeping a shape in place takes real work: one
  // at page x 0 needs x -500 inside it.
  editor.createShape({ id: id('frame'), type: 'frame', x: 500 })
  editor.createShape({ id: id('in'), parentId: id('frame'), type: 'geo' })
})
afterEach(() => editor.dispose())

test('lists the uppermost shape first, and what is in a frame below it', () => {
  expect(list()).toBe('frame in c b a')
  const folded = layerRows(editor, editor.getCurrentPageId(), new Set([id('frame')]))
  expect(names(folded.map(row => row.id))).toBe('frame c b a')
})

// Near an edge of a row (0.1 or 0.9) the shape lands above or below it; in the middle of a frame
// (0.5) it goes inside, on top.
test.each([
  ['down by one row', 'c', 'b', 0.9, 'frame in b c a'],
  ['up to the top', 'a', 'frame', 0.1, 'a frame in c b'],
  ['onto itself', 'a', 'a', 0.5, 'frame in c b a'],
  ['into a frame, on top', 'a', 'frame', 0.5, 'frame a in c b'],
  ['beside what is in a frame', 'a', 'in', 0.9, 'frame in a c b'],
  ['out of a frame', 'in', 'b', 0.1, 'frame c in b a'],
  ['a frame into itself', 'frame', 'in', 0.5, 'frame in c b a'],
])('drags a row %s, and one undo takes it back', (_name, dragged, target, height, after) => {
  // Measured on the page before the drop, since a change of parent must alter the local position
  // but not where the shape is seen.
  const place = editor.getShapePageBounds(id(dragged))
  drop(dragged, target, height)
  expect(list()).toBe(after)
  expect(editor.getShapePageBounds(id(dragged))).toEqual(place)
  // The two refused drops end here, for there is nothing of theirs to undo.
  if (after === 'frame in c b a') return
  editor.undo()
  expect(list()).toBe('frame in c b a')
})

test('nothing comes out of a locked frame, or into it', () => {
  editor.toggleLock([id('frame')])
  drop('in', 'a', 0.5)
  drop('a', 'frame', 0.5)
  expect(list()).toBe('frame in c b a')
})

test('a child can be shown in a hidden frame, and each step is undone by itself', () => {
  const toggle = (name: string) => toggleLayerVisibility(editor, editor.getShape(id(name))!)
  // Asks for the resolved answer, so the child counts as hidden through its frame without a sign
  // of its own.
  const hidden = () => ['frame', 'in'].map(name => editor.isShapeHidden(id(name)))
  toggle('frame')
  expect(hidden()).toEqual([true, true])
  toggle('in')
  expect(hidden()).toEqual([true, false])
  toggle('in')
  expect(hidden()).toEqual([true, true])
  // Takes back the last toggle alone; the frame stays hidden.
  editor.undo()
  expect(hidden()).toEqual([true, false])
})

test('a layer is called by its user, by its text, or by what it is', () => {
  const nameOf = (text?: string) => layerName(editor.getShape(id('a'))!, text)
  expect(nameOf()).toBe('Rectangle')
  expect(nameOf('Plan \n  B')).toBe('Rectangle · Plan B')
  renameLayer(editor, editor.getShape(id('a'))!, '  Roof ')
  expect(nameOf('Plan')).toBe('Roof')
  // A name of nothing but spaces is not taken, so the former one stands.
  renameLayer(editor, editor.getShape(id('a'))!, '   ')
  expect(nameOf('Plan')).toBe('Roof')
})

test('locking a frame drops its children from the selection, and they never come back into it', () => {
  const uninstall = installLockAwareSelection(editor)
  editor.select(id('in'))
  // The child is not locked itself: the guard has to look at what is around it.
  editor.updateShape({ id: id('frame'), isLocked: true, type: 'frame' })
  expect(editor.getSelectedShapeIds()).toEqual([])
  editor.select(id('in'), id('a'))
  expect(editor.getSelectedShapeIds()).toEqual([id('a')])

  // A shape that is locked while selected stays selected, unlike the child of a locked frame. Once
  // another is selected in its stead, it can't be picked again.
  editor.updateShape({ id: id('a'), isLocked: true, type: 'geo' })
  expect(editor.getSelectedShapeIds()).toEqual([id('a')])
  editor.select(id('b'))
  editor.select(id('a'))
  expect(editor.getSelectedShapeIds()).toEqual([])
  uninstall()
})
