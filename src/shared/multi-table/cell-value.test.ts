/*
 * Pins how raw input becomes a stored cell value, and how the text of a link cell turns into items
 * and back. The coercion cases go straight through `coerceCellValue`; the other tests chain
 * reading and writing, so that what is written must read back the same.
 */
import { expect, test } from 'vitest'
import {
  coerceCellValue,
  linkDisplayName,
  linkItemsToPlainText,
  type MultiTableFieldType,
  parseLinkItems,
  serializeLinkItems,
} from './index.ts'

// `0x1F` is 31 and `1e3` is 1000, but `12px` gives no value. Blanks give the number 0, empty text
// gives none. In the list, the empty text, the 7 and the other spellings of `a` drop out, and the
// first one stays.
test.each<[MultiTableFieldType, unknown, unknown]>([
  ['number', ' 12 ', 12],
  ['number', '1e3', 1000],
  ['number', '0x1F', 31],
  ['number', '12px', undefined],
  ['number', 'Infinity', undefined],
  ['number', '  ', 0],
  ['number', '', undefined],
  ['boolean', 'TRUE', undefined],
  ['boolean', 'true', true],
  ['multi-select', ['a', ' A ', '', 7, 'ａ', 'b'], ['a', 'b']],
  ['multi-select', 'a', undefined],
  ['text', '  ', '  '],
  ['text', 12.5, '12.5'],
  ['select', '  ', undefined],
])('a %s cell written from %j holds %j', (type, value, stored) => {
  expect(coerceCellValue({ type }, value)).toEqual(stored)
})

test('a bare address reads as one link, and is written back as a list', () => {
  const [link] = parseLinkItems('https://example.com/files/my%20plan.pdf')
  expect(link).toEqual({
    id: 'legacy-link',
    name: 'my plan.pdf',
    type: 'link',
    url: 'https://example.com/files/my%20plan.pdf',
  })
  expect(parseLinkItems(serializeLinkItems([link!]))).toEqual([link])
})

test('attachment lists are completed, without items that have no address or come twice', () => {
  const url = 'https://example.com/'
  const entries = [
    { url },
    { type: 'link', url, name: ' Home ' },
    { type: 'link', url },
    { name: 'x' },
    'x',
    null,
  ]
  const text = JSON.stringify({ items: entries })
  // The second link has the type and address of the first, so it is dropped and `Home` stays. The
  // file takes the host as its name because the path has no segment.
  expect(serializeLinkItems(parseLinkItems(text))).toBe(
    `{"items":[{"id":"file-${url}","name":"example.com","type":"file","url":"${url}"},` +
      `{"id":"link-${url}","name":"Home","type":"link","url":"${url}"}]}`,
  )
  expect(linkItemsToPlainText(text)).toBe(`example.com ${url} Home ${url}`)
  expect(linkDisplayName('https://example.com/100%')).toBe('https://example.com/100%')
})
