/*
 * Writes each sample to a temporary file and has its size read, next to a second picture whose
 * file can't be found. The samples are drawings, a photograph put together from JPEG parts, and
 * damaged or foreign data that must give null instead of an error or an endless read.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { readPictureSizes } from './picture-sizes.ts'

/**
 * A JPEG segment: 0xff, the marker, then a big-endian length that counts its own two bytes. A body
 * of 9 bytes is thus written with length 11.
 */
const part = (marker: number, body: Buffer) => {
  const head = Buffer.from([0xff, marker, 0, 0])
  head.writeUInt16BE(body.length + 2, 2)
  return Buffer.concat([head, body])
}

/** Held upright: the camera wrote 40 by 30 and that it has to be turned. */
const photograph = Buffer.concat([
  Buffer.from([0xff, 0xd8]),
  part(
    0xe1,
    Buffer.from(
      '457869660000 4d4d002a00000008 0001 0112 0003 00000001 00060000 00000000'.replaceAll(' ', ''),
      'hex',
    ),
  ),
  part(0xe2, Buffer.alloc(60_000)),
  part(0xc0, Buffer.from([8, 0, 30, 0, 40, 3, 0, 0, 0])),
  Buffer.alloc(20),
])

// The filler of 60,000 bytes pushes the photograph's size beyond the first 16 KiB, which forces
// the second, longer read. Its orientation of 6 then swaps 40 by 30.
test.each<[string, string | Buffer | undefined, { height: number; width: number } | null]>([
  [
    'a drawing',
    '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="200"></svg>',
    { height: 200, width: 400 },
  ],
  ['a drawing without a size', '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 4"></svg>', null],
  ['an upright photograph with much else before its size', photograph, { height: 40, width: 30 }],
  ['a drawing that begins again and again', `<svg viewBox="0 0 8 4">${'<svg '.repeat(200_000)}`, null],
  ['an icon without an end', Buffer.from('icns\0\0\xff\xffICON\0\0\0\0'.padEnd(100, '\0'), 'latin1'), null],
  [
    'a container without an end',
    Buffer.from('\0\0\0\x0cJXL \r\n\x87\n\0\0\0\x14ftypjxl \0\0\0\0jxl \0\0\0\0jxlp', 'latin1'),
    null,
  ],
  ['a text', 'Words', null],
  ['no file', undefined, null],
])('%s', async (_, content, size) => {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvana-pictures-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const file = path.join(folder, 'picture')
  if (content !== undefined) await writeFile(file, content)
  // The finder that rejects must give null in its own place and leave the first result alone.
  expect(await readPictureSizes([async () => file, () => Promise.reject(new Error('elsewhere'))])).toEqual([
    size,
    null,
  ])
})
