import { createTLStore, Editor, type TLPointerEventInfo } from 'tldraw'
import { expect, onTestFinished, test, vi } from 'vitest'
import { letMenusEnd } from './keyboard-focus.ts'

test('a menu hears of the press beside it before the kit forgets that it is open', async () => {
  const options = { bindingUtils: [], shapeUtils: [] }
  const store = createTLStore(options)
  const editor = new Editor({ ...options, getContainer: () => document.body, store, tools: [] })
  onTestFinished(() => editor.dispose())
  letMenusEnd(editor)
  editor.menus.addOpenMenu('colors')
  const keys = { accelKey: false, altKey: false, ctrlKey: false, metaKey: false, shiftKey: false }
  const press = { ...keys, button: 0, isPen: false, name: 'pointer_down', pointerId: 1, target: 'canvas' }
  editor.dispatch({ ...press, point: { x: 0, y: 0, z: 0.5 }, type: 'pointer' } as TLPointerEventInfo)
  expect(editor.menus.hasAnyOpenMenus()).toBe(true)
  await vi.waitFor(() => expect(editor.menus.hasAnyOpenMenus()).toBe(false))
})
