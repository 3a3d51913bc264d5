/** The colours that text and blocks can have, and which of them were used lately. */

export const DOCUMENT_COLOR_NAMES = [
  'default',
  'gray',
  'brown',
  'red',
  'orange',
  'yellow',
  'green',
  'blue',
  'purple',
  'pink',
] as const

export type DocumentColor = (typeof DOCUMENT_COLOR_NAMES)[number]

export interface RecentColor {
  color: string
  kind: 'background' | 'text'
}

const KEYS = {
  highlight: 'corvana:document-highlight-color',
  /** An older form of the recent ones. */
  last: 'corvana:document-last-used-color',
  recent: 'corvana:document-recent-colors',
}
const RECENT_COUNT = 5
const FIRST_HIGHLIGHT = 'yellow'

export const COLOR_STYLES = { background: 'backgroundColor', text: 'textColor' } as const

/** The page may be forbidden to store anything; colours work all the same. */
function read(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

function write(key: string, value: string): void {
  try {
    localStorage.setItem(key, value)
  } catch {}
}

function isRecentColor(value: unknown): value is RecentColor {
  const { color, kind } = (value ?? {}) as Partial<RecentColor>
  return typeof color === 'string' && (kind === 'text' || kind === 'background')
}

export function readRecentDocumentColors(): RecentColor[] {
  try {
    const stored: unknown = JSON.parse(read(KEYS.recent) ?? read(KEYS.last) ?? '[]')
    return [stored].flat().filter(isRecentColor).slice(0, RECENT_COUNT)
  } catch {
    return []
  }
}

export function rememberRecentColor(used: RecentColor): RecentColor[] {
  const others = readRecentDocumentColors().filter(
    ({ color, kind }) => color !== used.color || kind !== used.kind,
  )
  const recent = [used, ...others].slice(0, RECENT_COUNT)
  write(KEYS.recent, JSON.stringify(recent))
  return recent
}

export const readHighlightColor = (): string | null => read(KEYS.highlight)

/** Answers the colour that the highlight key uses from now on. */
export function rememberHighlightColor(color: string): string | null {
  if (!color || color === 'default') return readHighlightColor()
  write(KEYS.highlight, color)
  return color
}

export const highlightColor = (): string => readHighlightColor() ?? FIRST_HIGHLIGHT
