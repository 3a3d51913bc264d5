/*
 * Computes when a schedule is due next and puts its timing into words. Schedules that repeat after
 * minutes or hours are plain arithmetic on instants. The others walk day by day through the
 * calendar of the task's own zone, ask the rules whether a day is due, and turn that day and clock
 * time into an instant. The descriptions use the same defaults as the rules, so text and due days
 * agree.
 */
import type { ScheduledTaskRecord } from './schedule-record.ts'
import { calendarDay, dayNumber, zonedDateParts, zonedTimeToInstant } from './zoned-time.ts'

/** When a scheduled task is due next, whatever zone the computer is in. */

type Timing = Pick<
  ScheduledTaskRecord,
  | 'createdAt'
  | 'customFrequency'
  | 'customInterval'
  | 'customMonth'
  | 'customMonthDay'
  | 'customWeekdays'
  | 'date'
  | 'intervalMinutes'
  | 'lastRunAt'
  | 'repeat'
  | 'time'
  | 'timezone'
  | 'weekday'
>

const MINUTE_MS = 60_000

function clockOf({ time }: Timing): { hour: number; minute: number } {
  const [hour = 0, minute = 0] = time.split(':').map(Number)
  return { hour, minute }
}

/** For tasks that repeat after a time rather than by the calendar. */
export function intervalMinutesOf(task: Timing): number | undefined {
  // Custom hourly with an interval of 3 gives 180. Undefined sends the caller to the calendar
  // instead.
  const { customFrequency, customInterval = 1, intervalMinutes, repeat } = task
  if (repeat === 'interval') return intervalMinutes
  if (repeat !== 'custom') return undefined
  if (customFrequency === 'minutely') return customInterval
  return customFrequency === 'hourly' ? 60 * customInterval : undefined
}

export function oneTimeRunAt(task: Timing, now = new Date()): Date {
  // A missing date becomes zeros here and is refused by the check below.
  const [year = 0, month = 0, day = 0] = (task.date ?? '').split('-').map(Number)
  // The round trip through a day number exposes dates that aren't in the calendar: 30 February
  // comes back as another day.
  const read = calendarDay(dayNumber({ day, month, year }))
  if (!task.date || read.day !== day || read.month !== month || read.year !== year) {
    throw new Error('A valid one-time date is required')
  }
  const instant = zonedTimeToInstant({ day, month, year, ...clockOf(task) }, task.timezone)
  // There is no instant when the clocks jump over that time. A time equal to `now` is refused as
  // well.
  if (!instant || instant <= now) {
    throw new Error('The one-time date must be in the future and exist in the selected time zone')
  }
  return instant
}

/** What was missed while nobody was there isn't made up for: it counts from now. */
export function nextScheduledRunAt(task: Timing, now = new Date()): Date {
  if (task.repeat === 'once') return oneTimeRunAt(task, now)
  const minutes = intervalMinutesOf(task)
  if (minutes !== undefined) {
    // Counts from the last run, or from the creation if there was none, so a late run shifts those
    // after it.
    const anchor = Date.parse(task.lastRunAt ?? task.createdAt)
    const period = minutes * MINUTE_MS
    // An anchor in the future counts as zero elapsed, which gives the anchor plus one period.
    const elapsed = Math.max(0, now.getTime() - anchor)
    // Created at 10:00 with 60 minutes and asked at 12:30: two full periods have passed, so the
    // third ends at 13:00. The + 1 keeps the result after `now` even when a period ends exactly
    // then.
    return new Date(anchor + (Math.floor(elapsed / period) + 1) * period)
  }
  // Both days are taken in the task's zone, since the UTC date can be a day off from the local
  // one.
  const today = dayNumber(zonedDateParts(now, task.timezone))
  const created = dayNumber(zonedDateParts(new Date(task.createdAt), task.timezone))
  // Begins with today, whose time may still lie ahead; the comparison with `now` drops it if it
  // has passed.
  for (let day = today; day <= today + spanOf(task); day += 1) {
    if (!isDueOn(task, day, created)) continue
    const instant = zonedTimeToInstant({ ...calendarDay(day), ...clockOf(task) }, task.timezone)
    // Without an instant, the clock time doesn't exist on that day, and the search goes on to the
    // next due day.
    if (instant && instant > now) return instant
  }
  throw new Error('No valid scheduled occurrence found')
}

const PERIOD_DAYS = { daily: 1, hourly: 1, minutely: 1, monthly: 31, weekly: 7, yearly: 366 }

/** How far ahead the next occurrence may lie, also when one falls into a jump of the clocks. */
function spanOf({ customFrequency = 'weekly', customInterval = 1, repeat }: Timing): number {
  // Weekly needs the full 14: today's time may have passed and the one in 7 days may fall into a
  // jump. Every 2 weeks gives 2 * 7 * 2 + 14 = 42 days.
  return repeat === 'custom' ? 2 * PERIOD_DAYS[customFrequency] * customInterval + 14 : 14
}

