/*
 * Checks the wording of a schedule and its next run side by side, with a fixed `now` and explicit
 * time zones, so the results don't depend on the computer's clock or zone.
 */
import { expect, test } from 'vitest'
import { describeSchedule, nextScheduledRunAt } from './recurrence.ts'

type Timing = Parameters<typeof describeSchedule>[0]

/**
 * The creation date is a Sunday, which decides the first week of the custom weekly case.
 */
const timing = (fields: Partial<Timing>): Timing => ({
  createdAt: '2025-03-02T10:00:00.000Z',
  customWeekdays: [1],
  intervalMinutes: 60,
  repeat: 'daily',
  time: '09:00',
  timezone: 'UTC',
  weekday: 1,
  ...fields,
})
const custom = (customFrequency: Timing['customFrequency'], fields: Partial<Timing> = {}) =>
  timing({ customFrequency, repeat: 'custom', ...fields })

// The next run lies strictly after `now`: daily at 09:00, asked at 09:00, gives the next day.
// Weeks of the two-week case count from Monday 24 February, so 3 to 9 March is skipped and 10
// March is due. Day 31 falls on 30 April, and 29 February on the 28th in 2026. In Berlin the
// missing 02:30 moves the run to 31 March, when summer time makes it 00:30 UTC. Midnight in Tokyo
// is 15:00 UTC on the day before.
test.each<[string, Timing, now: string, next: string]>([
  ['Every 1 hour', timing({ repeat: 'interval' }), '2025-03-02T12:00:00Z', '2025-03-02T13:00:00Z'],
  ['Daily at 09:00', timing({}), '2025-03-03T09:00:00Z', '2025-03-04T09:00:00Z'],
  [
    'Weekdays at 08:00',
    timing({ repeat: 'weekdays', time: '08:00' }),
    '2025-03-07T09:00:00Z',
    '2025-03-10T08:00:00Z',
  ],
  [
    'Weekly on Wednesday at 09:00',
    timing({ customWeekdays: [1, 5], repeat: 'weekly', weekday: 3 }),
    '2025-03-03T00:00:00Z',
    '2025-03-05T09:00:00Z',
  ],
  [
    'Every 2 weeks on Monday, Wednesday at 09:00',
    custom('weekly', { customInterval: 2, customWeekdays: [1, 3] }),
    '2025-03-02T12:00:00Z', // a Sunday: its week is the first one
    '2025-03-10T09:00:00Z',
  ],
  [
    'Every 1 month on day 31 at 09:00',
    custom('monthly', { customMonthDay: 31 }),
    '2025-04-01T00:00:00Z',
    '2025-04-30T09:00:00Z',
  ],
  [
    'Every 1 year on February 29 at 09:00',
    custom('yearly', { customMonth: 2, customMonthDay: 29 }),
    '2026-01-01T00:00:00Z',
    '2026-02-28T09:00:00Z',
  ],
  [
    'Daily at 02:30',
    timing({ time: '02:30', timezone: 'Europe/Berlin' }),
    '2025-03-30T00:00:00Z', // 02:30 doesn't exist on this day
    '2025-03-31T00:30:00Z',
  ],
  [
    'Once on 2025-11-02 at 00:00',
    timing({ date: '2025-11-02', repeat: 'once', time: '00:00', timezone: 'Asia/Tokyo' }),
    '2025-03-30T00:00:00Z',
    '2025-11-01T15:00:00Z',
  ],
])('%s', (description, task, now, next) => {
  expect(describeSchedule(task)).toBe(description)
  expect(nextScheduledRunAt(task, new Date(now))).toEqual(new Date(next))
})

// The first date isn't in the calendar. The second is, but its 09:00 lies a day before `now`.
test.each([
  ['2025-02-30', 'A valid one-time date is required'],
  ['2025-03-01', 'The one-time date must be in the future and exist in the selected time zone'],
])('one time, on %s: %s', (date, message) => {
  const task = timing({ date, repeat: 'once' })
  expect(() => nextScheduledRunAt(task, new Date('2025-03-02T10:00:00Z'))).toThrow(message)
})
