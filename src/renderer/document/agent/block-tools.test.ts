import { expect, test } from 'vitest'
import { type AgentBlock, inlineContentText } from '../../../shared/document/index.ts'
import { parseLinkItems, parseMultiTableDocument } from '../../../shared/multi-table/index.ts'
import { normalizeAgentBlock, validateEmbeddedTables } from './agent-block.ts'
import { applyBlockInsertTool } from './block-tools.ts'
import { applyEmbeddedTableTool } from './embedded-table.ts'

const paragraph = (id: string, children: AgentBlock[] = []): AgentBlock => ({
  children,
  content: [{ styles: {}, text: id, type: 'text' }],
  id,
  props: {},
  type: 'paragraph',
})
const title = { ...paragraph('title'), props: { level: 1 }, type: 'heading' }
const picture = { children: [], id: 'picture', props: { url: 'asset:x' }, type: 'image' }
const table = normalizeAgentBlock({
  columns: [{ name: 'Name' }, { name: 'File', type: 'files' }],
  id: 'table',
  rows: [{ Name: 'Anna' }],
  type: 'multiTable',
})!
const note = [title, paragraph('a', [paragraph('inner')]), paragraph('b'), paragraph('c')]
const outline = (blocks: readonly AgentBlock[]) => blocks.map(({ content }) => inlineContentText(content))

const X = { content: 'X', id: 'new', type: 'paragraph' }
const CHANGES: [string, Record<string, unknown>, string[]][] = [
  ['insert_block', { block: X }, ['title', 'a', 'b', 'c', 'X']],
  ['insert_block', { block: X, index: 0 }, ['title', 'X', 'a', 'b', 'c']],
  ['insert_block', { block: X, index: 99 }, ['title', 'a', 'b', 'c', 'X']],
  ['update_block', { content: 'X', index: 0 }, ['X', 'a', 'b', 'c']],
  ['update_block', { block: { content: 'X', type: 'paragraph' }, index: 0 }, ['X', 'a', 'b', 'c']],
  ['update_block', { block: { type: 'quote' }, blockId: 'b' }, ['title', 'a', '', 'c']],
  ['move_blocks', { afterBlockId: 'c', blockIds: ['b', 'a'] }, ['title', 'c', 'b', 'a']],
  ['move_blocks', { beforeBlockId: 'a', blockIds: ['c'] }, ['title', 'c', 'a', 'b']],
  ['delete_blocks', { blockIds: ['a', 'gone'], indices: [3] }, ['title', 'b']],
]

test.each(CHANGES)('blocknote_%s %j', (name, args, expected) => {
  const { blocks, success } = applyBlockInsertTool(note, `blocknote_${name}`, args)
  expect(success).toBe(true)
  expect(outline(blocks)).toEqual(expected)
  expect(blocks[0]).toMatchObject({ id: 'title', props: { level: 1 }, type: 'heading' })
  // What it had nothing to do with is the same object, so that an editor needn't touch it.
  const untouched = blocks.filter(block => note.includes(block))
  expect(untouched.length).toBeGreaterThanOrEqual(expected.filter(text => text.length === 1).length - 1)
})

const REFUSALS: [string, Record<string, unknown>, string][] = [
  ['insert_block', { block: { type: 'video' } }, 'block must contain a valid type.'],
  ['update_block', { block: {}, content: '', index: 1 }, 'Give block or content, not both.'],
  ['update_block', { blockId: 'gone', content: '' }, 'The document block to update was not found.'],
  ['update_block', { blockId: 'b' }, 'The document block to update was not found.'],
  ['update_block', { block: { type: 'image' }, blockId: 'b' }, 'block content is invalid.'],
  ['update_block', { blockId: 'picture', content: 'Words' }, 'block content is invalid.'],
  ['update_block', { blockId: 'table', content: '{}' }, 'Embedded multi-dimensional tables must be changed'],
  ['move_blocks', { blockIds: [] }, 'blockIds must name at least one block.'],
  [
    'move_blocks',
    { afterBlockId: 'b', beforeBlockId: 'b', blockIds: ['a'] },
    'Give beforeBlockId or afterBlockId, not both.',
  ],
  ['move_blocks', { blockIds: ['a'] }, 'Give a destination'],
  ['move_blocks', { afterBlockId: 'b', blockIds: ['title'] }, 'Title blocks are protected'],
  ['move_blocks', { beforeBlockId: 'title', blockIds: ['a'] }, 'The title block is always first'],
  ['move_blocks', { afterBlockId: 'a', blockIds: ['a'] }, 'The destination cannot be one of'],
  ['move_blocks', { afterBlockId: 'b', blockIds: ['x', 'inner'] }, 'No such block: x, inner.'],
  ['move_blocks', { afterBlockId: 'x', blockIds: ['a'] }, 'No such block: x.'],
  ['delete_blocks', { indices: [0, 2] }, 'Title blocks are protected and cannot be deleted.'],
  ['get_document', {}, 'Current tool is not handled by the block adapter'],
]

