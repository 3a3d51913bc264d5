import { crc32, deflateSync, inflateSync } from 'node:zlib'
import type { ChangedRows, Told } from './messages.ts'

/*
 * Of most pictures only a line of text is new, or a caret. To unpack one here and pack what is new takes less time than
 * the viewer's page would need for all of it, and hardly anything of a slow connection.
 */

interface Pixels {
  width: number
  height: number
  /** Of one point. */
  bytes: number
  /** The rows, four bytes in each number. */
  rows: Int32Array
  /** The same memory. */
  data: Buffer
}

const BEGIN = Buffer.from('89504e470d0a1a0a', 'hex')
/** How a row was written: as it is, or as what it adds to the one above. The browser, in a hurry, knows no other way. */
const [PLAIN, ADDED] = [0, 2]
/** Rows between two changes that are sent along. */
const MAX_GAP = 8

/** Leaves out of pictures what the viewer shows already. */
export class ShownPictures {
  readonly #shown = new Map<number, Pixels>()
  /** The pages that the viewer has a place for. A picture of another one is shown nowhere. */
  #placed = new Set<number>()

  /** Called with all that the viewer's page is told, in the same order. */
  withoutKnown(told: Told, picture?: Buffer): [told: Told, picture?: Buffer] {
    if (told.type === 'layers') {
      // A page that is gone comes back on an empty canvas.
      this.#placed = new Set(told.layers.map(layer => layer.page))
      for (const page of this.#shown.keys()) if (!this.#placed.has(page)) this.#shown.delete(page)
    }
    if (told.type !== 'picture' || told.hasPreviews || !picture) return [told, picture]
    if (!this.#placed.has(told.page)) return [told, picture]
    const before = this.#shown.get(told.page)
    const after = unpack(picture)
    if (after) this.#shown.set(told.page, after)
    else this.#shown.delete(told.page)
    const changed = before && after && changesBetween(before, after)
    return changed ? [{ ...told, changed }, packChanges(after, changed)] : [told, picture]
  }

  /** Another page looks, or the same one after a while in which it missed something. */
  forget(): void {
    this.#shown.clear()
    // What is still on its way comes before it hears of any.
    this.#placed.clear()
  }
}

const rowLength = ({ rows, height }: Pixels): number => rows.length / height

/** What a PNG holds; undefined if it is packed in a way that the browser doesn't use for these pictures. */
function unpack(picture: Buffer): Pixels | undefined {
  if (!picture.subarray(0, BEGIN.length).equals(BEGIN)) return undefined
  const packed: Buffer[] = []
  for (let at = BEGIN.length; at < picture.length; ) {
    const length = picture.readUInt32BE(at)
    if (picture.toString('latin1', at + 4, at + 8) === 'IDAT')
      packed.push(picture.subarray(at + 8, at + 8 + length))
    at += length + 12
  }
  const [width, height] = [picture.readUInt32BE(16), picture.readUInt32BE(20)]
  const [depth, colours, , , interlaced] = picture.subarray(24, 29)
  const bytes = colours === 2 ? 3 : colours === 6 ? 4 : 0
  if (depth !== 8 || !bytes || interlaced) return undefined

  const length = Math.ceil((width * bytes) / 4)
  const rows = new Int32Array(length * height)
  const data = Buffer.from(rows.buffer)
  const written = inflateSync(Buffer.concat(packed))
  for (let y = 0; y < height; y++) {
    const from = y * (width * bytes + 1)
    const way = written[from]
    if (way !== PLAIN && way !== ADDED) return undefined
    written.copy(data, y * length * 4, from + 1, from + 1 + width * bytes)
    if (way === PLAIN || y === 0) continue
    for (let at = y * length; at < (y + 1) * length; at++) {
      const [added, above] = [rows[at]!, rows[at - length]!]
      // Four bytes at once, none of which carries over into the next.
      rows[at] = ((added & 0x7f7f7f7f) + (above & 0x7f7f7f7f)) ^ ((added ^ above) & 0x80808080)
    }
  }
  return { width, height, bytes, rows, data }
}

/** Where two pictures differ; undefined if that is nowhere, or nearly everywhere. */
function changesBetween(before: Pixels, after: Pixels): ChangedRows | undefined {
  const { width, height, bytes } = after
  if (width !== before.width || height !== before.height || bytes !== before.bytes) return undefined
  const length = rowLength(after)
  const runs: [y: number, height: number][] = []
  let [left, right, count] = [length, -1, 0]
  for (let y = 0; y < height; y++) {
    const [start, end] = [y * length, (y + 1) * length]
    if (before.data.compare(after.data, start * 4, end * 4, start * 4, end * 4) === 0) continue
    const differs = (column: number) => before.rows[start + column] !== after.rows[start + column]
    let column = 0
    while (column < left && !differs(column)) column++
    left = column
    for (column = length - 1; column > right && !differs(column); ) column--
    right = column
    const last = runs.at(-1)
    if (last && y - last[0] - last[1] <= MAX_GAP) last[1] = y + 1 - last[0]
    else runs.push([y, 1])
    if (++count > height / 2) return undefined
  }
  if (count === 0) return undefined
  const x = Math.floor((left * 4) / bytes)
  return { x, runs, width: Math.min(width, Math.ceil(((right + 1) * 4) / bytes)) - x }
}

/** A picture of the changed rows alone, one below the other. */
function packChanges(pixels: Pixels, { x, width, runs }: ChangedRows): Buffer {
  const { bytes, data } = pixels
  const height = runs.reduce((sum, run) => sum + run[1], 0)
  const rows = Buffer.alloc((width * bytes + 1) * height)
  let at = 0
  for (const [top, count] of runs) {
    for (let y = top; y < top + count; y++) {
      const from = y * rowLength(pixels) * 4 + x * bytes
      data.copy(rows, at + 1, from, from + width * bytes)
      at += width * bytes + 1
    }
  }
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width, 0)
  head.writeUInt32BE(height, 4)
  head.set([8, bytes === 3 ? 2 : 6], 8)
  return Buffer.concat([
    BEGIN,
    chunk('IHDR', head),
    chunk('IDAT', deflateSync(rows, { level: 1 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

function chunk(name: string, content: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(name), content])
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(content.length)
  sum.writeUInt32BE(crc32(named))
  return Buffer.concat([length, named, sum])
}
