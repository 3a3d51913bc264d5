/*
 * Writes text in three encodings to a temporary file and expects it back unchanged.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { readPreviewText } from './preview-text.ts'

test.each([
  ['UTF-8', 'Café 😀', Buffer.from('Café 😀')],
  ['one of the older ones', 'Café', Buffer.from('Café', 'latin1')],
  ['that of Windows consoles', 'Café', Buffer.from('\ufeffCafé', 'utf16le')],
])('text in %s can be read', async (_, text, content) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'preview-text-'))
  try {
    writeFileSync(path.join(folder, 'a.txt'), content)
    // The UTF-16 sample starts with a byte order mark, which picks the decoder and is then dropped
    // by it.
    expect(await readPreviewText(path.join(folder, 'a.txt'))).toBe(text)
  } finally {
    rmSync(folder, { recursive: true })
  }
})
