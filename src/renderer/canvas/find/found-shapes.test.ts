/*
 * Fills a real editor with shapes that do and do not hold a word, then checks which are found, in
 * which order, and where the search begins. The shapes are added out of order, so that the order
 * found can only come from their places.
 */
import {
  createShapeId,
  createTLStore,
  defaultAddFontsFromNode,
  defaultBindingUtils,
  defaultShapeUtils,
  Editor,
  tipTapDefaultExtensions,
  toRichText,
} from 'tldraw'
import { expect, onTestFinished, test } from 'vitest'
import { canvasShapeVisibility } from '../canvas-options.ts'
import { findShapes, firstInView } from './found-shapes.ts'

test('finds words in every kind of shape as one reads, and nothing that is hidden', () => {
  const options = { bindingUtils: defaultBindingUtils, shapeUtils: defaultShapeUtils }
  const editor = new Editor({
    ...options,
    getContainer: () => document.body,
    getShapeVisibility: canvasShapeVisibility,
    options: {
      text: {
        addFontsFromNode: defaultAddFontsFromNode,
        tipTapConfig: { extensions: tipTapDefaultExtensions },
      },
    },
    store: createTLStore(options),
    tools: [],
  })
  onTestFinished(() => editor.dispose())
  const add = (name: string, shape: Partial<Parameters<Editor['createShape']>[0]>) =>
    editor.createShape({ id: createShapeId(name), type: 'geo', ...shape } as never)
  add('last', { props: { richText: toRichText('User\nservice') }, x: 50, y: 9000 })
  add('right', { props: { richText: toRichText('The SERVICE') }, x: 300 })
  add('left', { props: { name: 'Services' }, type: 'frame' })
  // It holds the very word, so only its being hidden can keep it out.
  add('hidden', { meta: { corvanaHidden: true }, props: { richText: toRichText('service') } })
  add('other', { props: { richText: toRichText('serve') } })
  const found = findShapes(editor, ' service')
  // Left and right both lie at y 0, so x decides between them; the last comes 9000 further down.
  // The space before the query does not count.
  expect(found).toEqual(['shape:left', 'shape:right', 'shape:last'])
  editor.setCamera({ x: 0, y: -9000, z: 1 })
  // The camera now shows the page from y 9000 on, where only the third shape lies.
  expect(firstInView(editor, found)).toBe(2)
  // The line break in the shape matches the space in the query.
  expect(findShapes(editor, 'user SERVICE')).toEqual(['shape:last'])
  expect([findShapes(editor, ' '), firstInView(editor, [])]).toEqual([[], 0])
})
