import { AssetRecordType, createTLStore, defaultShapeUtils, defaultTools, Editor } from 'tldraw'
import { expect, onTestFinished, test } from 'vitest'
import { clearAgentCollaborationSimulation } from './AgentSimulationClearButton.tsx'

test('a demonstration goes with its pictures, and one undo brings both back', () => {
  const editor = new Editor({
    bindingUtils: [],
    getContainer: () => document.body,
    shapeUtils: defaultShapeUtils,
    store: createTLStore({ shapeUtils: defaultShapeUtils }),
    tools: defaultTools,
  })
  onTestFinished(() => editor.dispose())
  const meta = { corvanaAgentCollaborationSimulation: true }
  const props = { h: 1, isAnimated: false, mimeType: 'image/png', name: 'a.png', src: 'data:,', w: 1 }
  const asset = AssetRecordType.create({ meta, props, type: 'image' })
  editor.createAssets([asset])
  editor.createShapes([
    { isLocked: true, meta, type: 'frame' },
    { meta, props: { assetId: asset.id }, type: 'image' },
    { type: 'geo' },
  ])
  clearAgentCollaborationSimulation(editor)
  expect(editor.getCurrentPageShapes().map(({ type }) => type)).toEqual(['geo'])
  expect(editor.getAssets()).toEqual([])
  editor.undo()
  expect(editor.getCurrentPageShapes()).toHaveLength(3)
  expect(editor.getAssets()).toEqual([asset])
})
