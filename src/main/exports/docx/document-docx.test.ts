/*
 * Builds whole Word files from small block trees, unzips them and looks at the XML inside. Most
 * checks compare the text of the paragraphs in order; the rest search the markup for what text
 * can't show, such as colours, spans and links. The helpers make blocks in the shape the editor
 * stores, and write does the building and unpacking for each test.
 */
import JSZip from 'jszip'
import { expect, test } from 'vitest'
import {
  createDefaultMultiTableDocument,
  serializeLinkItems,
  serializeMultiTableDocument,
} from '../../../shared/multi-table/index.ts'
import { buildDocumentDocx } from './document-docx.ts'

const text = (content: string, styles = {}) => ({ styles, text: content, type: 'text' })
/**
 * The id is the type, so a picture for an image block is filed under "image". Content given as a
 * string becomes a single text item.
 */
const block = (type: string, content: unknown = [], props = {}, children: unknown[] = []) => ({
  children,
  content: typeof content === 'string' ? [text(content)] : content,
  id: type,
  props,
  type,
})

const PNG = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='),
  character => character.charCodeAt(0),
)

/** The parts of the file that the blocks become. */
async function write(blocks: object[], images = new Map()) {
  // The font is needed for the document's style; the tests here check nothing of it.
  const file = await buildDocumentDocx({ blocks: blocks as Record<string, unknown>[], font: 'serif' }, images)
  const zip = await JSZip.loadAsync(file)
  const read = (name: string) => zip.file(name)!.async('string')
  const body = await read('word/document.xml')
  // Paragraphs in table cells match as well, so lines holds their text in reading order. The s
  // flag lets a match run over line ends within the text.
  const paragraphs = body.match(/<w:p>.*?<\/w:p>/gs) ?? []
  // Breaks become line ends before the tags go, or "one" and "two" would run together. Paragraphs
  // without text, such as the gaps after tables, are dropped.
  const lines = paragraphs
    .map(xml => xml.replace(/<w:br\/>/g, '\n').replace(/<(?!\/?w:t[ >])[^>]+>|<\/?w:t[^>]*>/g, ''))
    .filter(line => line !== '')
  // Word keeps the targets of links in this separate part; the body refers to them by id.
  return { body, lines, links: await read('word/_rels/document.xml.rels'), names: Object.keys(zip.files) }
}

test('lists count on, formulas, emoji and line breaks stay', async () => {
  const { lines } = await write([
    block('heading', 'Plan', { level: 1 }),
    block('numberedListItem', 'e', { start: 5 }, [block('numberedListItem', 'inner')]),
    block('numberedListItem', 'f'),
    block('paragraph', [text('one\ntwo '), { props: { expression: 'x^2' }, type: 'inlineMath' }]),
    block('numberedListItem', 'a'),
    block('checkListItem', 'done', { checked: true }),
    block('callout', undefined, { emoji: '💡' }, [block('paragraph', 'Mind')]),
    block('video', undefined, { name: 'sea.mp4' }),
  ])
  // The nested item counts from 1 and leaves the outer list to go on at 6, while the paragraph
  // ends it, so "a" is 1 again. The callout's sign stands in the line of its first paragraph.
  expect(lines).toEqual([
    'Plan',
    '5.  e',
    '1.  inner',
    '6.  f',
    'one\ntwo x^2',
    '1.  a',
    '☑  done',
    '💡  Mind',
    'sea.mp4',
  ])
})

test('headings, links, pictures, colours and code are what they are', async () => {
  const { body, links, names } = await write(
    [
      block('heading', 'Costs', { level: 2 }),
      block('paragraph', [
        { content: [text('site')], href: 'https://example.com/', type: 'link' },
        { content: [text('mail')], href: 'mailto:a@example.com', type: 'link' },
        text('red', { textColor: 'red' }),
        text('own', { textColor: '#a1b2c3' }),
        text('code', { code: true }),
      ]),
      block('image', undefined, { name: 'sea.png' }),
      block('codeBlock', 'let a\nlet b'),
      block('codeBlock', 'next'),
    ],
    new Map([['image', { data: PNG, height: 50, type: 'png', width: 100 }]]),
  )
  expect(body).toContain('<w:pStyle w:val="Heading2"/>')
  expect(links).toContain('https://example.com/')
  // A mail address is no web link: its text is written, but no target.
  expect(links).not.toContain('mailto:')
  // In turn: a colour by its name, one of the text's own in capitals, and the colour of inline
  // code.
  for (const color of ['E03E3E', 'A1B2C3', 'EB5757']) expect(body).toContain(`<w:color w:val="${color}"/>`)
  expect(names.some(name => /^word\/media\/.+\.png$/.test(name))).toBe(true)
  // Two boxes right below one another would be one.
  expect(body).not.toContain('</w:tbl><w:tbl>')
})

