import { getColorValue } from 'tldraw'
import {
  clampNumber,
  type FrameFillType,
  type GradientStop,
  type QuarterTurn,
  type ShapeFill,
} from '../../../shared/canvas/fill-model.ts'
import { hexToHsv, hsvToHex } from '../../controls/hsv-color.ts'

/**
 * Colours on a canvas are texts: a name of the kit's palette, `transparent`, or a CSS colour. None of these functions
 * fails; what can't be read stays as it is.
 */

/** The colours of the current theme. Some entries are plain texts, which are no colours to choose. */
export type CanvasPalette = object

/** A canvas may come from a stranger: what it calls a colour must not make the page load something. */
const PLAIN_COLOR = /^(?!.*url\()[#\w\s(),.%/+-]*$/is

export function resolveColor(palette: CanvasPalette, color: string): string {
  const entry = Object.hasOwn(palette, color) ? (palette as Record<string, unknown>)[color] : undefined
  if (typeof entry === 'object' && entry !== null) return String((entry as { solid?: string }).solid)
  return PLAIN_COLOR.test(color) ? color : 'transparent'
}

/** What the kit makes of a colour, which it would take as it stands. */
export const shadeOf: typeof getColorValue = (colors, color, shade) =>
  getColorValue(colors, PLAIN_COLOR.test(color) ? color : 'transparent', shade)

type Rgb = [red: number, green: number, blue: number]

interface ParsedColor {
  /** 0 to 1. */
  alpha: number
  rgb: Rgb
}

const HEX_COLOR = /^#(?:[\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i
const RGB_COLOR = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*(?:,\s*([\d.]+)\s*)?\)$/i

export const clampUnit = (value: number): number => clampNumber(value, 0, 1)

export function parseCssColor(text: string): ParsedColor | null {
  if (HEX_COLOR.test(text)) {
    const digits = text.length === 4 ? [...text.slice(1)].map(digit => digit + digit).join('') : text.slice(1)
    const [red, green, blue, alpha = 255] = digits.match(/../g)!.map(pair => Number.parseInt(pair, 16))
    return { alpha: alpha / 255, rgb: [red!, green!, blue!] }
  }
  const parts = RGB_COLOR.exec(text)
  if (!parts) return null
  const alpha = Number(parts[4] ?? 1)
  const channel = (index: number) => Math.min(255, Number(parts[index]))
  return { alpha: Number.isNaN(alpha) ? 1 : clampUnit(alpha), rgb: [channel(1), channel(2), channel(3)] }
}

export function isValidColorText(text: string): boolean {
  const color = text.trim().toLowerCase()
  return HEX_COLOR.test(color) || RGB_COLOR.test(color)
}

export function rgbToHex(rgb: Readonly<Rgb>): string {
  return `#${rgb.map(channel => channel.toString(16).padStart(2, '0')).join('')}`
}

/** Where the thumbs of the colour picker stand. All from 0 to 1. */
export interface PickerState {
  alpha: number
  hue: number
  /** The saturation, from left to right. */
  saturationX: number
  /** How far the colour is towards black, from top to bottom. */
  saturationY: number
}

export function colorToHsv(resolved: string): PickerState {
  const color = parseCssColor(resolved)
  // What has no colour yet begins in the middle of the reds.
  if (!color) return { alpha: resolved === 'transparent' ? 0 : 1, hue: 0, saturationX: 1, saturationY: 0.5 }
  const { brightness, hue, saturation } = hexToHsv(rgbToHex(color.rgb))
  return {
    alpha: color.alpha,
    hue: hue / 360,
    saturationX: saturation / 100,
    saturationY: 1 - brightness / 100,
  }
}

/** Without its opacity. */
export function hsvToOpaqueHex({ hue, saturationX, saturationY }: PickerState): string {
  return hsvToHex({
    brightness: (1 - saturationY) * 100,
    hue: hue * 360,
    saturation: saturationX * 100,
  })
}

export function hsvToCssColor(state: PickerState): string {
  const hex = hsvToOpaqueHex(state)
  if (state.alpha >= 0.999) return hex
  return `rgba(${parseCssColor(hex)!.rgb.join(', ')}, ${state.alpha.toFixed(2)})`
}

export function mixColors(palette: CanvasPalette, from: string, to: string, share: number): string {
  const a = parseCssColor(resolveColor(palette, from))
  const b = parseCssColor(resolveColor(palette, to))
  if (!a || !b) return from
  const mixed = a.rgb.map((channel, index) =>
    Math.round(channel + (b.rgb[index]! - channel) * clampUnit(share)),
  )
  return rgbToHex(mixed as Rgb).toUpperCase()
}

/** The colour of a gradient's stop, which keeps its opacity apart. */
export function pickerColorToStop(
  palette: CanvasPalette,
  color: string,
): Pick<GradientStop, 'color' | 'opacity'> {
  const parsed = parseCssColor(resolveColor(palette, color))
  if (!parsed) return { color, opacity: 100 }
  return { color: rgbToHex(parsed.rgb).toUpperCase(), opacity: Math.round(parsed.alpha * 100) }
}

/** The other way round: with its opacity in it. */
export function stopToPickerColor(palette: CanvasPalette, { color, opacity }: GradientStop): string {
  const parsed = parseCssColor(resolveColor(palette, color))
  if (!parsed || opacity >= 100) return color
  return `rgba(${parsed.rgb.join(', ')}, ${(opacity / 100).toFixed(2)})`
}

export function gradientStopCssColor({ color, opacity }: Pick<GradientStop, 'color' | 'opacity'>): string {
  const parsed = parseCssColor(color)
  if (!parsed) return color
  const alpha = (parsed.alpha * opacity) / 100
  const channels = parsed.rgb.join(' ')
  return alpha >= 0.999 ? `rgb(${channels})` : `rgb(${channels} / ${(alpha * 100).toFixed(2)}%)`
}

const GRADIENT_ANGLES: Partial<Record<FrameFillType, number>> = {
  'linear-diagonal': 135,
  'linear-vertical': 180,
}

export function gradientToCss(
  type: FrameFillType,
  stops: readonly GradientStop[],
  rotation: QuarterTurn = 0,
): string {
  const list = stops.map(stop => `${gradientStopCssColor(stop)} ${stop.offset}%`).join(', ')
  if (type === 'radial') return `radial-gradient(circle, ${list})`
  return `linear-gradient(${(GRADIENT_ANGLES[type] ?? 90) + rotation}deg, ${list})`
}

/** A shape's gradient, in the colours that its canvas has. */
export function fillToCss(
  { gradientRotation, gradientStops, type }: ShapeFill,
  palette: CanvasPalette,
): string {
  const stops = gradientStops.map(stop => ({ ...stop, color: resolveColor(palette, stop.color) }))
  return gradientToCss(type, stops, gradientRotation)
}

/** Black words on it can hardly be read, by the usual measure of contrast. */
export function hidesBlack(palette: CanvasPalette, color: string): boolean {
  const parsed = parseCssColor(resolveColor(palette, color))
  if (!parsed) return false
  // Paper shines through.
  const [red, green, blue] = parsed.rgb.map(channel => (1 - (1 - channel / 255) * parsed.alpha) ** 2.2)
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue! < 0.1
}

/** Which of these colours comes nearest. */
export function nearestColor(palette: CanvasPalette, color: string, names: readonly string[]): string {
  const wanted = parseCssColor(resolveColor(palette, color))
  if (!wanted || names.includes(color)) return color
  const distance = (name: string) => {
    const rgb = parseCssColor(resolveColor(palette, name))?.rgb ?? [0, 0, 0]
    return rgb.reduce((sum, channel, index) => sum + (channel - wanted.rgb[index]!) ** 2, 0)
  }
  return names.reduce((best, name) => (distance(name) < distance(best) ? name : best))
}
