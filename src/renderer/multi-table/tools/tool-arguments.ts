/** What agents send, read by one rule each: what isn't of its kind counts as left out. */

export type Members = Record<string, unknown>

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

export function textsOf(value: unknown): string[] {
  return listOf(value).filter(entry => typeof entry === 'string')
}

export function countOf(value: unknown, otherwise: number): number {
  return typeof value === 'number' && value >= 0 ? value : otherwise
}
