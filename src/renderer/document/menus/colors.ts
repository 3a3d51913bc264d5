/*
 * Keeps the colours used lately and the highlight colour as stored values. Using a colour reads
 * the recent list, puts that colour in front and writes the list back; the highlight colour is
 * stored apart from it and changes only through its own function.
 */
import { keptKeys, keptText, keptValue } from '../../base/kept-value.ts'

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

const RECENT_COUNT = 5
const FIRST_HIGHLIGHT = 'yellow'

export const COLOR_STYLES = { background: 'backgroundColor', text: 'textColor' } as const

function isRecentColor(value: unknown): value is RecentColor {
  const { color, kind } = (value ?? {}) as Partial<RecentColor>
  return typeof color === 'string' && (kind === 'text' || kind === 'background')
}

/**
 * The older key holds one colour, not a list; `flat` makes a list of either, and entries of
 * another shape drop out.
 */
const recentColorsOf = (stored: unknown): RecentColor[] =>
  [stored].flat().filter(isRecentColor).slice(0, RECENT_COUNT)

const highlight = keptText<string | null>('corvana:document-highlight-color', stored => stored, null)
const RECENT_KEY = 'corvana:document-recent-colors'
const recentColors = keptValue(RECENT_KEY, recentColorsOf, [])
/** An older form of the recent ones. */
const lastColor = keptValue('corvana:document-last-used-color', recentColorsOf, [])

/**
 * The older value counts until the newer key exists. The first write carries it over, as the new
 * list is built from what is read here.
 */
export const readRecentDocumentColors = (): RecentColor[] =>
  (keptKeys(RECENT_KEY).length > 0 ? recentColors : lastColor).read()

export function rememberRecentColor(used: RecentColor): RecentColor[] {
  // Red as text and red as background are two entries.
  const others = readRecentDocumentColors().filter(
    ({ color, kind }) => color !== used.color || kind !== used.kind,
  )
  const recent = [used, ...others].slice(0, RECENT_COUNT)
  recentColors.write(recent)
  return recent
}

export const readHighlightColor = (): string | null => highlight.read()

/** Answers the colour that the highlight key uses from now on. */
export function rememberHighlightColor(color: string): string | null {
  // Taking a block's colour away chooses no highlight, so the former one stays.
  if (!color || color === 'default') return readHighlightColor()
  highlight.write(color)
  return color
}

export const highlightColor = (): string => readHighlightColor() ?? FIRST_HIGHLIGHT
