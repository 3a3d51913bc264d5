import { formatColor } from 'numfmt'

/** The colours that cells count, in their order. */
const PALETTE = [
  ...['lt1', 'dk1', 'lt2', 'dk2'],
  ...['accent1', 'accent2', 'accent3', 'accent4', 'accent5', 'accent6'],
  ...['hlink', 'folHlink'],
]

/** The colours of a workbook's theme, which most cells only name by their number. */
export function paletteOf(theme = ''): (string | undefined)[] {
  return PALETTE.map(name => {
    const start = theme.indexOf(`<a:${name}>`)
    const color =
      start === -1 ? undefined : /(?:lastClr|srgbClr val)="([0-9a-f]{6})"/i.exec(theme.slice(start))?.[1]
    return color && `#${color}`
  })
}

/** The colours that old workbooks count are those of number formats, which begin later. */
const countedColor = (index: number) =>
  index < 64 ? formatColor(`[Color ${index < 8 ? index + 1 : index - 7}]0`, 1)?.toString() : undefined

/** As CSS has it. Of a theme's colour a cell may take a lighter or darker shade. */
export function cellColor(
  { indexed, rgb = '', theme, tint = '0' }: Record<string, string | undefined> = {},
  palette: readonly (string | undefined)[],
): string | undefined {
  const base = /^(?:[0-9a-f]{2})?[0-9a-f]{6}$/i.test(rgb)
    ? `#${rgb.slice(-6)}`
    : indexed
      ? countedColor(Number(indexed))
      : palette[Number(theme)]
  const shade = Math.round(Number(tint) * 100)
  if (!base || !shade) return base
  return `color-mix(in srgb, ${shade > 0 ? 'white' : 'black'} ${Math.abs(shade)}%, ${base})`
}
