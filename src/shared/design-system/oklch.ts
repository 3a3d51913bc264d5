/**
 * Colours between `#rrggbb`, which pickers speak, and the style sheets' `oklch()`, after the published OKLab colour space
 * and its matrices that lead straight to linear sRGB.
 */

export interface RgbaColor {
  /** Each from 0 to 1. */
  red: number
  green: number
  blue: number
  alpha: number
}

export interface OklchColor {
  lightness: number
  chroma: number
  /** In degrees. */
  hue: number
  alpha?: number
}

const HEX = /^#?(?:[\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i

export function hexToRgba(text: string): RgbaColor | undefined {
  const trimmed = text.trim()
  if (!HEX.test(trimmed)) return undefined
  const digits = trimmed.replace('#', '')
  const pairs = digits.length === 3 ? [...digits].map(digit => digit + digit) : digits.match(/../g)!
  const [red = 0, green = 0, blue = 0, alpha = 1] = pairs.map(pair => Number.parseInt(pair, 16) / 255)
  return { red, green, blue, alpha }
}

const OKLCH_PATTERN =
  /^oklch\(\s*([\d.]+)(%?)\s+([\d.]+)(%?)\s+([-\d.]+)(?:deg)?(?:\s*\/\s*([\d.]+)(%?))?\s*\)$/i

export function parseOklch(text: string): OklchColor | undefined {
  const match = OKLCH_PATTERN.exec(text.trim())
  if (!match) return undefined
  const [, lightness, lightnessUnit, chroma, chromaUnit, hue, alpha, alphaUnit] = match
  const number = (digits: string | undefined, unit?: string) => Number(digits) / (unit ? 100 : 1)
  const color: OklchColor = {
    lightness: number(lightness, lightnessUnit),
    chroma: number(chroma, chromaUnit),
    hue: number(hue),
  }
  if (alpha !== undefined) color.alpha = Math.min(1, Math.max(0, number(alpha, alphaUnit)))
  return Object.values(color).some(Number.isNaN) ? undefined : color
}

/** Drops the alpha. A colour that no screen shows is cut off channel by channel. Hex text stays as it is. */
export function oklchToHex(text: string): string | undefined {
  const color = parseOklch(text)
  if (!color) return hexToRgba(text) && text
  const { chroma, hue, lightness } = color
  const angle = (hue * Math.PI) / 180
  const a = chroma * Math.cos(angle)
  const b = chroma * Math.sin(angle)
  const long = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const medium = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const short = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3
  const channels = [
    4.0767416621 * long - 3.3077115913 * medium + 0.2309699292 * short,
    -1.2684380046 * long + 2.6097574011 * medium - 0.3413193965 * short,
    -0.0041960863 * long - 0.7034186147 * medium + 1.707614701 * short,
  ]
  return `#${channels.map(hexOfLinear).join('')}`
}

function hexOfLinear(linear: number): string {
  const value = linear <= 0.0031308 ? linear * 12.92 : 1.055 * linear ** (1 / 2.4) - 0.055
  return Math.round(Math.min(1, Math.max(0, value)) * 255)
    .toString(16)
    .padStart(2, '0')
}

export function hexToOklch(text: string): string | undefined {
  const color = hexToRgba(text)
  if (!color) return undefined
  const [red, green, blue] = [color.red, color.green, color.blue].map(value =>
    value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4,
  ) as [number, number, number]
  const long = Math.cbrt(0.4122214708 * red + 0.5363325363 * green + 0.0514459929 * blue)
  const medium = Math.cbrt(0.2119034982 * red + 0.6806995451 * green + 0.1073969566 * blue)
  const short = Math.cbrt(0.0883024619 * red + 0.2817188376 * green + 0.6299787005 * blue)
  const lightness = 0.2104542553 * long + 0.793617785 * medium - 0.0040720468 * short
  const a = 1.9779984951 * long - 2.428592205 * medium + 0.4505937099 * short
  const b = 0.0259040371 * long + 0.7827717662 * medium - 0.808675766 * short
  const hue = ((Math.atan2(b, a) * 180) / Math.PI + 360) % 360
  const alpha = color.alpha < 1 ? ` / ${color.alpha.toFixed(3)}` : ''
  return `oklch(${lightness.toFixed(4)} ${Math.hypot(a, b).toFixed(4)} ${hue.toFixed(2)}${alpha})`
}
