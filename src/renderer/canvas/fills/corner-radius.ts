import type { IndexKey, TLHandle } from 'tldraw'
import { clampNumber } from '../../../shared/canvas/fill-model.ts'
import { largestCornerRadius } from '../../../shared/canvas/shape-style.ts'

/** Dots in the corners of a shape, which make them rounder when they are dragged inwards. */

interface Size {
  h: number
  w: number
}

const CORNER_RADIUS_HANDLES = [
  { id: 'corner-top-left', index: 'a1', isAtEnd: { x: false, y: false } },
  { id: 'corner-top-right', index: 'a2', isAtEnd: { x: true, y: false } },
  { id: 'corner-bottom-right', index: 'a3', isAtEnd: { x: true, y: true } },
  { id: 'corner-bottom-left', index: 'a4', isAtEnd: { x: false, y: true } },
] as const

/** From each edge, on the screen. */
const CORNER_HANDLE_INSET = 16
const LEAST_ZOOM = 0.5
/** On the screen. Between the dots of a smaller shape there would be no place left to take hold of it. */
const LEAST_SIDE = 50

const insetOf = (size: Size, zoom: number) =>
  Math.min(CORNER_HANDLE_INSET / Math.max(zoom, 0.001), largestCornerRadius(size))

export function cornerRadiusHandles(size: Size, zoom: number): TLHandle[] {
  if (zoom < LEAST_ZOOM || Math.min(size.w, size.h) * zoom < LEAST_SIDE) return []
  const inset = insetOf(size, zoom)
  return CORNER_RADIUS_HANDLES.map(({ id, index, isAtEnd }) => ({
    id,
    index: index as IndexKey,
    type: 'vertex',
    x: isAtEnd.x ? size.w - inset : inset,
    y: isAtEnd.y ? size.h - inset : inset,
  }))
}

/** Undefined for the handles of something else. */
export function cornerRadiusFromHandle(
  size: Size,
  { id, x, y }: Pick<TLHandle, 'id' | 'x' | 'y'>,
  startRadius: number,
  zoom: number,
): number | undefined {
  const corner = CORNER_RADIUS_HANDLES.find(handle => handle.id === id)
  if (!corner) return undefined
  const inwards = Math.min(corner.isAtEnd.x ? size.w - x : x, corner.isAtEnd.y ? size.h - y : y)
  const largest = largestCornerRadius(size)
  return Math.round(clampNumber(startRadius + inwards - insetOf(size, zoom), 0, largest))
}

/** A rectangle with round corners as an SVG path. */
export function roundedRectanglePath({ h, w }: Size, radius: number): string {
  if (radius <= 0) return `M0,0H${w}V${h}H0Z`
  const arc = (x: number, y: number) => `a${radius},${radius} 0 0 1 ${x * radius},${y * radius}`
  return `M${radius},0H${w - radius}${arc(1, 1)}V${h - radius}${arc(-1, 1)}H${radius}${arc(-1, -1)}V${radius}${arc(1, -1)}Z`
}
