export const APPLE_PLATFORM_PATTERN = /Mac|iPhone|iPad|iPod/

const NAMES: Record<string, string> = APPLE_PLATFORM_PATTERN.test(navigator.platform)
  ? { Mod: '⌘', Shift: '⇧' }
  : { Mod: 'Ctrl' }

/** What is printed on the key of this machine. */
export const shownKeyName = (key: string) => NAMES[key] ?? key
