/*
 * Pins down which typed texts parseTypedAddress turns into an address and which give null.
 */
import { expect, test } from 'vitest'
import { parseTypedAddress } from './typed-address.ts'

// The port of localhost:443 vanishes because the text is first parsed as https, where 443 is the
// default, and only then switched to http.
test.each([
  ['localhost', 'http://localhost/'],
  ['localhost:3000/a?b#c', 'http://localhost:3000/a?b#c'],
  ['localhost:443', 'http://localhost/'],
  ['api.localhost', 'http://api.localhost/'],
  ['127.0.0.1:8000', 'https://127.0.0.1:8000/'],
  ['192.168.0.1:8080/x', 'https://192.168.0.1:8080/x'],
  [' Example.COM. ', 'https://example.com./'],
  ['例え.みんな', 'https://xn--r8jz45g.xn--q9jyb4c/'],
  ['http://intranet', 'http://intranet/'],
  ['http://[::1]/', 'http://[::1]/'],
  ['archive.zip', 'https://archive.zip/'],
])('%s opens', (text, address) => {
  expect(parseTypedAddress(text)).toBe(address)
})

test.each([
  '',
  '  ',
  'two words',
  'word',
  '1.2.3',
  '192.168.0.256',
  '192.168.0.01',
  'notes.markdown',
  'a_b.com',
  'example.com:port',
  'ada@example.com',
  'user:secret@example.com',
  'ftp://example.com',
  'javascript:alert(1)',
  '[::1]',
])('"%s" is searched for', text => {
  expect(parseTypedAddress(text)).toBeNull()
})
