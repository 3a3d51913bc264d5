import { MessageChannel } from 'node:worker_threads'
import { crc32, deflateSync, inflateSync } from 'node:zlib'
import type { ChangedRows, Told } from './messages.ts'

/*
 * Of most pictures only a line of text is new, or a caret. To unpack one here and pack what is new takes less time than
 * the viewer's page would need for all of it, and hardly anything of a slow connection.
 */

/** A picture as the browser has packed it. */
interface Written {
  width: number
  height: number
  /** Of one point. */
  bytes: number
  /** The rows, each after a byte that says how it was written. */
  rows: Buffer
}

interface Pixels extends Written {
  /** The points of each row, four bytes in each number. */
  points: Int32Array
  /** The same memory. */
  data: Buffer
}

const BEGIN = Buffer.from('89504e470d0a1a0a', 'hex')
/** How a row was written: as it is, or as what it adds to the one above. The browser, in a hurry, knows no other way. */
const [PLAIN, ADDED] = [0, 2]
/** Rows between two changes that are sent along. */
const MAX_GAP = 8
/** A letter and its caret are sent as they are, which the viewer's page shows at once. */
const MAX_BARE_POINTS = 4096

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
    const written = unpack(picture)
    if (before && written && isSameSize(before, written)) {
      const changed = takeOver(before, written)
      return changed ? [{ ...told, changed }, cutOut(before, changed)] : [told, picture]
    }
    if (written) this.#shown.set(told.page, pixelsOf(written))
    else this.#shown.delete(told.page)
    return [told, picture]
  }

  /** Another page looks, or the same one after a while in which it missed something. */
  forget(): void {
    this.#shown.clear()
    // What is still on its way comes before it hears of any.
    this.#placed.clear()
  }
}

const { port1: nowhere } = new MessageChannel()
nowhere.close()
/**
 * The next picture takes the same memory. Left to the garbage collector, it would come fresh from the system each time,
 * which takes longer than all the rest.
 */
const giveBack = (bytes: Buffer) => nowhere.postMessage(undefined, [bytes.buffer as ArrayBuffer])

const isSameSize = (one: Written, other: Written) =>
  one.width === other.width && one.height === other.height && one.bytes === other.bytes

/** What a PNG holds; undefined if it is packed in a way that the browser doesn't use for these pictures. */
function unpack(picture: Buffer): Written | undefined {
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
  const length = width * bytes + 1
  // In one piece, which is no part of the memory that small buffers share.
  const rows = inflateSync(Buffer.concat(packed), { chunkSize: Math.max(65_536, length * height + 1) })
  for (let y = 0; y < height; y++) {
    const way = rows[y * length]
    if (way !== PLAIN && way !== ADDED) return undefined
  }
  return { width, height, bytes, rows }
}

function pixelsOf(written: Written): Pixels {
  const { width, height, bytes } = written
  const points = new Int32Array(Math.ceil((width * bytes) / 4) * height)
  const pixels = { ...written, rows: Buffer.alloc(0), points, data: Buffer.from(points.buffer) }
  takeOver(pixels, written)
  return pixels
}

/** Makes the new picture of the one before, and tells where they differ; undefined if that is nowhere, or nearly everywhere. */
function takeOver(pixels: Pixels, written: Written): ChangedRows | undefined {
  const { width, height, bytes, points, rows: before } = pixels
  const { rows } = written
  const length = points.length / height
  const row = new Int32Array(length)
  const rowData = Buffer.from(row.buffer)
  const runs: [y: number, height: number][] = []
  let [left, right, count, lastChanged] = [length, -1, 0, -2]
  for (let y = 0; y < height; y++) {
    const [from, to] = [y * (width * bytes + 1), (y + 1) * (width * bytes + 1)]
    // What it adds to a row that is the same makes the same.
    const isAboveSame = lastChanged < y - 1
    if (isAboveSame && before.length > 0 && before.compare(rows, from, to, from, to) === 0) continue
    rows.copy(rowData, 0, from + 1, to)
    const isAdded = rows[from] === ADDED && y > 0
    for (let column = 0, at = y * length; column < length; column++, at++) {
      let value = row[column]!
      if (isAdded) {
        const above = points[at - length]!
        // Four bytes at once, none of which carries over into the next.
        value = ((value & 0x7f7f7f7f) + (above & 0x7f7f7f7f)) ^ ((value ^ above) & 0x80808080)
      }
      if (value === points[at]) continue
      points[at] = value
      lastChanged = y
      if (column < left) left = column
      if (column > right) right = column
    }
    if (lastChanged !== y) continue
    count++
    const last = runs.at(-1)
    if (last && y - last[0] - last[1] <= MAX_GAP) last[1] = y + 1 - last[0]
    else runs.push([y, 1])
  }
  pixels.rows = rows
  if (before.length > 0) giveBack(before)
  if (count === 0 || count > height / 2) return undefined
  const x = Math.floor((left * 4) / bytes)
  const end = Math.min(width, Math.ceil(((right + 1) * 4) / bytes))
  const isBare = (end - x) * heightOf(runs) <= MAX_BARE_POINTS
  return { x, width: end - x, runs, isBare }
}

const heightOf = (runs: ChangedRows['runs']) => runs.reduce((sum, run) => sum + run[1], 0)

const cutOut = (pixels: Pixels, changed: ChangedRows): Buffer =>
  changed.isBare ? barePoints(pixels, changed) : packChanges(pixels, changed)

/** The changed rows one after the other, each point with its four bytes. */
function barePoints({ bytes, data, points, height }: Pixels, { x, width, runs }: ChangedRows): Buffer {
  const bare = Buffer.alloc(width * heightOf(runs) * 4, 0xff)
  const length = (points.length / height) * 4
  let to = 0
  for (const [top, count] of runs) {
    for (let y = top; y < top + count; y++) {
      for (let at = y * length + x * bytes, point = 0; point < width; point++, at += bytes, to += 4)
        data.copy(bare, to, at, at + bytes)
    }
  }
  return bare
}

/** A picture of the changed rows alone, one below the other. */
function packChanges(pixels: Pixels, { x, width, runs }: ChangedRows): Buffer {
  const { bytes, data } = pixels
  const length = (pixels.points.length / pixels.height) * 4
  const height = heightOf(runs)
  const rows = Buffer.alloc((width * bytes + 1) * height)
  let at = 0
  for (const [top, count] of runs) {
    for (let y = top; y < top + count; y++) {
      const from = y * length + x * bytes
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
