/*
 * Checks which words become links and where they lead; undefined means that a word stays text. The
 * table calls typedLink alone, the last test runs a whole editor.
 */
import { expect, onTestFinished, test } from 'vitest'
import { createLiveEditor } from './live-editor.ts'
import { typedLink } from './typed-links.ts'

test.each([
  ['https://a.b/c', 'https://a.b/c'],
  ['http://localhost:3000', 'http://localhost:3000'],
  ['vscode://file/a', 'vscode://file/a'],
  ['(https://a.b/c).', 'https://a.b/c'],
  ['https://a.b/c_(d)', 'https://a.b/c_(d)'],
  ['www.acme.com,', 'https://www.acme.com'],
  ['mira@acme.com', 'mailto:mira@acme.com'],
  ['README.md', undefined],
  ['setup.py', undefined],
  ['build.sh', undefined],
  ['e.g.it', undefined],
  ['acme.com/about', undefined],
  ['note:this', undefined],
  ['www.', undefined],
  ['https://', undefined],
  ['javascript://a%0aalert(1)', undefined],
  ['@acme.com', undefined],
])('%s, typed, leads to %s', (word, href) => {
  expect(typedLink(word)?.href).toBe(href)
})

test('what is read or replaced isn’t searched for addresses', () => {
  const editor = createLiveEditor({ hasTitle: true, place: () => ({}) })
  editor.mount(document.createElement('div'))
  onTestFinished(() => editor.unmount())
  editor.replaceBlocks(editor.document, [{ type: 'heading', content: 'README.md' }, { type: 'paragraph' }])
  expect(editor.document[0]!.content).toMatchObject([{ text: 'README.md', type: 'text' }])
})
