/** Lengths are counted in whole characters here: cutting an emoji in half would leave an unreadable sign. */

export function firstCharacters(text: string, count: number): string {
  // No character takes more than two units, so the rest of a long text needn't be split.
  return [...text.slice(0, 2 * count)].slice(0, count).join('')
}

/** Trimmed and cut; undefined when nothing is left, or when it is no text. */
export function clampText(value: unknown, length = 500): string | undefined {
  return typeof value === 'string' ? firstCharacters(value.trim(), length) || undefined : undefined
}

export function truncateWithEllipsis(text: string, length: number): string {
  return firstCharacters(text, length) === text ? text : `${firstCharacters(text, length - 1)}…`
}
