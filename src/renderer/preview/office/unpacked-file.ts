import { strFromU8, strToU8, zipSync } from 'fflate'
import type { KeptPictures } from './kept-pictures.ts'
import { type ArchivePart, OfficeFileError, partsOf } from './office-file.ts'

/** All parts together, pictures among them: more than that becomes no page. */
const MOST_BYTES = 300 * 1024 * 1024

/** Fails as soon as there is more than the archive has said. */
async function unpack(archive: DataView, part: ArchivePart): Promise<Uint8Array> {
  const { isPacked, packedSize, size, start } = part
  const nameLength = archive.getUint16(start + 26, true)
  const place = start + 30 + nameLength + archive.getUint16(start + 28, true)
  const packed = new Uint8Array(archive.buffer as ArrayBuffer, archive.byteOffset + place, packedSize)
  if (!isPacked) return packed
  const content = new Uint8Array(size)
  let length = 0
  const pieces = new Blob([packed]).stream().pipeThrough(new DecompressionStream('deflate-raw'))
  for await (const piece of pieces) {
    content.set(piece, length)
    length += piece.length
  }
  return content
}

/**
 * The kits unpack whatever a file holds, without end if need be. They are given one that is unpacked already, its texts as
 * `change` answers them.
 */
export async function unpackedFile(
  file: ArrayBuffer,
  pictures: KeptPictures,
  change?: (xml: string) => string,
): Promise<ArrayBuffer> {
  const archive = new DataView(file)
  // What a file says of itself nobody sees: a mistake there is none of the text.
  const parts = partsOf(archive).filter(({ name }) => !name.startsWith('docProps/'))
  if (parts.reduce((sum, { size }) => sum + size, 0) > MOST_BYTES) throw new OfficeFileError('too-large')
  const contents = await Promise.all(
    parts.map(async part => {
      const bytes = await unpack(archive, part)
      if (/(?:^|\/)media\//.test(part.name)) return [part.name, pictures.keep(bytes)] as const
      const isText = change && /\.(?:rels|xml)$/.test(part.name)
      return [part.name, isText ? strToU8(change(strFromU8(bytes))) : bytes] as const
    }),
  )
  return zipSync(Object.fromEntries(contents), { level: 0 }).buffer as ArrayBuffer
}
