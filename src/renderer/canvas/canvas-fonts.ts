import latinExtItalic from '@fontsource-variable/inter/files/inter-latin-ext-wght-italic.woff2?url'
import latinExt from '@fontsource-variable/inter/files/inter-latin-ext-wght-normal.woff2?url'
import latinItalic from '@fontsource-variable/inter/files/inter-latin-wght-italic.woff2?url'
import latin from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?url'
import { allDefaultFontFaces, DEFAULT_THEME, type TLFontFace, type TLTheme, type TLThemes } from 'tldraw'
import { allowFonts } from '../../shared/canvas/schema.ts'
import { ValueStore } from '../base/value-store.ts'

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

// As the browser writes them: the kit looks by these texts whether a face is there already.
const LATIN =
  'U+0-FF, U+131, U+152-153, U+2BB-2BC, U+2C6, U+2DA, U+2DC, U+304, U+308, U+329, U+2000-206F' +
  ', U+20AC, U+2122, U+2191, U+2193, U+2212, U+2215, U+FEFF, U+FFFD'
const LATIN_EXT =
  'U+100-2BA, U+2BD-2C5, U+2C7-2CC, U+2CE-2D7, U+2DD-2FF, U+304, U+308, U+329, U+1D00-1DBF' +
  ', U+1E00-1E9F, U+1EF2-1EFF, U+2020, U+20A0-20AB, U+20AD-20C0, U+2113, U+2C60-2C7F' +
  ', U+A720-A7FF'

/**
 * Not simply "Inter": the window around the canvas would take it, too. Without a blank: the browser writes such a name in
 * quotes, and the kit, which looks by it whether a face is there already, would load all of them anew for each canvas.
 */
const OWN_INTER = 'CanvasInter'

const interFace = (url: string, style: 'italic' | 'normal', unicodeRange: string): TLFontFace => ({
  family: OWN_INTER,
  src: { format: 'woff2', url },
  style,
  unicodeRange,
  weight: '100 900',
})

/** Comes with the application: a text has the same size on every machine, and all its weights. */
const INTER = [
  interFace(latin, 'normal', LATIN),
  interFace(latinItalic, 'italic', LATIN),
  interFace(latinExt, 'normal', LATIN_EXT),
  interFace(latinExtItalic, 'italic', LATIN_EXT),
]

/**
 * What a text needs, and what has to be there before it is measured. The kit would write its sans in a font of its own, and
 * looks there by the name of the font alone. Of weights it only knows that some words are bold.
 */
export function canvasFontFaces(faces: readonly TLFontFace[], fontWeight = 'normal'): TLFontFace[] {
  const isBold = fontWeight === 'bold' || Number(fontWeight) > 500
  const own = faces.flatMap(face => {
    const isSameStyle = ({ style }: TLFontFace) => style === face.style
    if (face.family === 'tldraw_sans') return INTER.filter(isSameStyle)
    const bold = allDefaultFontFaces.find(
      other => other.family === face.family && other.weight === 'bold' && isSameStyle(other),
    )
    return (isBold && bold) || face
  })
  return [...new Set(own)]
}

/** The blue of the application's palette on paper (`theme.css`), which the kit can't read from there. */
const SELECTION = { selectionFill: '#3478c833', selectionStroke: '#3478c8' }

type CanvasPalette = Partial<TLTheme['colors']['light']>

/** The kit's theme with these fonts. Both colour modes get the same colours: what is drawn looks alike in either. */
export function canvasThemes(fonts: readonly string[], palette: CanvasPalette = {}): Partial<TLThemes> {
  const { black, ...light } = DEFAULT_THEME.colors.light
  const colors = {
    ...light,
    ...SELECTION,
    // The kit's black highlighter is yellow.
    black: { ...black, fill: '#000000', highlightP3: '#000000', highlightSrgb: '#000000', solid: '#000000' },
    ...palette,
  }
  return {
    default: {
      ...DEFAULT_THEME,
      colors: { dark: colors, light: colors },
      fonts: {
        ...DEFAULT_THEME.fonts,
        ...Object.fromEntries(
          fonts.map(name => [name, { fontFamily: `${JSON.stringify(name)}, sans-serif` }]),
        ),
        sans: { faces: INTER, fontFamily: `'${OWN_INTER}', 'Inter', sans-serif` },
      },
    },
  }
}
