import {
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  Editor,
  tipTapDefaultExtensions,
  toRichText,
} from 'tldraw'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { copyShapesAsTheyAre, GeoFillShapeUtil } from './GeoFillShapeUtil.tsx'

let editor: Editor
const id = createShapeId()

beforeEach(() => {
  // The kit's geo is taken out first, so that only one util answers for that type.
  const shapeUtils = [...defaultShapeUtils.filter(({ type }) => type !== 'geo'), GeoFillShapeUtil]
  const options = { bindingUtils: defaultBindingUtils, shapeUtils }
  editor = new Editor({
    ...options,
    getContainer: () => document.body,
    options: { text: { tipTapConfig: { extensions: tipTapDefaultExtensions } } },
    store: createTLStore(options),
    tools: [],
  })
  // Ten for each letter.
  editor.textMeasure.measureHtml = (html, { maxWidth }) => {
    // Tags are dropped and the longest word alone decides: 'authentication' has 14 letters and
    // gives 140.
    const words = html.replace(/<[^>]*>/g, '').split(' ')
    const scrollWidth = Math.max(...words.map(({ length }) => length * 10))
    return { h: 20, scrollWidth, w: Math.min(maxWidth ?? 1000, scrollWidth), x: 0, y: 0 }
  }
  copyShapesAsTheyAre(editor)
})
afterEach(() => editor.dispose())

const widths = () => editor.getCurrentPageShapesSorted().map(({ props }) => (props as { w: number }).w)
const write = (words: string) =>
  editor.updateShape({ id, props: { richText: toRichText(words) }, type: 'geo' })

test('a box is as wide as its longest word, until somebody makes it narrower', () => {
  editor.createShape({ id, props: { w: 100 }, type: 'geo' })
  write('API')
  // Three letters and the padding need 62, less than the 100 it has, so the width stays.
  expect(widths()).toEqual([100])
  write('API authentication')
  // 140 for the word and 16 of padding on either side.
  expect(widths()).toEqual([172])
  editor.updateShape({ id, props: { w: 80 }, type: 'geo' })
  editor.duplicateShapes([id])
  // Neither the narrowing by hand nor the duplicate is widened again.
  expect(widths()).toEqual([80, 80])
  editor.createShape({ props: { richText: toRichText('Infrastructure'), w: 50 }, type: 'geo' })
  expect(widths()).toEqual([80, 80, 172])
})
