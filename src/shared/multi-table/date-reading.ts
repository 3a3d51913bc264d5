const DAY_ALONE = /^(?:[+-]\d{6}|\d{4})(?:-\d\d(?:-\d\d)?)?$/

/**
 * The instant of a stored date. The platform reads a day alone as midnight UTC, which is the day before
 * west of Greenwich; the user who typed it meant the day where they are.
 */
export function readDate(text: string): number | undefined {
  const trimmed = text.trim()
  const instant = DAY_ALONE.test(trimmed) ? localMidnight(trimmed) : parseDate(trimmed)
  return Number.isNaN(instant) ? undefined : instant
}

/** A number alone is none, though the platform takes 4 for a day in April 2001. */
const parseDate = (text: string) => (Number.isNaN(Number(text)) ? Date.parse(text) : Number.NaN)

/** The start of the local day that the text names. */
export function localDayStart(text: string): number | undefined {
  const instant = readDate(text)
  return instant === undefined ? undefined : new Date(instant).setHours(0, 0, 0, 0)
}

function localMidnight(day: string): number {
  const utc = new Date(day)
  // Not the constructor with three numbers, which takes the years 0 to 99 for 1900 to 1999.
  const local = new Date(2000, 0, 1)
  local.setFullYear(utc.getUTCFullYear(), utc.getUTCMonth(), utc.getUTCDate())
  return local.getTime()
}
