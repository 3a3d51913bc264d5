/*
 * Runs a real editor through one Enter press per drawing tool while a frame is selected, and
 * expects the tool to remain in its idle state. The handlers are wrapped once the editor exists,
 * because they are taken from its tree of states.
 */
import {
  createShapeId,
  createTLStore,
  defaultShapeTools,
  defaultShapeUtils,
  defaultTools,
  Editor,
  type TLKeyboardEventInfo,
} from 'tldraw'
import { expect, onTestFinished, test } from 'vitest'
import { keepEnterFromOtherShapes } from './enter-in-tools.ts'

test.each(['arrow', 'geo', 'text'])('Enter with a frame selected leaves the tool "%s" as it is', tool => {
  const options = { bindingUtils: [], shapeUtils: defaultShapeUtils }
  const editor = new Editor({
    ...options,
    getContainer: () => document.body,
    initialState: 'select',
    store: createTLStore(options),
    tools: [...defaultTools, ...defaultShapeTools],
  })
  onTestFinished(() => editor.dispose())
  keepEnterFromOtherShapes(editor)
  const id = createShapeId()
  // A frame has no `richText` prop, so the wrapped handlers swallow Enter.
  editor.createShape({ id, type: 'frame' }).select(id).setCurrentTool(tool)
  const keys = { accelKey: false, altKey: false, ctrlKey: false, metaKey: false, shiftKey: false }
  // Press and release are wrapped separately, so both are sent.
  for (const name of ['key_down', 'key_up'] as const)
    editor.dispatch({ ...keys, code: 'Enter', key: 'Enter', name, type: 'keyboard' } as TLKeyboardEventInfo)
  expect(editor.getPath()).toBe(`${tool}.idle`)
})
