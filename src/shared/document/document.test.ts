import { describe, expect, test } from 'vitest'
import {
  appendTrailers,
  ensureMarkdownTitle,
  isPlaceholderDocumentTitle,
  isSupportedMediaUrl,
  isTitledAsFile,
  joinFrontMatter,
  markdownDigest,
  markdownForTitle,
  retitleMarkdownIfTitled,
  setMarkdownTitle,
  splitDocumentHead,
  splitFrontMatter,
  splitTrailers,
  storedDocumentBody,
} from './index.ts'

describe('front matter', () => {
  test.each([
    ['---\r\ntitle: x\r\n...\r\n# T', '---\r\ntitle: x\r\n...\r\n'],
    ['\ufeff--- \na\n---\t\nb', '\ufeff--- \na\n---\t\n'],
    ['---\n...\n', '---\n...\n'],
    ['---\na\n---', '---\na\n---'],
    ['---\nnever closed', ''],
    ['----\na\n---\n', ''],
    ['text\n---\n---\n', ''],
  ])('%j', (markdown, frontmatter) => {
    expect(splitFrontMatter(markdown)).toEqual({ frontmatter, body: markdown.slice(frontmatter.length) })
  })

  test('it is put back on lines of its own', () => {
    expect(joinFrontMatter('---\n---', 'a')).toBe('---\n---\na')
    expect(joinFrontMatter('---\n---\n', '')).toBe('---\n---\n')
  })
})

describe('titles', () => {
  test.each(['', '  ', 'Untitled', 'untitled (2)', 'NEW NOTE', 'New Note 12'])('%j is none', title => {
    expect(isPlaceholderDocumentTitle(title)).toBe(true)
    expect(markdownForTitle(title)).toBe('# \n')
  })

  test.each(['Untitled 2', 'Untitled(2)', 'New Note (2)', 'Untitled notes'])('%j is one', title => {
    expect(isPlaceholderDocumentTitle(title)).toBe(false)
  })

  test.each([
    ['', 'a_b*', '# a\\_b\\*\n'],
    ['# Old\ntext', 'New', '# New\ntext'],
    ['\n\n# Old', 'New', '\n\n# New\n'],
    ['#\ntext', 'New', '# New\ntext'],
    ['## Part\n', 'New', '# New\n\n## Part\n'],
    ['    # code\n', 'New', '# New\n\n    # code\n'],
    ['# Old\r\ntext', 'New', '# New\r\ntext'],
    ['---\na: b\n---\n# Old\n', 'New', '---\na: b\n---\n# New\n'],
    ['', 'two\nlines', '# two lines\n'],
  ])('%j with the title %j', (markdown, title, expected) => {
    expect(setMarkdownTitle(markdown, title)).toBe(expected)
  })

  test('a title that is there, or was left empty, is not replaced unasked', () => {
    expect(ensureMarkdownTitle('\n# \ntext', 'New')).toBe('\n# \ntext')
    expect(ensureMarkdownTitle('text', 'New')).toBe('# New\n\ntext')
    expect(ensureMarkdownTitle('# The great project', 'README')).toBe('# The great project')
    expect(retitleMarkdownIfTitled('# Old\n', ' ', 'New')).toBe('# Old\n')
    expect(retitleMarkdownIfTitled('# Old\n', 'Asked', 'Asked 2')).toBe('# Asked 2\n')
  })

  test('a title is that of the file also where the system takes accents apart', () => {
    expect(isTitledAsFile('# Caf\u00e9\n', 'Cafe\u0301')).toBe(true)
    expect(isTitledAsFile('# Cafe\n', 'Cafe\u0301')).toBe(false)
  })
})

describe('trailers', () => {
  test('the digest is the one of stored documents', () => {
    expect(markdownDigest('')).toBe('cbf29ce484222325')
    expect(markdownDigest('abc')).toBe('e71fa2190541574b')
  })

  test('they apply to the text that they were written for', () => {
    const stored = appendTrailers('a\n', [[120, null]], [{ props: { textColor: 'red' } }])
    const parts = { body: 'a\n', tableWidths: [[120, null]], colors: [{ props: { textColor: 'red' } }] }
    expect(splitTrailers(stored)).toEqual(parts)
    expect(splitTrailers(stored.replaceAll('\n', '\r\n'))).toEqual(parts)
    expect(splitTrailers(stored.replace('a', 'b'))).toEqual({ body: 'b\n' })
    expect(storedDocumentBody(`---\n---\n${stored}`)).toBe('a\n')
  })

  test('a damaged one is cut off, one with text below it is text', () => {
    const comment = '<!-- corvana-document-color-state:%7B -->\n'
    expect(splitTrailers(`a\n${comment}`)).toEqual({ body: 'a\n' })
    expect(splitTrailers(`a\n${comment}b`)).toEqual({ body: `a\n${comment}b` })
  })

  test.each([
    ['the same title, escaped', '\n# a_b\ntext\n', 'a_b', '\n# a\\_b\ntext\n', [null, 'title', 'text']],
    ['another title', '\n# Old\ntext\n', 'New', '\n# New\ntext\n', [null, 'box', 'text']],
    ['a title above', 'text\n', 'New', '# New\n\ntext\n', [null, 'text']],
  ])('they go on fitting a text that gets %s', (_, body, title, titled, places) => {
    const states = {
      title: { props: { textAlignment: 'center' }, content: [{ styles: { textColor: 'red' } }] },
      box: { props: { textAlignment: 'center' }, content: null },
      text: { props: { textColor: 'blue' } },
    }
    const colors = body === 'text\n' ? [states.text] : [null, states.title, states.text]
    const stored = `---\na: b\n---\n\n${appendTrailers(body, [[120]], colors)}`
    const { body: retitled, frontmatter } = splitDocumentHead(setMarkdownTitle(stored, title))
    expect(frontmatter).toBe('---\na: b\n---\n\n')
    expect(splitTrailers(retitled)).toEqual({
      body: titled,
      tableWidths: [[120]],
      colors: places.map(place => place && states[place as keyof typeof states]),
    })
  })

  test('nothing is written when nothing needs it', () => {
    expect(appendTrailers('a\n', [[null, null]], null)).toBe('a\n')
  })
})

test('which addresses media may have', () => {
  const supported = ['asset:x', 'images/a.png', '../a.png', 'https://a.b/c', 'HTTP://a.b']
  const unsupported = [
    '',
    'asset:',
    'a b.png',
    '/a.png',
    '//a.b/c',
    '\\\\a',
    '#a',
    '?a',
    'C:/a.png',
    'data:x',
    'file:///a',
  ]
  expect(supported.filter(address => !isSupportedMediaUrl(address))).toEqual([])
  expect(unsupported.filter(isSupportedMediaUrl)).toEqual([])
})
