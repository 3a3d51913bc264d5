import { expect, test } from 'vitest'
import { diagramMarks } from '../blocks/diagram-marks.ts'
import { htmlToBlocks } from '../clipboard/copied-html.ts'
import { createDocumentEditor } from '../document-schema.ts'
import { typedLink } from '../typed-links.ts'
import { DocumentLexer } from './document-lexer.ts'
import { markdownToBlocks } from './markdown-reader.ts'
import { blocksToStoredMarkdown } from './markdown-writer.ts'

const editor = createDocumentEditor()

const read = (text: string) => markdownToBlocks(editor, text)
const write = (text: string) =>
  blocksToStoredMarkdown({
    document: [
      { type: 'paragraph', content: [{ type: 'text', text, styles: { bold: true } }] },
      { type: 'image', props: { name: text, url: 'https://a.example/b.png' } },
    ],
    schema: editor.schema,
  })

// Each of these once took minutes: what follows was read again from every place.
test.each<[string, (text: string) => unknown, string, number]>([
  ['short lines', read, 'a\n', 25_000],
  ['lines of one item', text => read(`- ${text}`), ' is what it says\n', 25_000],
  ['lists without blank lines', read, '\n# a\n- b', 10_000],
  ['formulas that stay open', read, '$$\nx$$ x\n\n', 10_000],
  ['code marks', text => new DocumentLexer().inline(text), 'x`a', 100_000],
  ['open brackets', text => new DocumentLexer().inline(text), '[^', 100_000],
  ['blanks', write, ' \t', 500_000],
  ['formatted letters', text => htmlToBlocks(editor, `<p>${text}</p>`), '<b>a</b> ', 8000],
  ['closing brackets', text => typedLink(`.${text.slice(0, -1)}`), ')', 1_000_000],
  ['open labels of a diagram', diagramMarks, '[a', 500_000],
])('a stranger’s text of nothing but %s holds nobody up', (_, run, piece, count) => {
  const begun = performance.now()
  run(`x${piece.repeat(count)}x`)
  expect(performance.now() - begun).toBeLessThan(8000)
})
