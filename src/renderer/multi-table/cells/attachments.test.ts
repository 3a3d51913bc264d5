/*
 * Checks how typed links and uploaded files become the text of a cell. The results are read back
 * with the parsers the cells use, so writing and reading are tested together.
 */
import { expect, test } from 'vitest'
import { parseLinkItems } from '../../../shared/multi-table/index.ts'
import { attachmentsOf, cellWithFiles, linkCell, normalizeLinkUrl, readFiles } from './attachments.ts'

test.each([
  ['example.com', 'https://example.com/'],
  [' HTTP://example.com/a b ', 'http://example.com/a%20b'],
  ['a b', undefined],
  ['https://a%20b/', undefined],
  ['', undefined],
])('"%s" typed as a link leads to %s', (typed, url) => {
  expect(normalizeLinkUrl(typed)).toBe(url)
})

// The second call passes the old host as the name, which counts as unnamed: the id stays and the
// name becomes the new host.
test('a link is called by its host until somebody names it', () => {
  const [first] = parseLinkItems(linkCell('https://example.com/', '', undefined))
  expect(first?.name).toBe('example.com')
  const [second] = parseLinkItems(linkCell('https://other.org/', 'example.com', first))
  expect(second).toEqual({ id: first!.id, name: 'other.org', type: 'link', url: 'https://other.org/' })
  const [named] = parseLinkItems(linkCell('https://other.org/', ' Ours ', second))
  expect(named?.name).toBe('Ours')
})

// The ñ takes two bytes in UTF-8, C3 and B1, which btoa is given as two characters. The large file
// is one byte over the limit.
test('files lie in the cell byte for byte, and none is taken when one is too large', async () => {
  const files = await readFiles([new File(['añb'], 'a.txt', { type: 'text/plain' }), new File(['x'], '')])
  const [text, unnamed] = attachmentsOf(cellWithFiles(undefined, files), 'file')
  expect(text).toMatchObject({ name: 'a.txt', url: `data:text/plain;base64,${btoa('a\u00c3\u00b1b')}` })
  expect(unnamed?.name).toBe('Attachment')
  const large = new File([new Uint8Array(5 * 1024 * 1024 + 1)], 'large.bin')
  await expect(readFiles([new File(['y'], 'y'), large])).rejects.toThrow('5 MB')
})
