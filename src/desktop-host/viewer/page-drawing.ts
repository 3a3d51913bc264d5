import type { PictureKind } from './messages.ts'

/** Draws the pictures of pages. Runs in the viewer's page. */
export function createDrawing() {
  interface Drawn {
    last: number
    /** The pixels of the preview that came last: the next one changes only what differs from it. */
    preview?: ImageData
  }
  const TILE = 64
  const drawn = new WeakMap<HTMLCanvasElement, Drawn>()
  const scratch = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!

  const pixelsOf = (image: ImageBitmap): ImageData => {
    Object.assign(scratch.canvas, { width: image.width, height: image.height })
    scratch.drawImage(image, 0, 0)
    return scratch.getImageData(0, 0, image.width, image.height)
  }

  const tilesThatDiffer = (one: ImageData, other: ImageData): [x: number, y: number][] => {
    const { width, height } = one
    const [before, after] = [new Uint32Array(one.data.buffer), new Uint32Array(other.data.buffer)]
    const columns = Math.ceil(width / TILE)
    const found = new Set<number>()
    for (let y = 0; y < height; y++) {
      const row = Math.floor(y / TILE) * columns
      for (let column = 0; column < columns; column++) {
        if (found.has(row + column)) continue
        const end = y * width + Math.min((column + 1) * TILE, width)
        let at = y * width + column * TILE
        while (at < end && before[at] === after[at]) at++
        if (at < end) found.add(row + column)
      }
    }
    return [...found].map(tile => [(tile % columns) * TILE, Math.floor(tile / columns) * TILE])
  }

  /** What hasn't changed keeps its better picture. */
  const drawPreview = (canvas: HTMLCanvasElement, image: ImageBitmap, state: Drawn): boolean => {
    const before = state.preview
    const after = pixelsOf(image)
    state.preview = after
    const isSameSize = [before, canvas].every(
      one => one?.width === after.width && one.height === after.height,
    )
    if (!before || !isSameSize) return false
    const context = canvas.getContext('2d')!
    for (const [x, y] of tilesThatDiffer(before, after))
      context.drawImage(image, x, y, TILE, TILE, x, y, TILE, TILE)
    return true
  }

  return async (canvas: HTMLCanvasElement, kind: PictureKind, picture: Blob) => {
    const image = await createImageBitmap(picture)
    const state = drawn.get(canvas) ?? { last: 0 }
    drawn.set(canvas, state)
    // A small picture may be ready before the large one that came first.
    if (kind.number < state.last) return
    state.last = kind.number
    if (kind.isPreview && drawPreview(canvas, image, state)) return
    Object.assign(canvas, { width: image.width, height: image.height })
    canvas.style.width = `${image.width / kind.density}px`
    canvas.style.height = 'auto'
    // What is never mended in parts is handed over as it is, which is quicker.
    if (kind.hasPreviews) canvas.getContext('2d')!.drawImage(image, 0, 0)
    else canvas.getContext('bitmaprenderer')!.transferFromImageBitmap(image)
  }
}
