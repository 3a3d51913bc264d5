/*
 * Turns scheduled tasks into form drafts and back. A draft starts from defaults or from a stored
 * record without its bookkeeping fields, is checked for validity and for a one-time date that has
 * passed, and becomes a record again in recordOfDraft. That step decides whether an edit moves the
 * next run. The functions return new objects or the one they were given, and leave saving to the
 * caller.
 */
import { readCodexReasoningEffort } from '../agents/agent-choice.ts'
import { describeSchedule, nextScheduledRunAt, oneTimeRunAt } from '../tools/schedules/recurrence.ts'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'
import { localTimeZone, zonedDateParts } from '../tools/schedules/zoned-time.ts'

/** A scheduled task as it stands in its form. */
export type ScheduleDraft = Omit<
  ScheduledTaskRecord,
  | 'completedAt'
  | 'createdAt'
  | 'creationAcknowledgedAt'
  | 'id'
  | 'lastError'
  | 'lastRunAt'
  | 'lastTabId'
  | 'nextRunAt'
  | 'pendingTitleGenerationId'
  | 'schedulingRequest'
  | 'sourceTabId'
  | 'timingReviewPending'
  | 'timingReviewStartedAt'
>

/**
 * Uses the local calendar day, where toISOString would give the UTC day. Months count from 0, so 3
 * March has month 2 and gives "03".
 */
export function isoDate(date: Date): string {
  const digits = (number: number) => String(number).padStart(2, '0')
  return `${date.getFullYear()}-${digits(date.getMonth() + 1)}-${digits(date.getDate())}`
}

export function newScheduleDraft(now = new Date()): ScheduleDraft {
  return {
    title: '',
    instructions: '',
    repeat: 'daily',
    date: isoDate(now),
    intervalMinutes: 60,
    intervalUnit: 'hours',
    time: '09:00',
    weekday: now.getDay(),
    customWeekdays: [now.getDay()],
    customFrequency: 'weekly',
    customInterval: 1,
    customMonthDay: now.getDate(),
    customMonth: now.getMonth() + 1,
    timezone: localTimeZone(),
    runOnComputer: true,
    notifications: 'important',
    newChatEachRun: false,
    model: '',
    effort: readCodexReasoningEffort(),
    enabled: true,
  }
}

/**
 * Drops what the scheduler and the chats keep on the record, so that recordOfDraft can take those
 * fields from the stored record and not from the form.
 */
export function draftOfTask(task: ScheduledTaskRecord): ScheduleDraft {
  const {
    completedAt: _completed,
    createdAt,
    creationAcknowledgedAt: _acknowledged,
    id: _id,
    lastError: _error,
    lastRunAt: _run,
    lastTabId: _tab,
    nextRunAt: _next,
    pendingTitleGenerationId: _title,
    schedulingRequest: _request,
    sourceTabId: _source,
    timingReviewPending: _pending,
    timingReviewStartedAt: _started,
    ...draft
  } = task
  const { day, month } = zonedDateParts(new Date(createdAt), task.timezone)
  // The day of creation, by the task's own clock, fills in for records without a custom day or
  // month. The spread comes last, so values in the record win.
  return { customMonth: month, customMonthDay: day, ...draft }
}

const isWhole = (value: number | undefined, min: number, max: number) =>
  value !== undefined && Number.isInteger(value) && value >= min && value <= max

/**
 * A missing custom interval counts as 1, while a missing interval in minutes is invalid. Whether a
 * one-time date has passed is left to isPastOneTime.
 */
export function isScheduledTaskDraftInvalid(draft: ScheduleDraft): boolean {
  const { customInterval = 1, customWeekdays, date, instructions, intervalMinutes, repeat } = draft
  if (!instructions.trim()) return true
  if (repeat === 'once') return !date
  if (repeat === 'custom') return customWeekdays.length === 0 || !isWhole(customInterval, 1, 99)
  return repeat === 'interval' && !isWhole(intervalMinutes, 1, 10_080)
}

/** An old date may stay as it is while something else about the task is changed. */
export function needsFutureTimeCheck(draft: ScheduleDraft, stored: ScheduledTaskRecord | undefined): boolean {
  if (draft.repeat !== 'once') return false
  return (
    stored?.repeat !== 'once' ||
    stored.date !== draft.date ||
    stored.time !== draft.time ||
    stored.timezone !== draft.timezone
  )
}

export function isPastOneTime(draft: ScheduleDraft, stored: ScheduledTaskRecord | undefined): boolean {
  if (!needsFutureTimeCheck(draft, stored)) return false
  try {
    // The calculation throws when it finds no valid run, and that throw is the answer here. A
    // draft has no creation time, so the present moment is given.
    oneTimeRunAt({ ...draft, createdAt: new Date().toISOString() })
    return false
  } catch {
    return true
  }
}

export function titleOfDraft({ instructions, title }: ScheduleDraft): string {
  const [firstLine = ''] = instructions.trim().split(/\r?\n/, 1)
  // Spreading the line splits it by code points, so the cut at 80 can't halve an emoji's surrogate
  // pair.
  return title.trim() || [...firstLine].slice(0, 80).join('').trim()
}

/** The record that a form leads to. A new one is due at once: its agent confirms the timing first. */
export function recordOfDraft(
  draft: ScheduleDraft,
  { id, stored, titleMark }: { id: string; stored?: ScheduledTaskRecord; titleMark?: string },
  now = new Date(),
): ScheduledTaskRecord {
  const createdAt = stored?.createdAt ?? now.toISOString()
  // Later entries win: the form overrides the stored record, and the fields named here override
  // both.
  const record: ScheduledTaskRecord = {
    ...stored,
    ...draft,
    createdAt,
    date: draft.repeat === 'once' ? draft.date : undefined,
    id,
    instructions: draft.instructions.trim(),
    nextRunAt: stored?.nextRunAt ?? createdAt,
    pendingTitleGenerationId: titleMark,
    runOnComputer: true,
    title: titleOfDraft(draft),
  }
  const requested = stored ?? record
  // An existing request is kept. An older task without one gets it from the stored record, so it
  // tells the schedule as it was before this edit.
  record.schedulingRequest ??= {
    instructions: requested.instructions,
    recurrence: describeSchedule(requested),
  }
  if (!stored) return { ...record, nextRunAt: createdAt, timingReviewPending: true }
  const isSameTime =
    describeSchedule(stored) === describeSchedule(record) && stored.timezone === record.timezone
  // Editing only the instructions, say, keeps the next run where it was, even if it is already
  // due.
  if (isSameTime) return record
  const timed: ScheduledTaskRecord = {
    ...record,
    completedAt: undefined,
    enabled: record.enabled || stored.completedAt !== undefined,
    nextRunAt: nextScheduledRunAt(record, now).toISOString(),
  }
  // A first talk about the timing that hasn't started yet keeps its due time. Otherwise a new
  // daily task moved to 09:00 would wait for 09:00 before its agent confirmed anything.
  const isUnasked = record.timingReviewPending && !record.timingReviewStartedAt
  return isUnasked ? { ...timed, nextRunAt: stored.nextRunAt } : timed
}

export function toggledTask(task: ScheduledTaskRecord, now = new Date()): ScheduledTaskRecord {
  if (task.completedAt) return task
  if (task.enabled) return { ...task, enabled: false }
  // Counting from now skips the times missed during the pause. A task whose timing is still to be
  // confirmed is due at once instead.
  const nextRunAt = task.timingReviewPending ? now : nextScheduledRunAt(task, now)
  return { ...task, enabled: true, nextRunAt: nextRunAt.toISOString() }
}
