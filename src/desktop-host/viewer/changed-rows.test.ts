import { deflateSync, inflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { ShownPictures } from './changed-rows.ts'
import type { Told } from './messages.ts'

const [WIDTH, HEIGHT] = [200, 60]
type Change = [x: number, y: number, value: number]

/** The points of a picture, one byte of colour after the other. */
function picture(bytes: number, ...changes: Change[]): Buffer {
  const points = Buffer.from(Array.from({ length: WIDTH * HEIGHT * bytes }, (_, at) => (at * 7) % 251))
  for (const [x, y, value] of changes)
    points.fill(value, (y * WIDTH + x) * bytes, (y * WIDTH + x + 1) * bytes)
  return points
}

/** As the browser packs it in a hurry: each row as what it adds to the one above. */
function pack(points: Buffer, bytes: number, way = 2): Buffer {
  const length = WIDTH * bytes
  const rows = Buffer.alloc((length + 1) * HEIGHT)
  for (let y = 0; y < HEIGHT; y++) {
    rows[y * (length + 1)] = way
    for (let at = 0; at < length; at++)
      rows[y * (length + 1) + 1 + at] = points[y * length + at]! - (y ? points[(y - 1) * length + at]! : 0)
  }
  const chunk = (name: string, content: Buffer) => {
    const head = Buffer.alloc(8)
    head.writeUInt32BE(content.length)
    head.write(name, 4)
    return Buffer.concat([head, content, Buffer.alloc(4)])
  }
  const head = Buffer.from([0, 0, 0, WIDTH, 0, 0, 0, HEIGHT, 8, bytes === 3 ? 2 : 6, 0, 0, 0])
  const begin = Buffer.from('89504e470d0a1a0a', 'hex')
  return Buffer.concat([begin, chunk('IHDR', head), chunk('IDAT', deflateSync(rows)), chunk('IEND', head)])
}

const told = (page = 1): Told => ({
  type: 'picture',
  page,
  number: 1,
  density: 1,
  isPreview: false,
  hasPreviews: false,
})

/** The viewer is told which pages it shows. */
const layers = (...pages: number[]) => {
  const at = { window: 1, x: 0, y: 0, width: WIDTH, height: HEIGHT, radius: 0, blocked: false }
  return { type: 'layers', layers: pages.map(page => ({ page, ...at })) } satisfies Told
}

test.each<[what: string, bytes: number, changes: Change[], rows: number]>([
  ['a letter', 3, [[20, 10, 5]], 1],
  ['a letter of a transparent window', 4, [[199, 59, 5]], 1],
  [
    'two places far from each other',
    3,
    [
      [0, 0, 5],
      [30, 55, 250],
    ],
    2,
  ],
  [
    'lines close to each other',
    3,
    [
      [3, 5, 5],
      [4, 8, 6],
    ],
    4,
  ],
  [
    'a wide change',
    3,
    [
      [1, 4, 5],
      [198, 11, 6],
      [1, 17, 5],
      [1, 24, 5],
    ],
    21,
  ],
])('of %s the viewer gets no more than that', (_what, bytes, changes, wantedRows) => {
  const shown = new ShownPictures()
  shown.withoutKnown(layers(1))
  const [before, after] = [picture(bytes), picture(bytes, ...changes)]
  expect(shown.withoutKnown(told(), pack(before, bytes))[0]).toEqual(told())
  const [{ changed }, part] = shown.withoutKnown(told(), pack(after, bytes)) as [
    Extract<Told, { type: 'picture' }>,
    Buffer,
  ]
  const { x, width, runs, isBare } = changed!
  expect(runs.reduce((sum, run) => sum + run[1], 0)).toBe(wantedRows)
  // What the viewer's page does with it makes the new picture of the old one.
  const length = isBare ? 0 : part.readUInt32BE(33)
  const points = isBare ? part : inflateSync(part.subarray(41, 41 + length))
  const size = isBare ? 4 : bytes
  let from = 0
  for (const [top, height] of runs) {
    for (let y = top; y < top + height; y++) {
      if (!isBare) from++
      for (let column = x; column < x + width; column++, from += size)
        points.copy(before, (y * WIDTH + column) * bytes, from, from + bytes)
    }
  }
  expect(before.equals(after)).toBe(true)
})

test('where nothing is known the whole picture is sent', () => {
  const shown = new ShownPictures()
  const [before, after] = [pack(picture(3), 3), pack(picture(3, [1, 1, 1]), 3)]
  const isWhole = (sent: Buffer, page?: number) => shown.withoutKnown(told(page), sent)[1] === sent
  shown.withoutKnown(layers(1, 2))
  expect(isWhole(before)).toBe(true)
  expect(isWhole(after, 2)).toBe(true)
  expect(isWhole(after)).toBe(false)
  // A window that was closed, another viewer, and a picture in a way of packing that is foreign to us.
  shown.withoutKnown(layers())
  shown.withoutKnown(layers(1))
  expect(isWhole(before)).toBe(true)
  shown.forget()
  // It was on its way to the one before. This one has no place for it yet.
  expect(isWhole(before)).toBe(true)
  shown.withoutKnown(layers(1))
  expect(isWhole(after)).toBe(true)
  expect(isWhole(pack(picture(3), 3, 1))).toBe(true)
  expect(isWhole(after)).toBe(true)
  // Scrolled.
  const scrolled = Array.from({ length: HEIGHT }, (_, y): Change => [y, y, 9])
  expect(isWhole(pack(picture(3, ...scrolled), 3))).toBe(true)
})
