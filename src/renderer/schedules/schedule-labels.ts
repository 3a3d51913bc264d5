/*
 * Puts a task's state, next run and repetition into short English texts, and lists the times of
 * day on offer. The status is worked out first, since the next run is told for active tasks alone.
 * Dates are formatted in the task's time zone, which may differ from the user's.
 */
import { describeSchedule, nextScheduledRunAt } from '../tools/schedules/recurrence.ts'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'
import { dayNumber, zonedDateParts } from '../tools/schedules/zoned-time.ts'

/** How scheduled tasks are told to the user. */

export type ScheduledStatus = 'Active' | 'Completed' | 'Paused'
export const SCHEDULED_STATUS_GROUPS: readonly ScheduledStatus[] = ['Active', 'Paused', 'Completed']

export function scheduledTaskStatus({ completedAt, enabled }: ScheduledTaskRecord): ScheduledStatus {
  // Completion comes first, because a completed task may be disabled too and would otherwise read
  // as paused.
  if (completedAt) return 'Completed'
  return enabled ? 'Active' : 'Paused'
}

export function scheduledTaskToggleLabel({ completedAt, enabled }: ScheduledTaskRecord): string {
  if (completedAt) return 'Completed'
  return enabled ? 'Pause' : 'Resume'
}

/** For example "Tomorrow 8:00 AM", by the task's own clock. */
export function formatNextRunLabel(
  { nextRunAt, timezone: timeZone }: Pick<ScheduledTaskRecord, 'nextRunAt' | 'timezone'>,
  instant = new Date(nextRunAt),
  now = new Date(),
): string {
  // Counts calendar days and not spans of 24 hours: from 23:30 to 00:10 is one day, thus
  // "Tomorrow".
  const days = dayNumber(zonedDateParts(instant, timeZone)) - dayNumber(zonedDateParts(now, timeZone))
  const format = (options: Intl.DateTimeFormatOptions) =>
    instant.toLocaleString('en-US', { ...options, timeZone })
  const day = days === 0 ? 'Today' : days === 1 ? 'Tomorrow' : format({ weekday: 'short' })
  // The formatter separates the time from its half of the day by a blank that doesn't break.
  const time = format({ hour: 'numeric', minute: '2-digit' }).replace(/\s/g, ' ')
  // A weekday says nothing about a day in some weeks.
  return days > 6 ? `${format({ day: 'numeric', month: 'short' })} ${time}` : `${day} ${time}`
}

export function scheduledTaskNextRunText(task: ScheduledTaskRecord): string {
  const status = scheduledTaskStatus(task)
  if (status !== 'Active') return status
  if (!task.timingReviewPending) return formatNextRunLabel(task)
  try {
    // Until the timing is confirmed, nextRunAt may be just the moment of creation, so the first
    // regular time after creation is worked out instead.
    return formatNextRunLabel(task, nextScheduledRunAt(task, new Date(task.createdAt)))
  } catch {
    // Without a time to be found, the date and time are shown as entered, such as "2025-03-03 8:00
    // AM", or the time alone where no date is set.
    return [task.date, formatTime12h(task.time)].filter(Boolean).join(' ')
  }
}

export function scheduledTaskRepeatText(task: ScheduledTaskRecord): string {
  const { repeat } = task
  if (repeat === 'interval' || repeat === 'custom') return describeSchedule(task).split(' at ')[0]!
  return { daily: 'Daily', once: 'Once', weekdays: 'Weekdays', weekly: 'Weekly' }[repeat]
}

export function formatTime12h(time: string): string {
  const [hour = 0, minute = '00'] = [Number(time.slice(0, 2)), time.slice(3)]
  // Hours 0 and 12 both leave 0 and are shown as 12: "00:15" gives "12:15 AM" and "13:05" gives
  // "1:05 PM".
  return `${hour % 12 || 12}:${minute} ${hour < 12 ? 'AM' : 'PM'}`
}

export const SCHEDULED_TIME_OPTIONS: readonly string[] = Array.from({ length: 96 }, (_, quarter) => {
  const digits = (number: number) => String(number).padStart(2, '0')
  // Entry 37 is 9 whole hours and 1 quarter, thus "09:15".
  return `${digits(Math.floor(quarter / 4))}:${digits((quarter % 4) * 15)}`
})
