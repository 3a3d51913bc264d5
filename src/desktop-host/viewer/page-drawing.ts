import type { ChangedRows, PictureKind } from './messages.ts'

/** Draws the pictures of pages. Runs in the viewer's page. */
export function createDrawing() {
  interface Drawn {
    /** Done once the pictures before are drawn; there while some are not. */
    last?: Promise<void>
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

  const drawWhole = (canvas: HTMLCanvasElement, image: ImageBitmap, density: number) => {
    const { width, height } = image
    const context = canvas.getContext('2d')!
    // A canvas that is given its size once more is made anew.
    if (canvas.width === width && canvas.height === height) context.clearRect(0, 0, width, height)
    else Object.assign(canvas, { width, height })
    canvas.style.width = `${width / density}px`
    canvas.style.height = 'auto'
    context.drawImage(image, 0, 0)
  }

  const drawChanges = (canvas: HTMLCanvasElement, image: ImageBitmap, { x, width, runs }: ChangedRows) => {
    const context = canvas.getContext('2d')!
    let from = 0
    for (const [y, height] of runs) {
      // What was there would shine through a window that is transparent.
      context.clearRect(x, y, width, height)
      context.drawImage(image, 0, from, width, height, x, y, width, height)
      from += height
    }
  }

  const drawBare = (canvas: HTMLCanvasElement, points: ArrayBuffer, { x, width, runs }: ChangedRows) => {
    const context = canvas.getContext('2d')!
    const image = new ImageData(new Uint8ClampedArray(points), width)
    let from = 0
    for (const [y, height] of runs) {
      context.putImageData(image, x, y - from, 0, from, width, height)
      from += height
    }
  }

  return async (canvas: HTMLCanvasElement, kind: PictureKind, picture: ArrayBuffer): Promise<void> => {
    const state: Drawn = drawn.get(canvas) ?? {}
    drawn.set(canvas, state)
    const before = state.last
    const { changed } = kind
    if (changed?.isBare && !before) return drawBare(canvas, picture, changed)
    const unpacking = changed?.isBare ? undefined : createImageBitmap(new Blob([picture]))
    const draw = async () => {
      const image = await unpacking
      // A small picture may be ready before the large one that came first.
      await before
      if (!image) return drawBare(canvas, picture, changed!)
      if (changed) drawChanges(canvas, image, changed)
      else if (!kind.isPreview || !drawPreview(canvas, image, state)) drawWhole(canvas, image, kind.density)
      image.close()
    }
    // One that can't be unpacked holds up no other.
    const last = draw().catch(() => {})
    state.last = last
    await last
    if (state.last === last) state.last = undefined
  }
}
