import {
  AssetRecordType,
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  defaultTools,
  Editor,
} from 'tldraw'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { plainBox } from '../../testing/plain-box.tsx'
import { DocumentShapeUtil } from '../document/DocumentShapeUtil.tsx'
import { deselectContextItem, selectedContextItems } from './selection-context.ts'

let editor: Editor
const id = createShapeId
const picture = `sha256-${'a'.repeat(64)}`

beforeEach(() => {
  const shapeUtils = [...defaultShapeUtils, plainBox('context-node'), DocumentShapeUtil]
  const options = { bindingUtils: defaultBindingUtils, shapeUtils }
  editor = new Editor({
    ...options,
    getContainer: () => document.body,
    store: createTLStore(options),
    tools: defaultTools,
  })
  editor.setCurrentTool('select')
  editor.createShape({ id: id('outer'), type: 'context-node' })
  editor.createShape({ id: id('inner'), parentId: id('outer'), type: 'context-node' })
  editor.createShape({
    id: id('a'),
    parentId: id('inner'),
    props: { markdown: 'A' },
    type: 'blocknote',
  })
  editor.createShape({
    id: id('b'),
    parentId: id('outer'),
    props: { markdown: 'B' },
    type: 'blocknote',
  })
  for (const [name, src] of [
    ['own', `asset:${picture}`],
    ['foreign', 'https://example.com/a.png'],
  ] as const) {
    const assetId = AssetRecordType.createId(name)
    const props = { h: 10, isAnimated: false, mimeType: 'image/webp', name: 'Sea', src, w: 10 }
    editor.createAssets([AssetRecordType.create({ id: assetId, props, type: 'image' })])
    editor.createShape({ id: id(name), props: { assetId, h: 12.34, w: 12 }, type: 'image', x: 1 })
  }
})
afterEach(() => editor.dispose())

it('tells of what a container holds once, and not of the container', () => {
  editor.select(id('outer'))
  expect(selectedContextItems(editor)!.map(item => item.label)).toEqual(['Document: A', 'Document: B'])
  // As from the chat's list.
  deselectContextItem(editor, id('a'))
  expect(selectedContextItems(editor)).toEqual([])
})

it('brings the pictures of the project along, and cuts long texts', () => {
  const long = 'word '.repeat(60)
  editor.createShape({ id: id('text'), props: { markdown: long }, type: 'blocknote', x: -3.96, y: 0 })
  editor.select(id('own'), id('foreign'), id('text'))
  const [own, foreign, text] = selectedContextItems(editor)!
  expect(own).toMatchObject({
    image: { assetRef: picture, fileName: 'Sea', mediaType: 'image/webp' },
    text: `Type: Image\nID: ${id('own')}\nPosition: x 1, y 0\nSize: 12 x 12.3`,
  })
  expect(foreign!.image).toBeUndefined()
  const content = /Content: (.*)$/.exec(text!.text)![1]!
  expect(content).toBe(`${long.slice(0, 239)}...`)
  expect(text!.label).toBe(`Document: ${long.slice(0, 37)}...`)
  expect(text!.text).toContain('Position: x -4, y 0')
})

it('stays as it is while the user is busy on the canvas', () => {
  editor.select(id('b'))
  editor.setCurrentTool('select.brushing')
  expect(selectedContextItems(editor)).toBeUndefined()
})
