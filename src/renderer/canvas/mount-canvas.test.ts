/*
 * Checks two parts of preparing a canvas on real editors: that showSomething moves the camera only
 * when no shape is in view, and that Enter in a tool opens only shapes with text. Each run has its
 * own editor and store, so no selection or camera carries over.
 */
import {
  createShapeId,
  createTLStore,
  defaultShapeTools,
  defaultShapeUtils,
  defaultTools,
  Editor,
} from 'tldraw'
import { expect, test, vi } from 'vitest'

// The modules under test are imported afterwards, so that they get this empty client.
vi.mock('../base/ipc.ts', () => ({ ipc: { client: {} } }))
const { showSomething } = await import('./mount-canvas.ts')
const { keepEnterFromOtherShapes } = await import('./enter-in-tools.ts')

function openEditor(): Editor {
  const options = { bindingUtils: [], shapeUtils: defaultShapeUtils }
  return new Editor({
    ...options,
    getContainer: () => document.body,
    store: createTLStore(options),
    tools: [...defaultTools, ...defaultShapeTools],
  })
}

test('a canvas opens where something can be seen, whatever is selected', () => {
  const editor = openEditor()
  const id = createShapeId()
  editor.createShape({ id, props: { h: 80, w: 100 }, type: 'frame', x: 200, y: 100 }).select(id)
  const before = editor.getCamera()
  showSomething(editor)
  expect(editor.getCamera()).toEqual(before)
  // At this camera the view begins at page x 9000, far from the frame, which spans 200 to 300.
  editor.setCamera({ x: -9000, y: 0, z: 2 }, { immediate: true })
  showSomething(editor)
  expect(editor.getViewportPageBounds().contains(editor.getShapePageBounds(id)!)).toBe(true)
  // The zoom was 2 and is brought down to 1 at most.
  expect(editor.getZoomLevel()).toBeLessThanOrEqual(1)
})

test.each(['arrow', 'geo', 'text'])(
  'Enter with the tool %s writes in shapes that hold text, and harms no others',
  tool => {
    const editor = openEditor()
    keepEnterFromOtherShapes(editor)
    const [frame, box] = [createShapeId(), createShapeId()]
    editor.createShapes([
      { id: frame, type: 'frame' },
      { id: box, type: 'geo' },
    ])
    const press = (id: typeof frame) => {
      editor.select(id).setCurrentTool(tool)
      for (const name of ['onKeyDown', 'onKeyUp'] as const) {
        // Called on the tool's idle state directly, for both halves of the press, whichever of
        // them the tool answers.
        editor.getStateDescendant(`${tool}.idle`)?.[name]?.({ key: 'Enter' } as never)
      }
    }
    press(frame)
    expect(editor.getEditingShapeId()).toBeNull()
    // The counterpart: without it, a guard that swallowed every Enter would pass.
    press(box)
    expect(editor.getEditingShapeId()).toBe(box)
  },
)
