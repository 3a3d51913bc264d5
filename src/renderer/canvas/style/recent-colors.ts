import { isValidColorText } from './color-values.ts'

const RECENT_COLORS_KEY = 'corvana:canvas-color-history'
const LIMIT = 5

/** The colours that were mixed last, on whichever canvas, newest first. */
export function readRecentColors(): string[] {
  let stored: unknown
  try {
    stored = JSON.parse(localStorage.getItem(RECENT_COLORS_KEY) ?? '[]')
  } catch {
    return []
  }
  if (!Array.isArray(stored)) return []
  return stored
    .filter(color => typeof color === 'string')
    .map(color => color.trim().toLowerCase())
    .filter(isValidColorText)
    .slice(0, LIMIT)
}

/** Answers the new list. Names are no colours that somebody has mixed. */
export function pushRecentColor(text: string): string[] {
  const color = text.trim().toLowerCase()
  const colors = readRecentColors()
  if (!isValidColorText(color)) return colors
  const next = [color, ...colors.filter(other => other !== color)].slice(0, LIMIT)
  try {
    localStorage.setItem(RECENT_COLORS_KEY, JSON.stringify(next))
  } catch {
    // They are a convenience: the colour itself was applied.
  }
  return next
}
