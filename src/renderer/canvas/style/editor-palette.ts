import { DefaultColorStyle, type Editor, type TLThemeColors } from 'tldraw'

/** The colours of a canvas as it is looked at now. */
export function paletteOf(editor: Editor): TLThemeColors {
  return editor.getCurrentTheme().colors[editor.getColorMode()]
}

/** The names of all colours that the kit's own shapes can have, in the kit's order. */
export function paletteColorNames(palette: TLThemeColors): string[] {
  return DefaultColorStyle.values.filter(name => typeof palette[name] === 'object')
}
