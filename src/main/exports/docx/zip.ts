import { crc32, deflateRawSync } from 'node:zlib'

/** Files by their paths, as one zip file. Node packs them many times faster than the kits, which do it in JavaScript. */
export function zipOf(files: ReadonlyMap<string, string | Uint8Array>): Buffer {
  const pieces: Uint8Array[] = []
  const entries: Uint8Array[] = []
  let offset = 0
  for (const [path, content] of files) {
    const name = Buffer.from(path)
    const bytes = typeof content === 'string' ? Buffer.from(content) : content
    const packed = deflateRawSync(bytes)
    const about = Buffer.alloc(26)
    about.writeUInt16LE(NEEDED_VERSION, 0)
    about.writeUInt16LE(UTF8_NAMES, 2)
    about.writeUInt16LE(DEFLATED, 4)
    about.writeUInt16LE(FIRST_DAY, 8)
    about.writeUInt32LE(crc32(bytes), 10)
    about.writeUInt32LE(packed.length, 14)
    about.writeUInt32LE(bytes.length, 18)
    about.writeUInt16LE(name.length, 22)
    pieces.push(FILE_MARK, about, name, packed)
    const place = Buffer.alloc(14)
    place.writeUInt32LE(offset, 10)
    entries.push(ENTRY_MARK, about, place, name)
    offset += FILE_MARK.length + about.length + name.length + packed.length
  }
  const length = entries.reduce((sum, entry) => sum + entry.length, 0)
  const end = Buffer.alloc(18)
  end.writeUInt16LE(files.size, 4)
  end.writeUInt16LE(files.size, 6)
  end.writeUInt32LE(length, 8)
  end.writeUInt32LE(offset, 12)
  return Buffer.concat([...pieces, ...entries, END_MARK, end])
}

const FILE_MARK = Buffer.from('PK\x03\x04')
/** With the version that wrote it. */
const ENTRY_MARK = Buffer.from('PK\x01\x02\x14\x00')
const END_MARK = Buffer.from('PK\x05\x06')
const NEEDED_VERSION = 20
const UTF8_NAMES = 0x800
const DEFLATED = 8
/** The first of January 1980, so that the same document becomes the same file. */
const FIRST_DAY = 0x21
