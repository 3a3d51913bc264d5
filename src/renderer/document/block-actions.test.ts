import { CellSelection } from 'prosemirror-tables'
import { expect, onTestFinished, test } from 'vitest'
import { blockMenuActive } from './active-block.ts'
import {
  BLOCK_CONVERT_TARGETS,
  convertBlocks,
  deleteBlocks,
  distributeColumnWidths,
  duplicateBlocks,
  toggleTableHeader,
} from './block-actions.ts'
import { blockPosition } from './block-index.ts'
import type { DocumentEditor, PartialDocumentBlock } from './document-schema.ts'
import { createLiveEditor } from './live-editor.ts'

const heading2 = BLOCK_CONVERT_TARGETS.find(({ label }) => label === 'Heading 2')!

function edit(...blocks: PartialDocumentBlock[]): DocumentEditor {
  const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
  editor.replaceBlocks(editor.document, [{ type: 'heading', content: 'Title' }, ...blocks])
  return editor
}

const table = {
  type: 'table',
  content: { type: 'tableContent', rows: [{ cells: ['a', 'b'] }, { cells: ['c', 'd'] }] },
}
const tableBlock = table as PartialDocumentBlock
const shape = (editor: DocumentEditor) =>
  editor.document.map(({ content, type }) => {
    const [item] = Array.isArray(content) ? content : []
    return item?.type === 'text' ? `${type}: ${item.text}` : type
  })

test('what is selected is converted together, but for what has no text of its own', () => {
  const editor = edit({ content: 'one' }, tableBlock, { type: 'quote', content: 'two' })
  const [, first, , last] = editor.document
  editor.setSelection(first!, last!)
  convertBlocks(editor, last!, heading2)
  expect(shape(editor)).toEqual(['heading: Title', 'heading: one', 'table', 'heading: two'])
  // A block beside the selection is meant alone.
  convertBlocks(editor, editor.document[0]!, { label: '', type: 'heading', props: { level: 1 } })
  expect(editor.document[1]!.props).toMatchObject({ level: 2 })
})

test('code becomes text with its lines, and text becomes code without its looks', () => {
  const editor = edit(
    { type: 'codeBlock', content: 'a\nb' },
    { content: [{ type: 'text', text: 'bold', styles: { bold: true } }] },
  )
  convertBlocks(editor, editor.document[1]!, BLOCK_CONVERT_TARGETS[0]!)
  convertBlocks(editor, editor.document[2]!, BLOCK_CONVERT_TARGETS.at(-1)!)
  expect(editor.document.slice(1)).toMatchObject([
    { type: 'paragraph', content: [{ text: 'a\nb' }] },
    { type: 'codeBlock', props: { language: 'typescript' }, content: [{ text: 'bold', styles: {} }] },
  ])
})

test('a copy has everything inside the block, under ids of its own', () => {
  const editor = edit({ type: 'bulletListItem', content: 'one', children: [{ content: 'inside' }] })
  duplicateBlocks(editor, editor.document[1]!)
  const [, one, copy] = editor.document
  expect(copy).toMatchObject({ type: 'bulletListItem', children: [{ content: [{ text: 'inside' }] }] })
  expect(new Set([one!.id, copy!.id, one!.children[0]!.id, copy!.children[0]!.id]).size).toBe(4)
})

test('deleting from the title on leaves an empty title', () => {
  const editor = edit({ content: 'one' }, { content: 'two' })
  const [title, one] = editor.document
  editor.setSelection(title!, one!)
  deleteBlocks(editor, one!)
  expect(shape(editor)).toEqual(['heading', 'paragraph: two'])
})

const emptyTable = { type: 'table', content: { type: 'tableContent', rows: [{ cells: ['', ''] }] } }

const selectBlock = (editor: DocumentEditor) =>
  editor.getExtension(blockMenuActive)!.selectBlock(editor.document[1]!.id)
const selectCells = (editor: DocumentEditor) =>
  editor.transact(tr => {
    const first = blockPosition(tr.doc, editor.document[1]!.id)! + 3
    tr.setSelection(CellSelection.create(tr.doc, first, first + 4))
  })

