/** How numbers are typed, shown and stepped in the bars and panels of a canvas. */

/** Null for what is no number, or too small. */
export function parseNumericInput(text: string, minimum?: number): number | null {
  const trimmed = text.trim()
  const value = trimmed === '' ? Number.NaN : Number(trimmed)
  return Number.isFinite(value) && value >= (minimum ?? Number.NEGATIVE_INFINITY) ? value : null
}

export function clampOptional(value: number, minimum?: number, maximum?: number): number {
  return Math.min(maximum ?? Number.POSITIVE_INFINITY, Math.max(minimum ?? Number.NEGATIVE_INFINITY, value))
}

export const formatDecimal3 = (value: number): string => String(Number(value.toFixed(3)) || 0)

export const roundToText = (value: number): string => String(Math.round(value) || 0)

export function scrubStepForModifiers({ altKey, shiftKey }: { altKey: boolean; shiftKey: boolean }): number {
  if (shiftKey) return 10
  return altKey ? 0.1 : 1
}
