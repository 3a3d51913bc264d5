/** One blank for each run of white space, none at the ends, and at most so many characters. */
export function compactText(text: string, limit: number): string {
  let compact = ''
  let length = 0
  let isBlankDue = false
  for (const character of text) {
    if (/\s/.test(character)) {
      isBlankDue = length > 0
      continue
    }
    const added = isBlankDue ? 2 : 1
    if (length + added > limit) break
    compact += isBlankDue ? ` ${character}` : character
    length += added
    isBlankDue = false
  }
  return compact
}
