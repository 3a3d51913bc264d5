import { expect, test } from 'vitest'
import { resolveMediaUrl } from './media-url.tsx'

test.each([
  ['https://example.com/a.png', 'https://example.com/a.png'],
  ['http://example.com/a.png', 'https://example.com/a.png'],
  ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
  ['//example.com/share/a.png', 'https://example.com/share/a.png'],
  ['/\\example.com/share/a.png', 'https://example.com/share/a.png'],
  ['\\\\example.com\\share\\a.png', 'https://example.com/share/a.png'],
  ['FILE://example.com/share/a.png', 'https://example.com/share/a.png'],
])('a document shows %s without asking another machine for a file', async (address, shown) => {
  expect(await resolveMediaUrl(address, 'atlas', '/atlas/notes.md')).toBe(shown)
})
