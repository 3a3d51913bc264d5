/*
 * Pins down which typed, pasted and stored texts count as a web address, and which title a preview
 * takes from them. Typed text is read loosely and may gain a scheme, while stored JSON must bring
 * its own.
 */
import { expect, test } from 'vitest'
import {
  normalizeTypedUrl,
  parseLinkPreviewJson,
  pastedLinkPreviewProps,
  toLinkPreviewProps,
} from './link-preview.ts'

test.each([
  [' example.com ', 'https://example.com/'],
  ['localhost:8080/a', 'https://localhost:8080/a'],
  ['http://intranet', 'http://intranet/'],
  ['http://[::1]/', 'http://[::1]/'],
  ['HTTPS://a.b?c#d', 'https://a.b/?c#d'],
])('%j is the address %s', (text, address) => {
  expect(normalizeTypedUrl(text)).toBe(address)
})

test.each([
  '',
  '2024',
  'intranet',
  'example.com.',
  'see example.com',
  'ftp://a.b',
  'https://a。b',
  'bücher.de',
  `${'a'.repeat(64)}.com`,
  '-a.com',
  'https://',
  'javascript:alert(1)',
])('%j is no address', text => {
  expect(normalizeTypedUrl(text)).toBeNull()
})

test('a preview without a title is named after its site, and shown as a card when in doubt', () => {
  expect(toLinkPreviewProps({ display: 'grid', title: ' ', url: 'www.example.com' })).toEqual({
    display: 'card',
    showPasteAsMenu: false,
    title: 'example.com',
    url: 'https://www.example.com/',
  })
})

test.each([
  ['a link with a text', '', '<a href="https://a.b/">Docs</a>', 'Docs'],
  ['a link that shows its address', '', '<a href="https://a.b/">https://a.b/</a>', 'a.b'],
  ['a link that shows nearly its address', '', '<a href="https://a.b/">https://a.b</a>', 'https://a.b'],
  ['an address beside other HTML', 'a.b', '<p>see <a href="https://c.d/">this</a></p>', 'a.b'],
  ['two links', 'some text', '<a href="https://a.b/">a</a><a href="https://c.d/">b</a>', undefined],
])('pasting %s', (_, text, html, title) => {
  expect(pastedLinkPreviewProps(text, html)?.title).toBe(title)
})

test('stored previews need a full address', () => {
  expect(parseLinkPreviewJson('{"title":"","url":"https://a.b"}')).toMatchObject({
    title: '',
    url: 'https://a.b/',
  })
  expect(parseLinkPreviewJson('{"title":"a","url":"a.b"}')).toBeUndefined()
  expect(parseLinkPreviewJson('{"url":"https://a.b"}')).toBeUndefined()
})