test.each<[string, object, (editor: DocumentEditor) => void]>([
  ['a picture', { type: 'image', props: { url: 'a.png' } }, selectBlock],
  ['a divider', { type: 'divider' }, selectBlock],
  ['an empty table', emptyTable, selectCells],
])('who deletes %s, the only block below the title, goes on writing there', (_, block, select) => {
  const editor = edit(block as PartialDocumentBlock)
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  const { prosemirrorView: view } = editor
  const byKey = () =>
    view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key: 'Backspace' })))
  for (const remove of [byKey, () => deleteBlocks(editor, editor.document[1]!)]) {
    select(editor)
    remove()
    editor.insertInlineContent('new')
    expect(shape(editor)).toEqual(['heading: Title', 'paragraph: new'])
    editor.undo()
    editor.undo()
  }
})

test('the header of a table is switched with its cells still selected', () => {
  const editor = edit(tableBlock)
  const tableStart = blockPosition(editor.prosemirrorState.doc, editor.document[1]!.id)! + 2
  // The second row.
  const cells = [0, 1].map(
    column => tableStart + editor.prosemirrorState.doc.nodeAt(tableStart)!.nodeSize + 1 + column * 5,
  )
  editor.transact(tr => tr.setSelection(CellSelection.create(tr.doc, cells[0]!, cells[1])))
  toggleTableHeader(editor, editor.document[1]!, 'row')
  expect(editor.document[1]!.content).toMatchObject({ headerRows: 1 })
  const { selection } = editor.prosemirrorState
  expect(selection).toBeInstanceOf(CellSelection)
  expect(selection.content().content.textBetween(0, selection.content().size, ' ')).toContain('c')
  toggleTableHeader(editor, editor.document[1]!, 'row')
  expect(editor.document[1]!.content).toMatchObject({ headerRows: undefined })
})

test.each([
  { available: 600, columns: [100, 300], widths: [150, 450] },
  { available: 1800, columns: [0, 200, 400], widths: [600, 400, 800] },
  { available: 0, columns: [100, 300], widths: [undefined, undefined] },
])('columns $columns fill $available', ({ available, columns, widths }) => {
  expect(distributeColumnWidths(columns, available)).toEqual(widths)
})

test('a key acts on the active block wherever the cursor is, until something else happens', () => {
  const editor = edit({ content: 'one' }, { content: 'two' })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.setTextCursorPosition(editor.document[1]!, 'end')
  const press = (key: string) =>
    editor.prosemirrorView.someProp('handleKeyDown', handle =>
      handle(editor.prosemirrorView, new KeyboardEvent('keydown', { key })),
    )
  const activate = () => editor.getExtension(blockMenuActive)!.setActiveBlock(editor.document.at(-1)!.id)
  activate()
  expect(editor.domElement!.querySelector('.bn-block-menu-active')?.textContent).toBe('two')
  press('Backspace')
  expect(shape(editor)).toEqual(['heading: Title', 'paragraph: one'])
  activate()
  editor.insertInlineContent('!')
  expect(editor.domElement!.querySelector('.bn-block-menu-active')).toBeNull()
})

/** An editor on the page, and its keys with Control and Shift. */
function editOnPage(...blocks: PartialDocumentBlock[]) {
  const editor = edit(...blocks)
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  const press = (key: string, keyCode = 0) => {
    const event = new KeyboardEvent('keydown', { ctrlKey: true, key, keyCode, shiftKey: true })
    editor.prosemirrorView.someProp('handleKeyDown', handle => handle(editor.prosemirrorView, event))
  }
  return { editor, press }
}

test('with nothing left to do again, the key for it undoes nothing', () => {
  const { editor, press } = editOnPage({ content: 'one' })
  editor.updateBlock(editor.document[1]!, { content: 'changed' })
  press('z', 90)
  expect(shape(editor)).toEqual(['heading: Title', 'paragraph: changed'])
  editor.undo()
  press('z', 90)
  expect(shape(editor)).toEqual(['heading: Title', 'paragraph: changed'])
})

test('the keys move what is selected, and never above the title', () => {
  const { editor, press } = editOnPage({ content: 'one' }, { content: 'two' }, { content: 'three' })
  editor.setSelection(editor.document[2]!, editor.document[3]!)
  press('ArrowUp')
  press('ArrowUp')
  expect(shape(editor)).toEqual(['heading: Title', 'paragraph: two', 'paragraph: three', 'paragraph: one'])
  press('ArrowDown')
  expect(shape(editor)).toEqual(['heading: Title', 'paragraph: one', 'paragraph: two', 'paragraph: three'])
})
