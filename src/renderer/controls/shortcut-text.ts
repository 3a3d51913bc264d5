import { isMac } from './is-mac.ts'

const NAMES: Record<string, string> = isMac ? { Mod: '⌘', Shift: '⇧' } : { Mod: 'Ctrl' }

/** What is printed on the key of this machine. */
export const shownKeyName = (key: string): string => NAMES[key] ?? key

/** How every menu writes a shortcut: "Ctrl Shift A", on a Mac "⌘ ⇧ A". */
export const shortcutText = (...keys: string[]): string => keys.map(shownKeyName).join(' ')
