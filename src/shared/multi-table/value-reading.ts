/** Reads single values out of what people, programs and agents write. */

/** Reads a number as programs write it: "1e3", "0x1F". Blanks alone are 0. */
export function numberFromText(text: string): number | undefined {
  const number = Number(text)
  return Number.isFinite(number) ? number : undefined
}

/** A number that was written out; blanks alone are none. */
export function parseNumberText(text: string): number | undefined {
  return text.trim() === '' ? undefined : numberFromText(text)
}

export function isTruthyText(text: string): boolean {
  return text === 'true' || text === '1' || text.toLowerCase() === 'yes'
}

/** The texts of a list, trimmed, without empty ones and without repeats in another letter case. */
export function normalizeStringList(value: unknown): string[] {
  return uniqueStringsOf(textsOf(value))
}

export function uniqueStringsOf(list: readonly unknown[]): string[] {
  const texts = new Map<string, string>()
  for (const text of textsOf(list)) {
    const trimmed = text.trim()
    const key = trimmed.toLowerCase()
    if (trimmed !== '' && !texts.has(key)) texts.set(key, trimmed)
  }
  return [...texts.values()]
}

export function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter(entry => typeof entry === 'string') : []
}
