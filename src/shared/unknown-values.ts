/** Looks at what came from a file, an agent or a page. */

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Its members, or none of something that has none. */
export const membersOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

/** A text without the blanks around it, or an empty one in place of anything else. */
export const trimmedText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
