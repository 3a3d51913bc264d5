/*
 * Runs clipboard HTML through `htmlToBlocks` and compares the result, once as the Markdown written
 * from the blocks and once as the styles of each piece of text. One editor serves every case, as
 * it is neither mounted nor changed here.
 */
import { expect, test } from 'vitest'
import type { InlineItem } from '../blocks/block-record.ts'
import { createDocumentEditor } from '../document-schema.ts'
import { blocksToStoredMarkdown } from '../markdown/markdown-writer.ts'
import { htmlToBlocks } from './copied-html.ts'

const editor = createDocumentEditor()

/** As Word writes the items of lists: with its own marker, and an alternative for programs that know lists. */
const item = (level: number, marker: string, text: string) =>
  `<p class=MsoListParagraph style='margin-left:36.0pt;mso-list:l0 level${level} lfo1'><![if !supportLists]><span
  style='mso-list:Ignore'>${marker}<span>&nbsp;&nbsp;&nbsp; </span></span><![endif]>${text}<o:p></o:p></p>\n`

// In the first case the marker alone decides the kind of list. "a." matches `NUMBER` and gives a
// numbered list without a start, while "·" and "o" match nothing and give bullets. "4." stands on
// level 1 where a bullet list is open, so that list is closed and a new one starts at 4.
test.each<[string, string, string]>([
  [
    'lists of a word processor',
    [
      '<p class=MsoNormal>Some <b>bold</b>&nbsp; words<o:p></o:p></p><p class=MsoNormal><o:p>&nbsp;</o:p></p>',
      item(1, '·', '<b>One</b>'),
      item(2, 'a.', 'deeper'),
      item(3, 'o', 'deepest'),
      item(1, '·', 'two'),
      item(1, '4.', 'other'),
      '<p class=MsoNormal>End</p>',
    ].join(''),
    'Some **bold** words\n\n\n- **One**\n  1. deeper\n     - deepest\n- two\n\n4. other\n\nEnd',
  ],
  [
    'lists beside the item that they belong to',
    '<ul><li><p>one</p></li><ul><li>in it</li></ul><li role=checkbox aria-checked=true><img src="a:">done</li></ul>',
    '- one\n  - in it\n\n- [x] done',
  ],
  [
    'lists that go on from others, which LibreOffice and browsers tell in their own ways',
    '<ol start="3"><li><p>one</p><ol><li value="5">in it</li><li>two</li></ol></li></ol><p>a</p><ol start="4"><li>b</li></ol>',
    '3. one\n\n   5. in it\n   6. two\n\na\n\n4. b',
  ],
  ['blanks that browsers keep', '<p>a&nbsp;<b>b</b><span>&nbsp;</span>c &nbsp;d</p>', 'a **b** c d'],
  [
    'tables without the columns in which no cell begins',
    '<table><tr><td colspan=99>a</td></tr><tr><td colspan=50>b</td><td>c</td></tr></table>',
    '|  |  |\n| --- | --- |\n| a |  |\n| b | c |',
  ],
  ['blanks that somebody has meant', '<p>10&nbsp;km</p>', '10&nbsp;km'],
])('what is copied elsewhere keeps its form: %s', (_, html, markdown) => {
  const document = htmlToBlocks(editor, html)
  // The writer gets a bare object with the blocks and the schema in place of an editor. Line
  // breaks at either end don't count.
  expect(blocksToStoredMarkdown({ document, schema: editor.schema } as never).trim()).toBe(markdown)
})

test('underlining and colours of a word processor stay, and those of a page are its own', () => {
  // Items other than text, such as links, are left out of what is compared.
  const stylesOf = (html: string) =>
    htmlToBlocks(editor, html).flatMap(({ content }) =>
      (content as InlineItem[]).flatMap(item => (item.type === 'text' ? [[item.text, item.styles]] : [])),
    )
  const words = [
    '<span style="text-decoration:underline">under</span>',
    '<span style="color:#ff0000">red</span>',
    '<span style="background:yellow;mso-highlight:yellow">marked</span>',
    '<span style="color:rgb(31, 35, 40)">plain</span>',
  ].join('')
  expect(stylesOf(`<p class=MsoNormal>${words}</p>`)).toEqual([
    ['under', { underline: true }],
    ['red', { textColor: 'red' }],
    ['marked', { backgroundColor: 'yellow' }],
    ['plain', {}],
  ])
  // Without their colours the last three spans have equal styles, so they are expected as one
  // text. Only the underlined one stays apart.
  expect(stylesOf(`<p>${words}</p>`)).toEqual([
    ['under', { underline: true }],
    ['redmarkedplain', {}],
  ])
})
