/*
 * Checks that the editor view gets its ordinary focus check back once its plugins are gone.
 */
import { EditorView } from 'prosemirror-view'
import { expect, onTestFinished, test } from 'vitest'
import { createLiveEditor } from './live-editor.ts'

test('plugins that begin anew leave nothing of the old ones in the editor', () => {
  const editor = createLiveEditor({ hasTitle: false, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  const view = editor.prosemirrorView
  expect(view.hasFocus).not.toBe(EditorView.prototype.hasFocus)
  // Reconfiguring without plugins destroys their views, and that must put the replaced method
  // back.
  view.updateState(view.state.reconfigure({ plugins: [] }))
  expect(view.hasFocus).toBe(EditorView.prototype.hasFocus)
})
