/*
 * Checks the text that is made of documents, tables and canvases. The table built here serves
 * twice, first read directly and then as a shape on a canvas, so both paths must give the same
 * lines.
 */
import { expect, it } from 'vitest'
import { assignOptionColors, createDefaultMultiTableDocument } from '../multi-table/index.ts'
import { summarizeCanvasData, summarizeDocumentData, summarizeMultiTableData } from './task-summary.ts'

const words = (...texts: string[]) => texts.map(text => ({ text, type: 'text' }))
/**
 * The space in 'Two ' must survive the joining, the empty paragraph must leave no line, and the
 * child's text follows that of its parent.
 */
const blocks = [
  { content: words('Two ', 'words'), type: 'heading' },
  { content: [], type: 'paragraph' },
  { children: [{ content: words('inside') }], content: words('Outside, ') },
]

it.each([
  [' # Plan\n', '# Plan'],
  [blocks, 'Two words\nOutside, inside'],
  [{ document: blocks }, 'Two words\nOutside, inside'],
  [{ other: 1 }, ''],
])('reads a document', (data, text) => {
  expect(summarizeDocumentData(data)).toBe(text)
})

const source = { kind: 'manual' as const }
/**
 * Row 2 only has a value in the hidden field. It gets no line, but Bob still stands in row 3.
 */
const table = {
  ...createDefaultMultiTableDocument(),
  fields: [
    { id: 'name', name: 'Name', source, type: 'text' as const },
    { hidden: true, id: 'secret', name: 'Secret', source, type: 'text' as const },
    {
      id: 'tags',
      name: 'Tags',
      optionColors: assignOptionColors(['a', 'b'], undefined),
      options: ['a', 'b'],
      source,
      type: 'multi-select' as const,
    },
  ],
  rows: [
    { cells: { name: 'Ada', tags: ['a', 'b'] }, id: '1' },
    { cells: { secret: 'x' }, id: '2' },
    { cells: { name: 'Bob' }, id: '3' },
  ],
  title: 'People',
}
const tableText = 'Title: People\nFields: Name | Tags\nRow 1: Name=Ada; Tags=a, b\nRow 3: Name=Bob'

it('reads a table without its hidden fields, and counts every row', () => {
  expect(summarizeMultiTableData({ document: table })).toBe(tableText)
  expect(summarizeMultiTableData({ fields: [], rows: [{}] })).toBe('')
})

it('reads what lies on a canvas, in its own form or as a file', () => {
  const shape = (type: string, props: object, name = '') => ({
    meta: { name },
    props,
    type,
    typeName: 'shape',
  })
  // The page is no shape and the ellipse holds no text, so neither shows up. The table has an
  // empty name and is called by its type.
  const store = {
    page: { name: 'Page', typeName: 'page' },
    a: shape('text', { richText: { content: [{ content: words('Hello') }] } }, ' Greeting '),
    b: shape('geo', { geo: 'ellipse' }),
    c: shape('multi-table', { document: table }),
  }
  const text = `Layer: Greeting\nType: text\nContent: Hello\n\nLayer: multi-table\nType: multi-table\nContent: ${tableText}`
  expect(summarizeCanvasData({ document: { store } })).toBe(text)
  // The same store inside a file's `data` must read no differently.
  expect(summarizeCanvasData({ data: { document: { store } }, type: 'canvas' })).toBe(text)
})
