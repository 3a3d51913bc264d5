import { describe, expect, test } from 'vitest'
import {
  createDefaultMultiTableDocument,
  serializeMultiTableDocument,
} from '../../shared/multi-table/index.ts'
import { type BlockRecord, createBlockMaker, type InlineItem, textItem } from './blocks/block-record.ts'
import { createDocumentEditor, type PartialDocumentBlock } from './document-schema.ts'

const editor = createDocumentEditor()
const make = createBlockMaker(editor)

const paste = (html: string) => editor.tryParseHTMLToBlocks(html) as unknown as BlockRecord[]
const textOf = (html: string) => paste(html)[0]!.content as InlineItem[]

function withoutIds(blocks: readonly BlockRecord[]): unknown[] {
  return blocks.map(({ id: _, children, ...block }) => ({ ...block, children: withoutIds(children) }))
}

describe('pasted HTML', () => {
  test('every style has its element, and code can have others beside it', () => {
    const html =
      '<p><mark>a</mark><sub>b</sub><sup>c</sup><small>d</small><kbd>e</kbd><abbr title="x">f</abbr><abbr>g</abbr>' +
      '<code><strong>h</strong></code></p>'
    expect(textOf(html).map(item => item.type === 'text' && item.styles)).toEqual([
      { highlight: true },
      { subscript: true },
      { superscript: true },
      { small: true },
      { keyboard: true },
      { abbreviation: 'x' },
      { abbreviation: '' },
      { bold: true, code: true },
    ])
  })

  const media = '{"url":"images/a","previewWidth":0,"showPreview":1,"textAlignment":"justify"}'
  test.each([
    ['code', '<pre><code class="x language-python">a\n  b</code></pre>', 'codeBlock', { language: 'python' }],
    [
      'a formula',
      '<pre><code data-language="corvana-display-math">x</code></pre>',
      'codeBlock',
      { displayMath: true, language: 'latex' },
    ],
    ['a callout without an icon', '<div data-corvana-callout></div>', 'callout', { emoji: '💡' }],
    ['a divider', '<hr>', 'divider', {}],
    [
      'a video',
      `<pre><code data-language="corvana-video">${media}</code></pre>`,
      'video',
      { showPreview: true, textAlignment: 'justify', url: 'images/a' },
    ],
    [
      'a PDF whose address can’t be one',
      '<pre><code data-language="corvana-pdf">{"url":"a b.pdf"}</code></pre>',
      'codeBlock',
      { language: 'corvana-pdf' },
    ],
    [
      'a link preview without an address',
      '<pre><code data-language="link-preview">{"title":"a","url":"/b"}</code></pre>',
      'codeBlock',
      { language: 'link-preview' },
    ],
    [
      'a damaged table',
      '<pre><code class="language-multitable">{</code></pre>',
      'multiTable',
      { document: '{' },
    ],
  ])('%s', (_, html, type, props) => {
    const [block] = paste(html)
    expect(block).toMatchObject({ type, props })
    expect(block!.props.previewWidth).toBeUndefined()
  })
})

test('a copied document is pasted as it was', () => {
  const table = serializeMultiTableDocument({ ...createDefaultMultiTableDocument(), title: '100%25' })
  const file = { caption: 'c', name: 'a', url: 'asset:sha256-0' }
  const blocks = [
    make('callout', { emoji: '🟣' }, undefined, [
      make('paragraph', {}, [textItem('inside')]),
      make('bulletListItem', {}, [textItem('a list')]),
    ]),
    make('codeBlock', { language: 'python' }, [textItem('a\n\n  b')]),
    make('codeBlock', { displayMath: true, language: 'latex' }, [textItem('x^2')]),
    make('divider'),
    make('file', file),
    make('pdf', { ...file, previewWidth: 300, showPreview: false, textAlignment: 'center' }),
    make('linkPreview', { display: 'mention', showPasteAsMenu: true, title: '', url: 'https://a.b/' }),
    make('multiTable', { backgroundColor: 'red', document: table }),
    make('paragraph', {}, [
      textItem('see '),
      { type: 'inlineMath', props: { expression: 'a < b' }, content: undefined },
      { type: 'link', href: 'asset:sha256-0', content: [textItem('a file')] },
    ]),
  ]
  const html = editor.blocksToHTMLLossy(blocks as PartialDocumentBlock[])
  expect(html).toContain('$a &lt; b$')
  expect(withoutIds(paste(html))).toEqual(withoutIds(blocks))
})

test('links lead to assets and other programs, but never run a script', () => {
  const addresses = ['asset:sha256-0', 'vscode://file/a', './notes.md', 'java&#10;script:alert(1)']
  const items = textOf(`<p>${addresses.map(address => `<a href="${address}">a</a> `).join('')}</p>`)
  expect(items.flatMap(item => (item.type === 'link' ? [item.href] : []))).toEqual(addresses.slice(0, 3))
})