test('a picture within a line stands in its place, and one that is not there is told by its name', async () => {
  const picture = (name: string, href = '') => ({
    props: { height: 0, href, name, url: `${name}.png`, width: 20 },
    type: 'inlineImage',
  })
  // The same line goes through a heading, a list item and a table cell, which is why three matches
  // are expected below.
  const line = [text('before '), picture('sun'), text(' after')]
  const cells = [{ content: line, props: {}, type: 'tableCell' }]
  const { body, lines, links } = await write(
    [
      block('heading', line),
      block('bulletListItem', line),
      block('table', { rows: [{ cells }], type: 'tableContent' }),
      block('paragraph', [
        picture('sun', 'https://example.com/sun'),
        picture('moon', 'https://example.com/moon'),
      ]),
    ],
    new Map([['20×0 sun.png', { data: PNG, height: 10, type: 'png', width: 20 }]]),
  )
  // The picture's run has to follow "before" directly and come ahead of "after", with no other run
  // in between.
  expect(
    body.match(/before <\/w:t><\/w:r><w:r><w:drawing>.*?<\/w:drawing><\/w:r><w:r>.*? after</g),
  ).toHaveLength(3)
  // No picture is loaded for the moon, so its name is written as text, and its link stays.
  expect(lines.at(-1)).toBe('moon')
  // Without a rule some programs cut the picture off where the line ends.
  expect(body).not.toMatch(/w:line="\d+"\/>/)
  // One link is around a drawing, the sun; the moon's is around text. Both addresses must still be
  // among the targets.
  expect(body.match(/<w:hyperlink [^>]*><w:r><w:drawing>/g)).toHaveLength(1)
  expect(links.match(/example\.com\/(?:sun|moon)"/g)).toHaveLength(2)
})

test('tables keep widths, spans and header rows; records show names and colours of their options', async () => {
  const cell = (content: string, props = {}) => ({ content: [text(content)], props, type: 'tableCell' })
  // The second column has no width, and the first row is one cell across both columns.
  const table = {
    columnWidths: [100, undefined],
    headerRows: 1,
    rows: [{ cells: [cell('All', { colspan: 2 })] }, { cells: [cell('a'), cell('b')] }],
    type: 'tableContent',
  }
  const document = serializeMultiTableDocument({
    ...createDefaultMultiTableDocument(),
    fields: [
      { id: 'f', name: 'File', source: { kind: 'manual' }, type: 'files' },
      {
        id: 's',
        name: 'State',
        optionColors: { open: 'rose' },
        options: ['Open'],
        source: { kind: 'manual' },
        type: 'select',
      },
    ],
    rows: [
      {
        cells: {
          f: serializeLinkItems([{ id: 'i', name: 'a.pdf', type: 'file', url: 'asset:x' }]),
          s: 'Open',
        },
        id: 'r',
      },
    ],
  })
  const { body, lines } = await write([block('table', table), block('multiTable', undefined, { document })])
  // An empty paragraph after the text would double the height of its row.
  expect(body).not.toMatch(/<w:p(?:\/>|><\/w:p>)<\/w:tc>/)
  expect(lines).toEqual(['All', 'a', 'b', 'File', 'State', 'a.pdf', 'Open'])
  // A width of 100 becomes 1500, fifteen units for each one given, and the column without a width
  // gets 2400.
  expect(body).toContain('<w:gridCol w:w="1500"/><w:gridCol w:w="2400"/>')
  expect(body).toContain('<w:gridSpan w:val="2"/>')
  // One header row is the table's own, the other holds the field names of the records.
  expect(body.match(/<w:tblHeader\/>/g)).toHaveLength(2)
  // The option is "Open" while its colour is filed under "open"; the cell must still get its fill.
  expect(body).toContain('FFE4E6')
})
