import { stat } from 'node:fs/promises'
import { ReadableStream } from 'node:stream/web'
import { openFile, type ReadFileOptions } from '../base/read-file.ts'

const PART_BYTES = 256 * 1024

type ByteRange = { start: number; end: number } | 'unsatisfiable' | undefined

/** Answers with a file or the one part of it that was asked for, which is what lets a video seek. */
export async function respondWithFileRange(
  filePath: string,
  headers: Record<string, string>,
  rangeHeader: string | null,
  options?: ReadFileOptions,
): Promise<Response> {
  const { size } = await stat(filePath)
  const range = parseRange(rangeHeader, size)
  const answered = new Headers({ ...headers, 'accept-ranges': 'bytes' })
  if (range === 'unsatisfiable') {
    answered.set('content-range', `bytes */${size}`)
    return new Response(null, { headers: answered, status: 416 })
  }
  const { end, start } = range ?? { end: size - 1, start: 0 }
  const length = end - start + 1
  answered.set('content-length', String(length))
  if (range) answered.set('content-range', `bytes ${start}-${end}/${size}`)
  const body = length === 0 ? null : ReadableStream.from(partsOf(filePath, start, end, options))
  return new Response(body, { headers: answered, status: range ? 206 : 200 })
}

/** A header that is no single range asks for the whole file. */
function parseRange(header: string | null, size: number): ByteRange {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '')
  const [, first, last] = match ?? []
  if (!first && !last) return undefined
  if (!first) {
    const length = Number(last)
    return length === 0 || size === 0 ? 'unsatisfiable' : { end: size - 1, start: Math.max(0, size - length) }
  }
  const start = Number(first)
  const end = last ? Math.min(Number(last), size - 1) : size - 1
  return start > size - 1 || end < start ? 'unsatisfiable' : { end, start }
}

/**
 * Read part by part as the page takes them. A player that seeks goes away in the middle, which a file stream of Node
 * that was turned into one of the web's answers with an error that nobody can catch.
 */
async function* partsOf(
  filePath: string,
  start: number,
  end: number,
  options?: ReadFileOptions,
): AsyncGenerator<Uint8Array> {
  const file = await openFile(filePath, options)
  try {
    for (let position = start; position <= end; ) {
      const part = new Uint8Array(Math.min(PART_BYTES, end - position + 1))
      const { bytesRead } = await file.read(part, 0, part.length, position)
      // The file has become shorter.
      if (bytesRead === 0) return
      position += bytesRead
      yield part.subarray(0, bytesRead)
    }
  } finally {
    await file.close()
  }
}