function isDueOn(task: Timing, day: number, created: number): boolean {
  const { weekday } = calendarDay(day)
  if (task.repeat === 'weekdays') return weekday !== 0 && weekday !== 6
  if (task.repeat === 'weekly') return weekday === task.weekday
  // Daily tasks end up here and are due on each day; one-time tasks have returned earlier.
  return task.repeat !== 'custom' || matchesCustomRule(task, day, created)
}

export function matchesCustomRule(task: Timing, day: number, created: number): boolean {
  const { customFrequency = 'weekly', customInterval = 1, customWeekdays } = task
  const passed = day - created
  // Nothing is due before the creation, and the remainders below never see a negative count.
  if (passed < 0) return false
  if (customFrequency === 'daily') return passed % customInterval === 0
  if (customFrequency === 'weekly') {
    // Weeks begin on Monday, and the first one is that of the creation.
    const week = Math.floor((passed + ((calendarDay(created).weekday + 6) % 7)) / 7)
    // Created on a Wednesday, 2 days are added to `passed`, so the next Monday, 5 days on, lies in
    // week 1 and an interval of 2 skips it.
    return week % customInterval === 0 && customWeekdays.includes(calendarDay(day).weekday)
  }
  return matchesMonthlyRule(task, day, created)
}

export function matchesMonthlyRule(task: Timing, day: number, created: number): boolean {
  const { customFrequency, customInterval = 1 } = task
  const [date, start] = [calendarDay(day), calendarDay(created)]
  // Months are counted across years: from November 2024 to February 2025 it is 12 + 2 - 11 = 3,
  // due with an interval of 3 but not of 2.
  const years = date.year - start.year
  const isInPeriod =
    customFrequency === 'yearly'
      ? years % customInterval === 0 && date.month === (task.customMonth ?? start.month)
      : customFrequency === 'monthly' && (12 * years + date.month - start.month) % customInterval === 0
  // `date.month` counts from 1 but `Date.UTC` from 0, so this names the following month, and day 0
  // steps back to the last day of the wanted one: 30 for April.
  const monthDays = new Date(Date.UTC(date.year, date.month, 0)).getUTCDate()
  // A day the month lacks moves to its last day, so a short month isn't skipped.
  return isInPeriod && date.day === Math.min(task.customMonthDay ?? start.day, monthDays)
}

/**
 * The order matters: weekday numbers, with Sunday as 0, are the index.
 */
export const WEEKDAY_NAMES = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
] as const

/**
 * Built and formatted in UTC; in a zone behind UTC, local formatting would turn 1 January into
 * December.
 */
export const MONTH_NAMES = Array.from({ length: 12 }, (_, month) =>
  new Date(Date.UTC(2024, month, 1)).toLocaleString('en-US', { month: 'long', timeZone: 'UTC' }),
)

const counted = (count: number, unit: string) => `Every ${count} ${unit}${count === 1 ? '' : 's'}`

/** Two tasks with one description have the same timing: agents and duplicates are told by it. */
export function describeSchedule(task: Timing): string {
  const { date, intervalMinutes, repeat, time, weekday } = task
  switch (repeat) {
    case 'once':
      return `Once on ${date} at ${time}`
    case 'interval':
      // The largest unit that divides evenly is used: 2880 gives "Every 2 days", 120 "Every 2
      // hours" and 90 "Every 90 minutes".
      if (intervalMinutes % 1440 === 0) return counted(intervalMinutes / 1440, 'day')
      return intervalMinutes % 60 === 0
        ? counted(intervalMinutes / 60, 'hour')
        : counted(intervalMinutes, 'minute')
    case 'daily':
      return `Daily at ${time}`
    case 'weekdays':
      return `Weekdays at ${time}`
    case 'weekly':
      return `Weekly on ${WEEKDAY_NAMES[weekday]} at ${time}`
    case 'custom':
      return describeCustomSchedule(task)
  }
}

export const FREQUENCY_UNITS = {
  daily: 'day',
  hourly: 'hour',
  minutely: 'minute',
  monthly: 'month',
  weekly: 'week',
  yearly: 'year',
} as const

export function describeCustomSchedule(task: Timing): string {
  const { createdAt, customFrequency = 'weekly', customInterval = 1, customWeekdays, time, timezone } = task
  const base = counted(customInterval, FREQUENCY_UNITS[customFrequency])
  const created = zonedDateParts(new Date(createdAt), timezone)
  // A month or day that isn't set comes from the creation date in the task's zone, as in
  // `matchesMonthlyRule`.
  const { customMonth = created.month, customMonthDay = created.day } = task
  switch (customFrequency) {
    case 'hourly':
    case 'minutely':
      return base
    case 'daily':
      return `${base} at ${time}`
    case 'weekly':
      return `${base} on ${customWeekdays.map(day => WEEKDAY_NAMES[day]).join(', ')} at ${time}`
    case 'monthly':
      return `${base} on day ${customMonthDay} at ${time}`
    case 'yearly':
      return `${base} on ${MONTH_NAMES[customMonth - 1]} ${customMonthDay} at ${time}`
  }
}
