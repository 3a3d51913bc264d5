/*
 * Renders a shape with a radial fill into the page and looks for the gradient inside the kit's own
 * `svg`. This guards the place where `GeoFillShapeUtil` puts its drawing into the elements the kit
 * returns.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import {
  createShapeId,
  createTLStore,
  Editor,
  EditorProvider,
  type TLGeoShape,
  type TLShapeId,
  useEditor,
} from 'tldraw'
import { expect, onTestFinished, test } from 'vitest'
import { canvasThemes } from '../canvas-fonts.ts'
import { GeoFillShapeUtil } from './GeoFillShapeUtil.tsx'

/**
 * `component` is called while React renders, as hooks inside it need that.
 */
function Shape({ id }: { id: TLShapeId }) {
  const editor = useEditor()
  return editor.getShapeUtil<TLGeoShape>('geo').component(editor.getShape<TLGeoShape>(id)!)
}

test('a gradient lies within what the kit draws of a shape', () => {
  const options = { bindingUtils: [], shapeUtils: [GeoFillShapeUtil] }
  const store = createTLStore(options)
  const themes = canvasThemes([])
  const editor = new Editor({ ...options, getContainer: () => document.body, store, themes, tools: [] })
  const root = createRoot(document.body)
  // Unmounting goes first, so that nothing rendered outlives its editor.
  onTestFinished(() => {
    flushSync(() => root.unmount())
    editor.dispose()
  })
  const id = createShapeId()
  editor.createShape<TLGeoShape>({ id, props: { fill: 'solid', fillType: 'radial' }, type: 'geo' })
  // Without `flushSync` the rendering might not be done when the expectation is checked.
  flushSync(() =>
    root.render(
      <EditorProvider editor={editor}>
        <Shape id={id} />
      </EditorProvider>,
    ),
  )
  expect(document.querySelector('svg.tl-svg-container radialGradient')).not.toBeNull()
})
