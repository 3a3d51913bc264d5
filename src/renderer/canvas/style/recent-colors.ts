import { keptValue } from '../../base/kept-value.ts'
import { isValidColorText } from './color-values.ts'

const LIMIT = 5

function colorsOf(stored: unknown): string[] | undefined {
  if (!Array.isArray(stored)) return undefined
  return stored
    .filter(color => typeof color === 'string')
    .map(color => color.trim().toLowerCase())
    .filter(isValidColorText)
    .slice(0, LIMIT)
}

const recentColors = keptValue<string[]>('corvana:canvas-color-history', colorsOf, [])

/** The colours that were mixed last, on whichever canvas, newest first. */
export const readRecentColors = (): string[] => recentColors.read()

/** Answers the new list. Names are no colours that somebody has mixed. */
export function pushRecentColor(text: string): string[] {
  const color = text.trim().toLowerCase()
  const colors = readRecentColors()
  if (!isValidColorText(color)) return colors
  const next = [color, ...colors.filter(other => other !== color)].slice(0, LIMIT)
  recentColors.write(next)
  return next
}
