import { createShapeId, createTLStore, defaultShapeUtils, Editor } from 'tldraw'
import { expect, onTestFinished, test, vi } from 'vitest'
import { drawWholePictures } from './pictures.ts'

test('a frame is in its own picture', async () => {
  const options = { bindingUtils: [], shapeUtils: defaultShapeUtils }
  const store = createTLStore(options)
  const editor = new Editor({ ...options, getContainer: () => document.body, store, tools: [] })
  onTestFinished(() => editor.dispose())
  // Nothing is laid out here.
  vi.spyOn(editor.textMeasure, 'measureTextSpans').mockReturnValue([])
  drawWholePictures(editor)
  const id = createShapeId()
  editor.createShape({ id, props: { h: 90, w: 160 }, type: 'frame' })
  const picture = await editor.getSvgString([id])
  expect(picture?.svg).toContain('<rect width="160" height="90"')
})
