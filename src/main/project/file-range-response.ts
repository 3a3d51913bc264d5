import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'

type ByteRange = { start: number; end: number } | 'unsatisfiable' | undefined

/** Answers with a file or the one part of it that was asked for, which is what lets a video seek. */
export async function respondWithFileRange(
  filePath: string,
  headers: Record<string, string>,
  rangeHeader: string | null,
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
  const body = length === 0 ? null : streamOf(filePath, start, end)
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

function streamOf(filePath: string, start: number, end: number): ReadableStream<Uint8Array> {
  // The file system's stream gives plain bytes, which the web's type does not know.
  return Readable.toWeb(createReadStream(filePath, { end, start })) as ReadableStream<Uint8Array>
}
