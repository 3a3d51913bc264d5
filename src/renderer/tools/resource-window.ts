import { utf8ByteLength } from '../../shared/utf8.ts'

const MAX_RESOURCE_BYTES = 1_048_576
const DEFAULT_LENGTH = 16_000

export interface ResourceWindowRequest {
  offset?: number
  maxChars?: number
  expectedVersion?: string
}

/** Changes with every edit. FNV-1a over the text's 16-bit units, after its length. */
export function resourceVersion(content: string): string {
  let hash = 2_166_136_261
  for (let index = 0; index < content.length; index += 1) {
    hash = Math.imul(hash ^ content.charCodeAt(index), 16_777_619)
  }
  return `${content.length}-${(hash >>> 0).toString(16)}`
}

/** One part of a text. Further parts name the version of the first, so that an agent never joins two texts. */
export function readResourceWindow(
  content: string,
  { expectedVersion, maxChars = DEFAULT_LENGTH, offset = 0 }: ResourceWindowRequest,
) {
  if (utf8ByteLength(content) > MAX_RESOURCE_BYTES) throw new Error('Resource exceeds the 1 MiB text limit.')
  const version = resourceVersion(content)
  if (expectedVersion === undefined ? offset > 0 : expectedVersion !== version) {
    throw new Error('Resource changed or continuation version is missing. Read again from offset 0.')
  }
  if (offset > content.length) throw new Error('Offset is past the end of the resource.')
  const end = Math.min(content.length, offset + maxChars)
  return { content: content.slice(offset, end), hasMore: end < content.length, nextOffset: end, version }
}
