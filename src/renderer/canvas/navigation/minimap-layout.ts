import type { BoxLike } from 'tldraw'

export const MINIMAP_WIDTH = 220
export const MINIMAP_HEIGHT = 112
const MINIMAP_PADDING = 14
/** A line would vanish otherwise. */
const SMALLEST = 2

/** How the page lies in the map. */
export interface MinimapLayout {
  contentBounds: BoxLike
  offsetX: number
  offsetY: number
  /** Pixels of the map for one unit of the page. */
  scale: number
}

export function unionOf(boxes: Iterable<BoxLike>): BoxLike | undefined {
  let [minX, minY, maxX, maxY] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { h, w, x, y } of boxes) {
    minX = Math.min(minX, x)
    minY = Math.min(minY, y)
    maxX = Math.max(maxX, x + w)
    maxY = Math.max(maxY, y + h)
  }
  return minX === Infinity ? undefined : { h: maxY - minY, w: maxX - minX, x: minX, y: minY }
}

/** Fits everything that is drawn, and what is in view, into the map. */
export function layOutMinimap(viewport: BoxLike, drawn: BoxLike | undefined): MinimapLayout {
  const { h, w, x, y } = unionOf(drawn ? [viewport, drawn] : [viewport])!
  const contentBounds = { h: Math.max(1, h), w: Math.max(1, w), x, y }
  const scale = Math.min(
    (MINIMAP_WIDTH - 2 * MINIMAP_PADDING) / contentBounds.w,
    (MINIMAP_HEIGHT - 2 * MINIMAP_PADDING) / contentBounds.h,
  )
  return {
    contentBounds,
    offsetX: (MINIMAP_WIDTH - contentBounds.w * scale) / 2,
    offsetY: (MINIMAP_HEIGHT - contentBounds.h * scale) / 2,
    scale,
  }
}

/** All shapes as one path in units of the page, so that the map can be moved and scaled without drawing it anew. */
export function minimapPath(boxes: Iterable<BoxLike>, scale: number): string {
  const smallest = SMALLEST / scale
  const round = (length: number) => Math.round(length * 10) / 10
  let path = ''
  for (const { h, w, x, y } of boxes) {
    const width = round(Math.max(smallest, w))
    path += `M${round(x)} ${round(y)}h${width}v${round(Math.max(smallest, h))}h${-width}z`
  }
  return path
}

/** The point of the page that lies under a point of the map. */
export function pagePointInMinimap(
  { contentBounds, offsetX, offsetY, scale }: MinimapLayout,
  x: number,
  y: number,
): { x: number; y: number } {
  return { x: (x - offsetX) / scale + contentBounds.x, y: (y - offsetY) / scale + contentBounds.y }
}
