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

/** As CSS has it. Of a theme's colour a cell may take a lighter or darker shade. */
export function cellColor(
  color: { argb?: string; theme?: number; tint?: number } | undefined,
  palette: readonly (string | undefined)[],
): string | undefined {
  const { argb = '', theme = -1, tint = 0 } = color ?? {}
  const base = /^[0-9a-f]{8}$/i.test(argb) ? `#${argb.slice(2)}` : palette[theme]
  if (!base || !tint) return base
  return `color-mix(in srgb, ${tint > 0 ? 'white' : 'black'} ${Math.round(Math.abs(tint) * 100)}%, ${base})`
}
