import {
  Box,
  computed,
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  Editor,
  type TLShapePartial,
} from 'tldraw'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { leaveOthersAlone } from './LargePageCanvas.tsx'

let editor: Editor
let kit: Editor
const id = createShapeId

beforeEach(() => {
  const options = { bindingUtils: defaultBindingUtils, shapeUtils: defaultShapeUtils }
  const store = createTLStore(options)
  const open = () => new Editor({ ...options, getContainer: () => document.body, store, tools: [] })
  editor = open()
  kit = open()
  leaveOthersAlone(editor)
})
afterEach(() => {
  editor.dispose()
  kit.dispose()
})

const drawn = (from: Editor) =>
  from
    .getRenderingShapes()
    .map(({ backgroundIndex, id, index, opacity, shape }) => ({
      backgroundIndex,
      id,
      index,
      opacity,
      props: shape.props,
    }))
    .sort((a, b) => (a.id < b.id ? -1 : 1))
/** What else is kept beside the kit, or asked of what is. */
const known = (from: Editor) => ({
  children: from
    .getCurrentPageShapes()
    .map(({ id }) => [id, ...from.getSortedChildIdsForParent(id)])
    .concat([from.getSortedChildIdsForParent(from.getCurrentPageId())]),
  culled: [...from.getCulledShapes()].sort(),
  edited: from.getEditingShapeId(),
  order: from.getCurrentPageShapesSorted(),
  reading: from.getCurrentPageShapesInReadingOrder().map(({ id }) => id),
  selected: from.getOnlySelectedShapeId(),
})
const EVERYWHERE = new Box(-1e6, -1e6, 2e6, 2e6)

test('what is drawn, and where, is what the kit would draw after each change', () => {
  const box = (name: string, more: object = {}) =>
    editor.createShape({ id: id(name), props: { h: 50, w: 50 }, type: 'geo', ...more } as TLShapePartial)
  const steps: [string, () => unknown][] = [
    ['new shapes', () => ['a', 'b', 'c'].map((name, place) => box(name, { x: place * 200 }))],
    ['a frame on top', () => editor.createShape({ id: id('frame'), type: 'frame', y: 500 })],
    ['one in the frame', () => box('in', { parentId: id('frame') })],
    ['one above a frame that holds something', () => box('d', { x: 800 })],
    ['one below the others', () => box('low', { index: 'a0', x: 900 })],
    ['another colour', () => editor.updateShape({ id: id('a'), props: { color: 'red' }, type: 'geo' })],
    ['see-through', () => editor.updateShape({ id: id('b'), opacity: 0.5, type: 'geo' })],
    [
      'an arrow',
      () => {
        editor.createShape({ id: id('arrow'), type: 'arrow' })
        editor.createBindings(
          (['start', 'end'] as const).map((terminal, end) => ({
            fromId: id('arrow'),
            props: { isExact: false, isPrecise: false, normalizedAnchor: { x: 0.5, y: 0.5 }, terminal },
            toId: id(end === 0 ? 'a' : 'b'),
            type: 'arrow' as const,
          })),
        )
      },
    ],
    ['moved, with its arrow', () => editor.updateShape({ id: id('b'), type: 'geo', x: 3000, y: 900 })],
    [
      'a frame moved with what is in it',
      () => editor.updateShape({ id: id('frame'), type: 'frame', x: 5000 }),
    ],
    ['brought to the front', () => editor.bringToFront([id('a')])],
    ['grouped', () => editor.groupShapes([id('c'), id('d')])],
    ['half erased', () => editor.setErasingShapes([id('a'), id('frame')])],
    ['left as they were', () => editor.setErasingShapes([])],
    ['deleted', () => editor.markHistoryStoppingPoint() && editor.deleteShapes([id('b')])],
    ['back again', () => editor.undo()],
    ['gone again', () => editor.redo()],
    ['several at once', () => editor.run(() => ['x', 'y', 'z'].forEach(name => void box(name, { x: 40 })))],
    ['a frame deleted with what is in it', () => editor.deleteShapes([id('frame')])],
    ['selected', () => editor.select(id('a'))],
    ['another one selected', () => editor.select(id('x'))],
    ['one more', () => box('e')],
  ]
  for (const [name, step] of steps) {
    step()
    expect(drawn(editor), name).toEqual(drawn(kit))
    expect(known(editor), name).toEqual(known(kit))
    for (const shape of kit.getCurrentPageShapes()) {
      const place = kit.getShapePageBounds(shape)!
      expect([...editor.getShapeIdsInsideBounds(place)].sort(), name).toEqual(
        [...kit.getShapeIdsInsideBounds(place)].sort(),
      )
    }
    expect(editor.getShapeIdsInsideBounds(EVERYWHERE).size, name).toBe(kit.getCurrentPageShapeIds().size)
  }
})

test('what is edited and selected is known in the middle of a step', () => {
  editor.createShape({ id: id('a'), type: 'geo' })
  const asked = computed('asked', () => [editor.getEditingShapeId(), editor.getOnlySelectedShapeId()])
  expect(asked.get()).toEqual([null, null])
  editor.run(() => {
    editor.select(id('a'))
    editor.setEditingShape(id('a'))
    expect(asked.get()).toEqual([id('a'), id('a')])
  })
  editor.deleteShapes([id('a')])
  expect(asked.get()).toEqual([null, null])
})
