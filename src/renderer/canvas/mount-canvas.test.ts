import { createShapeId, createTLStore, defaultShapeUtils, defaultTools, Editor } from 'tldraw'
import { expect, test, vi } from 'vitest'

vi.mock('../base/ipc.ts', () => ({ ipc: { client: {} } }))
const { showSomething } = await import('./mount-canvas.ts')

test('a canvas opens where something can be seen, whatever is selected', () => {
  const options = { bindingUtils: [], shapeUtils: defaultShapeUtils }
  const editor = new Editor({
    ...options,
    getContainer: () => document.body,
    store: createTLStore(options),
    tools: defaultTools,
  })
  const id = createShapeId()
  editor.createShape({ id, props: { h: 80, w: 100 }, type: 'frame', x: 200, y: 100 }).select(id)
  const before = editor.getCamera()
  showSomething(editor)
  expect(editor.getCamera()).toEqual(before)
  editor.setCamera({ x: -9000, y: 0, z: 2 }, { immediate: true })
  showSomething(editor)
  expect(editor.getViewportPageBounds().contains(editor.getShapePageBounds(id)!)).toBe(true)
  expect(editor.getZoomLevel()).toBeLessThanOrEqual(1)
})
