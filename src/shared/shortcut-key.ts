const BRACKETS: Record<string, string> = { BracketLeft: '[', BracketRight: ']' }

/**
 * What a pressed key stands for in a shortcut. Keyboards for Greek, Russian and other scripts have no Latin letters, so
 * there the place of the key counts; as it does for digits, which French keyboards have only with Shift.
 */
export function shortcutKey({ code, key }: { code: string; key: string }): string {
  const [, letter, digit] = /^(?:Key([A-Z])|Digit(\d))$/.exec(code) ?? []
  if (digit) return digit
  const isLatin = key.length > 1 || /[\x20-\x7e]/.test(key)
  return (isLatin ? key : (letter ?? BRACKETS[code] ?? key)).toLowerCase()
}
