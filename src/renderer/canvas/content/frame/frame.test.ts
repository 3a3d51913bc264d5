/*
 * Drives the resizing, moving and editing helpers through a tldraw editor without a rendered
 * canvas. Each test starts with a fresh dom-component at the page's origin and a frame beginning
 * at x 1000, so places and undo steps don't carry over. Moves and keys after a press are sent to
 * window, which is where a running move hears them.
 */
import {
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  defaultTools,
  Editor,
} from 'tldraw'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { getScaledShapeSize } from '../../../../shared/canvas/shape-scale.ts'
import { DomComponentShapeUtil } from '../design/DomComponentShapeUtil.tsx'
import { startEditingShape, stopEditingShape } from './editing-shape.ts'
import { moveEmbeddedShape } from './move-embedded-shape.ts'

let editor: Editor
const page = createShapeId('page')
const frame = createShapeId('frame')
const shapeOf = () => editor.getShape<DomComponentShape>(page)!
type DomComponentShape = Parameters<DomComponentShapeUtil['getText']>[0]

beforeEach(() => {
  const shapeUtils = [...defaultShapeUtils, DomComponentShapeUtil]
  // Store and editor share these, since the store's schema must know dom-component before such a
  // shape can be created.
  const options = { bindingUtils: defaultBindingUtils, shapeUtils }
  editor = new Editor({
    ...options,
    getContainer: () => document.body,
    store: createTLStore(options),
    tools: defaultTools,
  })
  editor.createShape({ id: frame, props: { h: 900, w: 900 }, type: 'frame', x: 1000, y: 0 })
  editor.createShape({ id: page, props: { h: 760, w: 570 }, type: 'dom-component', x: 0, y: 0 })
})
afterEach(() => editor.dispose())

// A side handle counts its own axis, a corner the larger of both: 2 and 1.5 give 2. Pulled to
// 0.01, the shorter side stops at 48, so the scale is 48 / 570, about 0.084.
it.each([
  ['bottom_right', { x: 2, y: 1.5 }, 2],
  ['right', { x: 0.5, y: 1 }, 0.5],
  ['top', { x: 1, y: 1.5 }, 1.5],
  ['left', { x: 0.01, y: 1 }, 48 / 570],
] as const)(
  'pulled at its %s it is drawn larger or smaller, and laid out as before',
  (handle, factor, scale) => {
    editor.resizeShape(page, factor, {
      dragHandle: handle,
      isAspectRatioLocked: false,
      mode: 'resize_bounds',
    })
    expect(shapeOf().props).toMatchObject({ h: 760, scaleX: scale, scaleY: scale, w: 570 })
    expect(getScaledShapeSize(shapeOf()).h).toBeCloseTo(760 * scale)
  },
)

it('is never drawn too small to be found', () => {
  // Width 5 of 100 shows the scale raised to 0.05; height 200 shows that -2 counts without its
  // sign.
  expect(getScaledShapeSize({ props: { h: 100, scaleX: 0.01, scaleY: -2, w: 100 } })).toEqual({
    h: 200,
    w: 5,
  })
})

const pointer = (type: string, x: number, y = 0) =>
  new PointerEvent(type, { bubbles: true, button: 0, cancelable: true, clientX: x, clientY: y, pointerId: 1 })
const drag = (...places: [number, number?][]) => {
  moveEmbeddedShape({ editor, event: pointer('pointerdown', 0), shape: { id: page } })
  for (const place of places) window.dispatchEvent(pointer('pointermove', ...place))
  window.dispatchEvent(pointer('pointerup', ...places.at(-1)!))
}

// A move must exceed 2 page units: one pixel at zoom 0.25 is 1 / 0.25 = 4, while four pixels at
// zoom 4 are 1.
it.each([
  ['a pixel far out', 0.25, 1, 4],
  ['four pixels close up', 4, 4, 0],
])('%s', (_name, zoom, travel, moved) => {
  editor.setCamera({ x: 0, y: 0, z: zoom })
  drag([travel])
  expect(shapeOf().x).toBe(moved)
})

it('goes into the frame that it is dropped on and out again, each time in one step', () => {
  drag([300], [1100, 100])
  expect(shapeOf()).toMatchObject({ parentId: frame, x: 100, y: 100 })
  expect(editor.getHintingShapeIds()).toEqual([])
  // The offset adds to the page point (1100, 100) and gives (600, 200). One history mark at the
  // press makes the new parent and place a single undo.
  drag([-500, 100])
  expect(shapeOf()).toMatchObject({ parentId: editor.getCurrentPageId(), x: 600, y: 200 })
  editor.undo()
  expect(shapeOf()).toMatchObject({ parentId: frame, x: 100, y: 100 })
})

it('lies where it was when Escape breaks the move off, wherever the pointer goes then', () => {
  moveEmbeddedShape({ editor, event: pointer('pointerdown', 0), shape: { id: page } })
  // This already puts the shape into the frame, so Escape has to restore the parent as well as the
  // place.
  window.dispatchEvent(pointer('pointermove', 1100, 100))
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  window.dispatchEvent(pointer('pointermove', 1200, 100))
  window.dispatchEvent(pointer('pointerup', 1200, 100))
  expect(shapeOf()).toMatchObject({ parentId: editor.getCurrentPageId(), x: 0, y: 0 })
  expect(editor.getHintingShapeIds()).toEqual([])
})

it('is worked in until that ends, unless it is locked', () => {
  expect(startEditingShape(editor, { id: page })).toBe(true)
  expect(editor.isIn('select.editing_shape')).toBe(true)
  // The id of a shape that isn't being edited changes nothing.
  stopEditingShape(editor, frame)
  expect(editor.getEditingShapeId()).toBe(page)
  stopEditingShape(editor, page)
  expect(editor.getPath()).toBe('select.idle')
  editor.toggleLock([page])
  expect(startEditingShape(editor, { id: page })).toBe(false)
})
