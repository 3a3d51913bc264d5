import { describe, expect, test } from 'vitest'
import {
  createDefaultMultiTableDocument,
  serializeMultiTableDocument,
} from '../../../shared/multi-table/index.ts'
import {
  type BlockRecord,
  createBlockMaker,
  type InlineItem,
  inlineText,
  type TableContentRecord,
} from '../blocks/block-record.ts'
import { htmlToBlocks } from '../clipboard/copied-html.ts'
import { createDocumentEditor } from '../document-schema.ts'
import { markdownToBlocks } from './markdown-reader.ts'
import { blocksToStoredMarkdown } from './markdown-writer.ts'
import { tableBlock } from './table-blocks.ts'

const editor = createDocumentEditor()
const make = createBlockMaker(editor)

const read = (markdown: string) => markdownToBlocks(editor, markdown)
const write = (document: unknown[], frontMatter?: string) =>
  blocksToStoredMarkdown({ document, schema: editor.schema }, frontMatter)
const text = (value: string, styles = {}) => ({ type: 'text', text: value, styles }) as const
const paragraph = (...content: InlineItem[]) => make('paragraph', {}, content)

/** Blocks in short: type, text and children. */
function outline(blocks: readonly BlockRecord[]): unknown[] {
  return blocks.map(({ children, content, type }) => {
    const own = Array.isArray(content) && content.length > 0 ? `${type}: ${inlineText(content)}` : type
    return children.length > 0 ? [own, outline(children)] : own
  })
}

function contentOf(markdown: string): unknown {
  return read(markdown)[0]!.content
}

describe('writing', () => {
  test.each([
    [
      'an empty paragraph between two',
      [paragraph(text('a')), paragraph(), paragraph(text('b'))],
      'a\n\n\nb\n',
    ],
    ['two paragraphs', [paragraph(text('a')), paragraph(text('b'))], 'a\nb\n'],
    ['one empty paragraph', [paragraph()], '\n'],
    ['a name with underscores', [paragraph(text('use snake_case here'))], 'use snake_case here\n'],
    ['bold text', [paragraph(text('a '), text('b', { bold: true }))], 'a **b**\n'],
    ['two styles', [paragraph(text('a', { bold: true, italic: true }))], '<strong><em>a</em></strong>\n'],
    ['a text like a to-do box', [make('bulletListItem', {}, [text('[x]')])], '- \\[x]\n'],
    ['an image without an address', [make('image')], '![]()\n'],
    ['blocks without an editor', [{ type: 'heading', props: { level: 2 }, content: 'T' }], '## T\n'],
  ])('%s', (_, blocks, markdown) => {
    expect(write(blocks)).toBe(markdown)
    expect(outline(read(markdown))).toEqual(outline(read(write(read(markdown)))))
  })

  test('text that looks like markup stays text, with as few backslashes as it takes', () => {
    const traps = [
      '```',
      '# x',
      '$5-$6',
      'C++ or D++',
      'ends in \\',
      '1. one',
      '> q',
      '---',
      '<b>',
      '&amp;',
      '2 * 3 * 4',
      '*a*',
    ]
    const blocks = traps.map(trap => paragraph(text(trap)))
    const markdown = write(blocks)
    expect(outline(read(markdown))).toEqual(outline(blocks))
    expect(markdown.split('\n').slice(0, -1)).toEqual([
      '\\```',
      '\\# x',
      '$5-$6',
      'C++ or D++',
      'ends in \\\\',
      '1\\. one',
      '\\> q',
      '\\---',
      '\\<b>',
      '\\&amp;',
      '2 * 3 * 4',
      '\\*a*',
    ])
  })

  test('blocks nested where Markdown can’t nest follow their parent, and colours find them there', () => {
    const blocks = [
      make('paragraph', {}, [text('parent')], [paragraph(text('child'))]),
      make('paragraph', { backgroundColor: 'red' }, [
        text('one '),
        text('blue', { textColor: 'blue' }),
        text(' word'),
      ]),
    ]
    const [, , colored] = read(write(blocks))
    expect(colored!.props.backgroundColor).toBe('red')
    expect(colored!.content).toEqual(blocks[1]!.content)
  })

  test('every block type survives, also through a live editor', () => {
    const items = [
      make('bulletListItem', {}, [text('a')], [make('numberedListItem', { start: 3 }, [text('b')])]),
    ]
    const media = { name: 'a', url: 'asset:sha256-0', caption: 'c' }
    const blocks = [
      make('heading', { level: 1 }, [text('Title')]),
      ...['image', 'video', 'audio', 'file', 'pdf'].map(type => make(type, media)),
      make('callout', {}, undefined, [make('toggleListItem', {}, [text('t')], [paragraph(text('inside'))])]),
      make('checkListItem', { checked: true }, [
        { type: 'link', href: 'https://a.b/', content: [text('x', { code: true })] },
      ]),
      ...items,
      make('quote', {}, [text('q')]),
      make('codeBlock', { language: 'python' }, [text('a\n\n\n  b```')]),
      make('codeBlock', { language: 'latex', displayMath: true }, [text('x^2')]),
      make('divider'),
      make('linkPreview', { title: 'T', url: 'https://a.b/' }),
      make('multiTable', { document: serializeMultiTableDocument(createDefaultMultiTableDocument()) }),
      tableBlock([[{ content: [text('a\nb')] }, { content: [text('|')] }]], false, make),
      paragraph({ type: 'inlineMath', props: { expression: 'a_b' }, content: undefined }),
    ]
    const markdown = write(blocks)
    const copy = read(markdown)
    expect(outline(copy)).toEqual(outline(blocks))
    editor.replaceBlocks(editor.document, copy as never)
    expect(blocksToStoredMarkdown(editor)).toBe(markdown)
  })

  test('an empty header row stays, and a table without one gets none', () => {
    const cell = { content: [text('a')] }
    const headerRows = [true, false].map(hasHeader => {
      const rows = hasHeader ? [[{ content: [] }], [cell]] : [[cell]]
      const [table] = read(write([tableBlock(rows, hasHeader, make)]))
      const { headerRows, rows: readRows } = table!.content as TableContentRecord
      return [headerRows, readRows.length]
    })
    expect(headerRows).toEqual([
      [1, 2],
      [undefined, 1],
    ])
  })
})

