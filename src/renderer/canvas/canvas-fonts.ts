import { DEFAULT_THEME, type TLTheme, type TLThemes } from 'tldraw'
import { allowFonts } from '../../shared/canvas/schema.ts'
import { ValueStore } from '../controls/value-store.ts'

/**
 * The fonts that texts on canvases can have, beside the kit's own four. The kit takes away every font that the theme of
 * any canvas lacks, so all canvases share one list, and it only grows.
 */
export const canvasFonts = new ValueStore<readonly string[]>([])

export function addCanvasFonts(names: readonly string[]): void {
  allowFonts(names)
  const known = canvasFonts.get()
  const added = names.filter(name => !known.includes(name) && !Object.hasOwn(DEFAULT_THEME.fonts, name))
  if (added.length > 0) canvasFonts.set([...known, ...new Set(added)])
}

type CanvasPalette = Partial<TLTheme['colors']['light']>

/** The kit's theme with these fonts. Both colour modes get the same colours: what is drawn looks alike in either. */
export function canvasThemes(fonts: readonly string[], palette: CanvasPalette = {}): Partial<TLThemes> {
  const { black, ...light } = DEFAULT_THEME.colors.light
  const colors = { ...light, black: { ...black, fill: '#000000', solid: '#000000' }, ...palette }
  return {
    default: {
      ...DEFAULT_THEME,
      colors: { dark: colors, light: colors },
      fonts: {
        ...DEFAULT_THEME.fonts,
        ...Object.fromEntries(
          fonts.map(name => [name, { fontFamily: `${JSON.stringify(name)}, sans-serif` }]),
        ),
        sans: { ...DEFAULT_THEME.fonts.sans, fontFamily: "'Inter', sans-serif" },
      },
    },
  }
}
