/*
 * Checks where a label goes when its arrow is too short for it, using a real editor with two boxes
 * and an arrow between them. Each case builds a straight line in the arrow's own space and centres
 * the label on it.
 */
import {
  Box,
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  Edge2d,
  Editor,
  type TLArrowShape,
  Vec,
} from 'tldraw'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { labelBesideArrow } from './arrow-label.ts'

let editor: Editor
const [arrow, left, right] = [createShapeId(), createShapeId(), createShapeId()]

beforeEach(() => {
  const options = { bindingUtils: defaultBindingUtils, shapeUtils: defaultShapeUtils }
  editor = new Editor({
    ...options,
    getContainer: () => document.body,
    store: createTLStore(options),
    tools: [],
  })
  // The arrow starts at the right edge of the left box, halfway down, so in its own space both
  // boxes reach from -40 to 40 in height.
  editor.createShapes([
    { id: left, props: { h: 80, w: 100 }, type: 'geo' },
    { id: right, props: { h: 80, w: 100 }, type: 'geo', x: 200 },
    { id: arrow, type: 'arrow', x: 100, y: 40 },
  ])
})
afterEach(() => editor.dispose())

const connect = () =>
  editor.createBindings(
    [left, right].map((toId, end) => ({
      fromId: arrow,
      props: {
        isExact: false,
        isPrecise: false,
        normalizedAnchor: { x: 0.5, y: 0.5 },
        snap: 'none' as const,
        terminal: end === 0 ? ('start' as const) : ('end' as const),
      },
      toId,
      type: 'arrow' as const,
    })),
  )

// The label is 20 high and the gap 4. Of a line of 100, a label of 60 leaves about 42 free, enough
// to stay, but one of 90 only about 8, so it goes to 0 - 4 - 20 = -24. Connected boxes push it
// above their top: -40 - 4 - 20 = -64.
test.each([
  ['stays on a line that is seen beside it', [100, 0], 60, false, undefined],
  ['lies above a line that it would hide', [100, 0], 90, false, { x: 5, y: -24 }],
  ['lies above what the arrow connects', [100, 0], 140, true, { x: -20, y: -64 }],
  ['lies at the right of a line that runs down', [0, 30], 60, false, { x: 4, y: 5 }],
] as const)('a label %s', (_name, [x, y], w, isConnected, place) => {
  if (isConnected) connect()
  const line = new Edge2d({ end: new Vec(x, y), start: new Vec(0, 0) })
  const label = Box.FromCenter({ x: x / 2, y: y / 2 }, new Vec(w, 20))
  const beside = labelBesideArrow(editor, editor.getShape<TLArrowShape>(arrow)!, line, label)
  expect(beside).toEqual(place && { ...place, h: 20, w })
})
