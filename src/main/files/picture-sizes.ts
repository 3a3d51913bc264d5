import { open } from 'node:fs/promises'
import { disableTypes, imageSize } from 'image-size'

export interface PictureSize {
  height: number
  width: number
}

/** Enough for nearly all; photographs may carry a small copy of themselves before they tell their size. */
const HEAD_BYTES = [16 * 1024, 512 * 1024]
const AT_ONCE = 16
/** From here on a photograph's width is its height: the camera was held upright. */
const FIRST_TURNED_ORIENTATION = 5

// No page shows them, and a damaged one would be read for ever.
disableTypes(['icns', 'jxl'])

/** How large pictures are shown, in their order and without reading more than their beginnings. */
export async function readPictureSizes(
  findFiles: readonly (() => Promise<string>)[],
): Promise<(PictureSize | null)[]> {
  const sizes: (PictureSize | null)[] = findFiles.map(() => null)
  const waiting = findFiles.entries()
  const readOnes = async () => {
    for (const [index, findFile] of waiting) {
      // Whoever shows the picture tells what is wrong with it.
      sizes[index] = await findFile()
        .then(readPictureSize)
        .catch(() => null)
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, readOnes))
  return sizes
}

async function readPictureSize(filePath: string): Promise<PictureSize | null> {
  const file = await open(filePath)
  try {
    for (const length of HEAD_BYTES) {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0)
      const size = sizeIn(buffer.subarray(0, bytesRead))
      if (size || bytesRead < length) return size
    }
    return null
  } finally {
    await file.close()
  }
}

function sizeIn(head: Buffer): PictureSize | null {
  try {
    const { height, orientation = 1, type, width } = imageSize(head)
    if (!height || !width || (type === 'svg' && !isSizedDrawing(head.toString()))) return null
    return orientation < FIRST_TURNED_ORIENTATION ? { height, width } : { height: width, width: height }
  } catch {
    return null
  }
}

/** Others are as large as the page likes. */
function isSizedDrawing(text: string): boolean {
  const [tag = ''] = /<svg\s[^>]*/.exec(text) ?? []
  return ['height', 'width'].every(name => new RegExp(`\\s${name}=["'][\\d.]+[a-z]*["']`).test(tag))
}
