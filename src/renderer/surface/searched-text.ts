/** Stands between blocks and for what isn't text, and in no text that is looked for. */
export const GAP = '\0'

/** Capitals and kinds of space don't count. It stays as long as it was, so that what is found has the same place there. */
export function searchedText(text: string): string {
  const lower = text.toLowerCase()
  return (lower.length === text.length ? lower : text).replace(/\s/g, ' ')
}
