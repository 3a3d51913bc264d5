/*
 * Splits the fonts of the current theme into those installed on this machine and the rest, as
 * options for a menu.
 */
import { DefaultFontStyle, useEditor, useValue } from 'tldraw'
import { useStoreValue } from '../../base/value-store.ts'
import { fontOptionLabel, type StyleOption } from './style-options.ts'
import { systemFonts } from './system-fonts.ts'

export interface FontOptions {
  /** What every canvas has, and what this one names. */
  own: StyleOption[]
  system: StyleOption[]
}

export function useFontOptions(): FontOptions {
  const editor = useEditor()
  const families = useStoreValue(systemFonts)
  const fonts = useValue('fonts', () => editor.getCurrentTheme().fonts, [editor])
  // Built-in fonts come first, in their own order, if the theme has them. The Set keeps that first
  // place when the theme's keys repeat them.
  const known = DefaultFontStyle.values.filter(name => Object.hasOwn(fonts, name)) as string[]
  const names = [...new Set([...known, ...Object.keys(fonts)])]
  const isSystem = new Set(families)
  const options = (isWanted: boolean) =>
    names
      .filter(name => isSystem.has(name) === isWanted)
      .map(value => ({ label: fontOptionLabel(value), value }))
  return { own: options(false), system: options(true) }
}
