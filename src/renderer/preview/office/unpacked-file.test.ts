import { unzipSync, zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { KeptPictures } from './kept-pictures.ts'
import { unpackedFile } from './unpacked-file.ts'

const LONG = new Uint8Array(200_000)

it('a part that unpacks to more than it says is not unpacked', async () => {
  const file = zipSync({ 'word/document.xml': LONG, 'docProps/custom.xml': LONG })
  const data = new DataView(file.buffer)
  const list = data.getUint32(file.length - 6, true)
  expect(data.getUint32(list + 24, true)).toBe(LONG.length)
  const unpacked = unzipSync(
    new Uint8Array(await unpackedFile(file.buffer as ArrayBuffer, new KeptPictures())),
  )
  expect(Object.keys(unpacked)).toEqual(['word/document.xml'])
  expect(unpacked['word/document.xml']).toHaveLength(LONG.length)

  data.setUint32(list + 24, 1000, true)
  await expect(unpackedFile(file.buffer as ArrayBuffer, new KeptPictures())).rejects.toThrow(RangeError)
  data.setUint32(list + 24, 2 ** 31, true)
  await expect(unpackedFile(file.buffer as ArrayBuffer, new KeptPictures())).rejects.toThrow('too-large')
})
