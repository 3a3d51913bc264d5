import { isGradientFillType, type ShapeFill } from '../../../shared/canvas/fill-model.ts'

/** How the panels write colours, and read what is typed. */

export const formatPanelColor = (color: string): string =>
  color === 'transparent' ? 'Transparent' : color.toUpperCase()

const OPAQUE_HEX_PATTERN = /^#(?:[\da-f]{3}|[\da-f]{6})$/

/** Null for what is no colour. `names` are those of the palette. */
export function parsePanelColor(text: string, names: readonly string[]): string | null {
  const color = text.trim().toLowerCase()
  if (color === 'transparent' || names.includes(color)) return color
  if (!OPAQUE_HEX_PATTERN.test(color)) return null
  const digits =
    color.length === 4 ? [...color.slice(1)].map(digit => digit + digit).join('') : color.slice(1)
  return `#${digits.toUpperCase()}`
}

/** A colour as the page's own colour field takes it. */
export function toOpaqueHex(color: string): string {
  const parsed = parsePanelColor(color, [])
  return parsed?.startsWith('#') ? parsed.toLowerCase() : '#000000'
}

export function describeFill(fill: ShapeFill, color: string): string {
  if (fill.type === 'image') return 'Image'
  if (!isGradientFillType(fill.type)) return formatPanelColor(color)
  return `${fill.gradientStart.toUpperCase()} → ${fill.gradientEnd.toUpperCase()}`
}
