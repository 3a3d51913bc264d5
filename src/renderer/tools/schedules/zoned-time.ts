/** Wall clocks of the world. Everything here is pure. */

export interface ZonedDateParts {
  year: number
  /** 1 to 12. */
  month: number
  day: number
  hour: number
  minute: number
}

const formats = new Map<string, Intl.DateTimeFormat>()

function formatOf(timeZone: string): Intl.DateTimeFormat {
  let format = formats.get(timeZone)
  if (!format) {
    format = new Intl.DateTimeFormat('en-US', {
      day: 'numeric',
      hour: 'numeric',
      // Without it midnight reads 24.
      hourCycle: 'h23',
      minute: 'numeric',
      month: 'numeric',
      timeZone,
      year: 'numeric',
    })
    formats.set(timeZone, format)
  }
  return format
}

export function isTimeZone(name: string): boolean {
  try {
    formatOf(name)
    return true
  } catch {
    return false
  }
}

export function localTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'
}

export function zonedDateParts(instant: Date, timeZone: string): ZonedDateParts {
  const parts = formatOf(timeZone).formatToParts(instant)
  const read = (type: Intl.DateTimeFormatPartTypes) => Number(parts.find(part => part.type === type)?.value)
  return {
    day: read('day'),
    hour: read('hour'),
    minute: read('minute'),
    month: read('month'),
    year: read('year'),
  }
}

const asUtc = ({ day, hour, minute, month, year }: ZonedDateParts) =>
  Date.UTC(year, month - 1, day, hour, minute)

/** Nothing for a time that the clocks jump over. */
export function zonedTimeToInstant(wall: ZonedDateParts, timeZone: string): Date | undefined {
  const target = asUtc(wall)
  let guess = target
  for (let pass = 0; pass < 5; pass += 1) {
    const difference = target - asUtc(zonedDateParts(new Date(guess), timeZone))
    if (difference === 0) return new Date(guess)
    guess += difference
  }
  return undefined
}

const DAY_MS = 24 * 60 * 60 * 1000

/** A calendar day as a count, so that days can be added and compared. */
export function dayNumber({ day, month, year }: Pick<ZonedDateParts, 'day' | 'month' | 'year'>): number {
  return Date.UTC(year, month - 1, day) / DAY_MS
}

export interface CalendarDay {
  year: number
  month: number
  day: number
  /** Sunday is 0. */
  weekday: number
}

export function calendarDay(number: number): CalendarDay {
  const date = new Date(number * DAY_MS)
  return {
    day: date.getUTCDate(),
    month: date.getUTCMonth() + 1,
    weekday: date.getUTCDay(),
    year: date.getUTCFullYear(),
  }
}