describe('trailers', () => {
  const widthsOf = (markdown: string) => (read(markdown)[0]!.content as TableContentRecord).columnWidths
  const table = tableBlock([[text('a'), text('b'), text('c')].map(item => ({ content: [item] }))], true, make)
  const content = table.content as TableContentRecord
  const markdown = write([{ ...table, content: { ...content, columnWidths: [120, undefined, 300] } }])

  test('column widths survive, also with the line ends of Windows', () => {
    expect(widthsOf(markdown)).toEqual([120, undefined, 300])
    expect(widthsOf(markdown.replaceAll('\n', '\r\n'))).toEqual([120, undefined, 300])
  })

  test('after an edit elsewhere the widths are gone and the text is whole', () => {
    const edited = markdown.replace('| a |', '| A |')
    expect(widthsOf(edited)).toEqual([undefined, undefined, undefined])
    expect(write(read(edited))).toBe('| A | b | c |\n| --- | --- | --- |\n')
  })
})

describe('reading what others wrote', () => {
  test.each([
    ['empty lines', 'a\n\n\n\nb', ['paragraph: a', 'paragraph', 'paragraph', 'paragraph: b']],
    [
      'a wrapped item and a paragraph below it',
      '- a\n  b\n\n  c\n- d',
      [['bulletListItem: a b', ['paragraph: c']], 'bulletListItem: d'],
    ],
    [
      'two lists with empty lines between',
      '- a\n\n\n- b',
      ['bulletListItem: a', 'paragraph', 'bulletListItem: b'],
    ],
    [
      'code with tabs in a list with tabs',
      '- a\n\t- b\n\t\t```make\n\t\tall:\n\t\t\tcc\n\t\t```',
      [['bulletListItem: a', [['bulletListItem: b', ['codeBlock: all:\n\tcc']]]]],
    ],
    ['an empty to-do item', '- [x]', ['checkListItem']],
    ['an alert', '> [!WARNING]\n> Take care', [['callout', ['paragraph: Take care']]]],
    ['a quote that is no alert', '> [!warning]', ['quote: [!warning]']],
    ['an image in a sentence', 'see ![a](b.png) there', ['paragraph: see a there']],
    ['a picture with a link', '[![a](b.png)](https://c.d)', ['paragraph: a']],
    ['badges', '[![a](b.png)](c)\n[![d](e.png)](f)\ntext', ['paragraph: a d', 'paragraph: text']],
    ['pictures side by side', '![a](b.png) ![c](d.png)', ['paragraph: a c']],
    ['an image in a heading', '# ![a](b.png) T', ['heading: a T']],
    ['a video asset', '![clip.mov](asset:sha256-0)', ['video']],
    ['a file asset', '[notes.txt](asset:sha256-0)', ['file']],
    ['a link to an asset in a sentence', 'see [a](asset:sha256-0)', ['paragraph: see a']],
    ['a setext heading', 'Title\n===', ['heading: Title']],
    ['a formula', '$$\nx\n\n= y\n$$', ['codeBlock: x\n\n= y']],
    ['a term and its definition', 'Term\n: What it is', ['paragraph: Term\nWhat it is']],
    ['a footnote', 'a[^1]\n\n[^1]: b', ['paragraph: a[1]', 'paragraph: [1] b']],
    ['an underlined title', 'a\nb\n---\nc', ['paragraph: a', 'heading: b', 'paragraph: c']],
    ['a line of space entities', 'a\n\n&nbsp;\n\nb', ['paragraph: a', 'paragraph: b']],
    ['an address that no link uses', '[a]: https://b.c', ['paragraph: [a]: https://b.c']],
    [
      'a placeholder in angle brackets',
      'npm i <package> <constructor>',
      ['paragraph: npm i <package> <constructor>'],
    ],
    ['HTML around Markdown', '<div align="center">\n\n**a**\n\n</div>', ['paragraph: a']],
    ['an unreadable payload', '```callout\n%7B%22x\n```', ['codeBlock: %7B%22x']],
  ])('%s', (_, markdown, expected) => {
    expect(outline(read(markdown))).toEqual(expected)
  })

  test('marks beyond GitHub’s', () => {
    expect(contentOf('2^10^ H~2~O ==n== ++u++ ~~s~~ `==x==`')).toEqual([
      text('2'),
      text('10', { superscript: true }),
      text(' H'),
      text('2', { subscript: true }),
      text('O '),
      text('n', { highlight: true }),
      text(' '),
      text('u', { underline: true }),
      text(' '),
      text('s', { strike: true }),
      text(' '),
      text('==x==', { code: true }),
    ])
  })

  test.each(['$ x$', '$x $', 'a $$x$$ b', '\\$x$', '$5-$6', 'pip install a==1 b==2', 'i++ and j++'])(
    '%s is plain text',
    markdown => {
      expect(contentOf(markdown)).toEqual([text(markdown.replace('\\', ''))])
    },
  )

  test('a link that wraps over two lines stays one link', () => {
    const markdown = 'See the [long\nlink](https://a.b) here.\nNext line.\n'
    expect(outline(read(markdown))).toEqual(['paragraph: See the long link here.', 'paragraph: Next line.'])
    expect(write(read(markdown))).toContain('[long link](https://a.b)')
  })

  test('links reach assets and other programs, but never run a script', () => {
    const hrefs = (contentOf('[a](asset:x) [b](vscode:y) [c](javascript:z)') as InlineItem[]).map(item =>
      item.type === 'link' ? item.href : item,
    )
    expect(hrefs).toEqual(['asset:x', text(' '), 'vscode:y', text(' c')])
  })

  test('a README keeps its front matter and its addresses through an edit', () => {
    const frontMatter = '---\r\ntitle: x\r\n...\r\n'
    const readme = `${frontMatter}# T\r\n\r\n[![ci](https://a.b/ci.svg)](https://a.b/ci) and ![p](p.png) in a sentence\r\n`
    const blocks = read(readme)
    blocks[0]!.content = [text('U')]
    const written = write(blocks, frontMatter)
    expect(written.startsWith(`${frontMatter}# U\n`)).toBe(true)
    for (const address of ['https://a.b/ci.svg', 'https://a.b/ci)', 'p.png'])
      expect(written).toContain(address)
  })

  test('what only a later version knows stays as text inside a toggle, and the editor takes it', () => {
    const content = [
      { type: 'mention', content: 'Mira ' },
      { type: 'text', text: 'agrees', styles: { bold: true, sparkling: true } },
    ]
    const poll = { type: 'poll', content: 'Vote', children: [{ content: 'yes' }] }
    const stored = { block: { type: 'toggleListItem', content, children: [poll] }, version: 1 }
    const markdown = `\`\`\`toggle\n${encodeURIComponent(JSON.stringify(stored))}\n\`\`\``
    editor.replaceBlocks(editor.document, read(markdown) as never)
    const blocks = editor.document as unknown as BlockRecord[]
    expect(outline(blocks)).toEqual([['toggleListItem: Mira agrees', ['paragraph: Vote\nyes']]])
    expect(blocks[0]!.content).toEqual([text('Mira '), text('agrees', { bold: true })])
  })

  test('a block that only another version knows can’t be written, and is no empty line', () => {
    expect(() => write([make('paragraph', {}, [text('a')]), make('poll')])).toThrow('poll')
  })

  test('media that can’t be shown from their address become links to it', () => {
    const address = 'file:///clip.mp4'
    const markdown = write([
      make('video', { name: 'Clip', url: address }),
      make('video', { url: 'my clip.mp4' }),
    ])
    expect(markdown).toContain(`[Clip](${address})\n`)
    expect(read(markdown).at(-1)).toMatchObject({ type: 'video', props: { url: 'my%20clip.mp4' } })
  })

  test.each([
    [
      'a browser',
      '<h2 style="font-weight: 600; color: rgb(17, 34, 51)">Use <a href="https://a.b/">it</a></h2>' +
        '<table><tr><th style="background: rgb(238, 238, 238); font-weight: 600">A</th></tr><tr><td align="right">1</td></tr></table>',
      '## Use [it](https://a.b/)\n\n| A |\n| --- |\n| 1 |\n',
    ],
    [
      'a word processor',
      '<b style="font-weight:normal"><p><span style="color:#000000;font-weight:700">All</span><span> of it</span></p></b>' +
        '<br class="Apple-interchange-newline">',
      '**All** of it\n',
    ],
    [
      'a spreadsheet with merged cells',
      '<table><tr><td rowspan=2>A</td><td colspan=2>B</td></tr><tr><td>1</td><td>2</td></tr></table>',
      '|  |  |  |\n| --- | --- | --- |\n| A | B |  |\n|  | 1 | 2 |\n',
    ],
  ])('what is copied from %s comes without its looks', (_, html, markdown) => {
    expect(write(htmlToBlocks(editor, html))).toBe(markdown)
  })

  test.each([' ', '[', '*', '<'])('a line full of %j is read without a pause, as it stands', mark => {
    const line = `a${mark.repeat(300_000)}b`
    expect(inlineText(contentOf(line) as InlineItem[])).toBe(line)
  })

  test.each([
    ['quotes', '> '.repeat(20_000)],
    ['lists', Array.from({ length: 1000 }, (_, level) => `${'  '.repeat(level)}- a\n`).join('')],
  ])('%s in one another without end are read', (_, marks) => {
    const blocks = JSON.stringify(read(`${marks}End`))
    expect(blocks).toContain('End')
  })

  test('the stages are timed in order', () => {
    const stages: string[] = []
    markdownToBlocks(editor, 'a', { onTiming: stage => stages.push(stage) })
    expect(stages).toEqual(['markdown-parse', 'html-to-blocks', 'block-normalization'])
  })
})