test.each(REFUSALS)('blocknote_%s %j is refused: %s', (name, args, message) => {
  const blocks = [...note, picture, table]
  const outcome = applyBlockInsertTool(blocks, `blocknote_${name}`, args)
  expect(outcome).toMatchObject({ blocks, success: false })
  expect(outcome.message).toContain(message)
})

test('a nested block is changed in its place, and an id that is taken is not given twice', () => {
  const changed = applyBlockInsertTool(note, 'blocknote_update_block', { blockId: 'inner', content: 'X' })
  expect(changed.updatedBlockId).toBe('inner')
  expect(changed.blocks[1]!.children).toMatchObject([{ content: 'X', id: 'inner', type: 'paragraph' }])
  const added = applyBlockInsertTool(note, 'blocknote_insert_block', { block: { ...X, id: 'inner' } })
  expect(added.createdBlockIds).toEqual([expect.stringMatching(/^mcp-block-\d+-\w+$/)])
})

test('deleting names what wasn’t there', () => {
  const remove = (args: object) => applyBlockInsertTool(note, 'blocknote_delete_blocks', { ...args }).message
  expect(remove({ blockIds: ['a'] })).toBe('Document block deleted.')
  expect(remove({ blockIds: ['a', 'x'], indices: [9] })).toBe(
    'Document block deleted. No such block: x, index 9.',
  )
  expect(remove({ blockIds: ['x'] })).toBe('No such block: x.')
})

test.each([
  [{ props: { level: 6 }, type: 'heading' }, { level: 6 }],
  [{ props: { level: 7 }, type: 'heading' }, undefined],
  [{ props: { start: 0 }, type: 'numberedListItem' }, undefined],
  [{ props: { color: 'red' }, type: 'paragraph' }, undefined],
  [{ props: { textAlignment: 'center' }, type: 'paragraph' }, { textAlignment: 'center' }],
  [{ props: { textAlignment: 'center' }, type: 'bulletListItem' }, undefined],
  [{ type: 'bulletListItem' }, { textAlignment: 'left' }],
  [{ props: { language: ' TS ' }, type: 'codeBlock' }, { language: 'typescript' }],
  [
    { caption: ' Sea ', type: 'image', url: 'sea.png' },
    { caption: 'Sea', url: 'sea.png' },
  ],
  [{ type: 'image', url: 'data:image/png;base64,' }, undefined],
  [{ type: 'linkPreview', url: 'file:///etc/hosts' }, undefined],
  [{ columns: [{ name: '' }], type: 'multiTable' }, undefined],
])('%j becomes a block with the props %j', (input, props) => {
  expect(normalizeAgentBlock(input)?.props).toEqual(props)
})

test('a table in a document gets rows and files, and nothing that isn’t for it', () => {
  const blocks = [title, table]
  const tableOf = (changed: readonly AgentBlock[]) => {
    const outcome = parseMultiTableDocument(String(changed[1]!.props!.document))
    if (outcome.kind !== 'valid') throw new Error('No table')
    return outcome.document
  }
  const [row] = tableOf(blocks).rows
  const attachment = { id: 'asset-x', name: 'sea.png', type: 'file', url: 'asset:x' }
  const target = { attachment, blockId: 'table', columnName: 'File', rowId: row!.id }
  const setFile = (args: object) =>
    applyBlockInsertTool(blocks, 'blocknote_set_table_file', { ...target, ...args })

  const [, file] = tableOf(blocks).fields
  const cell = tableOf(setFile({}).blocks).rows[0]!.cells[file!.id]
  expect(parseLinkItems(String(cell))).toEqual([attachment])
  expect(setFile({ columnName: 'Name', rowId: 'x' }).message).toContain('not a file column')
  expect(setFile({ rowId: 'x' }).message).toContain('row was not found')

  const add = (args: object) =>
    applyEmbeddedTableTool(blocks, 'multitable_add_rows', { rows: [{ Name: 'Ben' }], ...args }, 'tab')
  expect(tableOf(add({ blockId: 'table' }).blocks).rows).toHaveLength(2)
  expect(add({})).toMatchObject({ changed: false, result: { success: false } })
  expect(add({}).result.message).toContain('requires its blockId')
  expect(validateEmbeddedTables([{ ...title, children: [table] }])).toBeUndefined()
  const broken = { ...table, props: { document: '{}' } }
  expect(validateEmbeddedTables([{ ...title, children: [broken] }])).toContain('invalid embedded')
})
