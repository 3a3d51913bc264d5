/*
 * Runs small made-up assets through storeIncomingAsset and compares the type, kind, name and size
 * that come out. One project is opened for the whole file and removed at the end, so what one test
 * stores is still there for the next. The first table holds content that is taken, the second
 * content that is refused. The tests after them cover opened files, content that is stored twice,
 * and projects that cannot take an asset.
 */
import { open, writeFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { projectStore } from '../project/project-store.ts'
import { StoreFixture } from '../testing/store-fixture.ts'
import { type IncomingAsset, storeIncomingAsset } from './asset-intake.ts'

let fixture: StoreFixture
let projectId: string
beforeAll(async () => {
  fixture = await StoreFixture.create()
  ;({ projectId } = await fixture.open())
})
afterAll(() => fixture.remove())

/**
 * The opening bytes are enough, since the type is told from the start of the content; none of
 * these is a complete file.
 */
const PNG = '\x89PNG\r\n\x1a\npixels'
const PDF = '%PDF-1.7'
const MP4 = '\0\0\0\x18ftypisom'
const OGG = 'OggS\0\x02vorbis'
/**
 * Latin-1 makes one byte of each character, so '\x89' stays the single byte 0x89, where UTF-8
 * would make two. It also lets the tests take the length of the string for the size in bytes.
 */
const store = (content: string, more: Omit<IncomingAsset, 'source' | 'target'> = {}) =>
  storeIncomingAsset({
    source: { data: Buffer.from(content, 'latin1').toString('base64'), type: 'base64' },
    target: { projectId },
    ...more,
  })

// A row holds a title, the content, what is known about it besides, and the part of the descriptor
// that must come out.
it.each<[string, string, Omit<IncomingAsset, 'source' | 'target'>, object]>([
  [
    'a picture',
    PNG,
    { fileName: '/a/My photo (1).png' },
    { fileName: 'My-photo-1-.png', kind: 'image', mediaType: 'image/png' },
  ],
  ['a nameless picture', PNG, { fileName: ' ' }, { fileName: 'asset-image.png' }],
  [
    'a picture under an old name of its type',
    '\xff\xd8\xff',
    { mediaType: 'image/jpg' },
    { mediaType: 'image/jpeg' },
  ],
  [
    'sound in a video container',
    MP4,
    { fileName: '歌.m4a' },
    { fileName: '歌.m4a', kind: 'audio', mediaType: 'audio/mp4' },
  ],
  ['sound that opens as a video', OGG, { expectedKind: 'video' }, { kind: 'video', mediaType: 'video/ogg' }],
  [
    'text that begins like a bitmap',
    'BMW and others',
    { fileName: 'a.txt' },
    { kind: 'file', mediaType: 'text/plain' },
  ],
  [
    'text with a byte-order mark',
    '\xff\xfea\0b\0',
    { mediaType: 'text/plain; charset=utf-16' },
    { mediaType: 'text/plain' },
  ],
  [
    'a page that begins with a drawing',
    '<svg></svg><p>',
    { mediaType: 'text/html' },
    { mediaType: 'text/html' },
  ],
  ...[
    '<?xml version="1.0"?>\n<svg xmlns="">',
    '<?xml version="1.0"?>\n<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN"\n "svg11.dtd">\n<!-- Made by a -->\n<!-- Title: <svg> -->\n<svg>',
    '<?xml version="1.0"?><?made by="b"?><svg>',
    '\xef\xbb\xbf<!DOCTYPE svg [ <!ENTITY ns "http://a/"> ]><svg>',
  ].map(
    drawing =>
      [`the drawing ${drawing}`, drawing, {}, { kind: 'image', mediaType: 'image/svg+xml' }] as [
        string,
        string,
        object,
        object,
      ],
  ),
  ['a PDF after a blank line', '\r\n%PDF-1.4', {}, { mediaType: 'application/pdf' }],
  [
    'an old film',
    '\0\0\0\x08wide\0\x01\0\0mdat',
    { expectedKind: 'video', fileName: 'a.mov', requireKnownSignature: true },
    { kind: 'video', mediaType: 'video/quicktime' },
  ],
  [
    'a drawing program’s file, which is a PDF',
    PDF,
    { fileName: 'a.ai', guessedType: 'application/postscript' },
    { kind: 'file', mediaType: 'application/pdf' },
  ],
  [
    'what only the system takes for a picture',
    'raw',
    { fileName: 'a.raw', guessedType: 'image/x-raw' },
    { kind: 'file', mediaType: 'application/octet-stream' },
  ],
  // Once read in every combination, of which there are more than anybody waits for.
  [
    'comments that might be a drawing',
    '<!-- --><svg '.repeat(300),
    { fileName: 'a.txt' },
    { mediaType: 'text/plain' },
  ],
])('stores %s', async (_, content, more, descriptor) => {
  // Fields that a row leaves out are not compared, so a row can name just what it is about. The
  // size is checked for all of them.
  expect((await store(content, more)).descriptor).toMatchObject({ ...descriptor, size: content.length })
})

// The rows follow the order of the checks: no content, a declared type that the signature
// contradicts, a kind that does not fit the type, and a required signature that is missing.
it.each<[string, Omit<IncomingAsset, 'source' | 'target'>, string]>([
  ['', {}, 'Asset content is empty.'],
  [
    PDF,
    { fileName: 'photo.png', mediaType: 'image/png' },
    'Asset content is application/pdf, not image/png.',
  ],
  [PDF, { expectedKind: 'image' }, 'Asset kind image does not match application/pdf.'],
  [
    'text',
    { expectedKind: 'image', requireKnownSignature: true },
    'Asset content is not a supported image format.',
  ],
])('refuses %j with %j', async (content, more, message) => {
  await expect(store(content, more)).rejects.toThrow(message)
})

// The first type fits and the second is refused after the start of the file has been read, so both
// ways out of the function are taken.
it('stores an opened file and closes it in every case', async () => {
  await writeFile(fixture.path('a.png'), PNG, 'latin1')
  for (const mediaType of ['image/png', 'image/gif']) {
    const file = await open(fixture.path('a.png'))
    const stored = storeIncomingAsset({
      mediaType,
      source: { file, type: 'renderer-file' },
      target: { projectId },
    })
    if (mediaType === 'image/png') expect((await stored).descriptor.size).toBe(PNG.length)
    else await expect(stored).rejects.toThrow('Asset content is image/png, not image/gif.')
    // A closed handle rejects any further call, which shows that the function has closed it.
    await expect(file.stat()).rejects.toThrow()
  }
})

// The name 'a' tells no type, while 'a.py' does. Neither call declares one, so a stored type that
// differs from the new one is no reason to refuse.
it('stores a script that was stored before under another type', async () => {
  await store('print(1)', { fileName: 'a' })
  const again = await store('print(1)', { fileName: 'a.py', guessedType: 'text/x-python' })
  expect(again.created).toBe(false)
})

// Eight Base64 characters without padding make the 6 bytes of the descriptor.
it('says so when the project cannot take the asset', async () => {
  const source = { type: 'data-url', url: 'data:image/gif;base64,R0lGODlh' } as const
  const { descriptor } = await storeIncomingAsset({ source, target: { workspacePath: fixture.path('work') } })
  expect(descriptor).toMatchObject({ mediaType: 'image/gif', size: 6 })
  await expect(storeIncomingAsset({ source, target: { projectId: 'gone' } })).rejects.toThrow(
    'Asset could not be stored in the active project.',
  )
  const full = Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' })
  // Fails a single save, made after all checks have passed. The code on the error is what the
  // advice about the full disk comes from.
  vi.spyOn(projectStore(), 'saveAssetWithMetadata').mockRejectedValueOnce(full)
  await expect(storeIncomingAsset({ source, target: { projectId } })).rejects.toThrow(
    'Asset could not be stored in the active project.\nThe disk is full. Free some space and try again.',
  )
})
