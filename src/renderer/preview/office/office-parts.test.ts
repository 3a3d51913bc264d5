import { strToU8, zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { OfficeParts } from './office-parts.ts'

const PART = 'xl\\Sheet.xml'

/** With a size in its list of contents that need not be true. */
function archive(size: number): ArrayBuffer {
  const bytes = zipSync({ [PART]: strToU8('<a>1</a>'.repeat(1000)) })
  const list = new DataView(bytes.buffer)
  let entry = 0
  while (list.getUint32(entry, true) !== 0x02014b50) entry++
  list.setUint32(entry + 24, size, true)
  return bytes.buffer as ArrayBuffer
}

it('unpacks no more than an archive says', () => {
  expect(new OfficeParts(archive(8000)).bytes('xl/sheet.xml')).toHaveLength(8000)
  expect(new OfficeParts(archive(8)).bytes('xl/sheet.xml')).toHaveLength(8)
})
