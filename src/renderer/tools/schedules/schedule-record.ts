import { z } from 'zod'
import { MODEL_ID_PATTERN, REASONING_EFFORTS } from '../../../shared/agent-drivers.ts'
import { isTimeZone } from './zoned-time.ts'

/** Work that an agent does at set times. Its form is stored on this machine, so a change of it needs a new key. */

const instant = z.iso.datetime()
const weekday = z.int().min(0).max(6)
const instructions = z.string().trim().min(1).max(20_000)

export const CUSTOM_FREQUENCIES = ['minutely', 'hourly', 'daily', 'weekly', 'monthly', 'yearly'] as const

const fields = z.object({
  id: z.uuid(),
  title: z.string().trim().min(1).max(120),
  /** What each run asks the agent. */
  instructions,
  /** How it was asked for, for the beginning of its chat. */
  schedulingRequest: z.object({ instructions, recurrence: z.string().min(1) }).optional(),
  /** The chat whose agent has made it. */
  sourceTabId: z.string().min(1).optional(),
  /** Made in the form: nothing is carried out before the agent has confirmed the timing. */
  timingReviewPending: z.boolean().optional(),
  /** The agent has asked about the timing, and waits. */
  timingReviewStartedAt: instant.optional(),
  /** A better title is on its way. It counts only while this stays the same. */
  pendingTitleGenerationId: z.uuid().optional(),
  repeat: z.enum(['once', 'interval', 'daily', 'weekdays', 'weekly', 'custom']),
  date: z.iso.date().optional(),
  /** A one-time task has run. */
  completedAt: instant.optional(),
  intervalMinutes: z.int().min(1).max(10_080),
  intervalUnit: z.enum(['minutes', 'hours']).optional(),
  time: z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/),
  weekday,
  customWeekdays: z.array(weekday).min(1).max(7),
  customFrequency: z.enum(CUSTOM_FREQUENCIES).optional(),
  customInterval: z.int().min(1).max(99).optional(),
  customMonth: z.int().min(1).max(12).optional(),
  customMonthDay: z.int().min(1).max(31).optional(),
  timezone: z.string().min(1).max(100).refine(isTimeZone),
  runOnComputer: z.boolean(),
  notifications: z.enum(['all', 'important', 'off']),
  newChatEachRun: z.boolean(),
  /** Empty: the agent's own default. */
  model: z
    .string()
    .max(128)
    .refine(model => model === '' || MODEL_ID_PATTERN.test(model)),
  effort: z.enum(REASONING_EFFORTS),
  enabled: z.boolean(),
  createdAt: instant,
  /** Its creation was talked about in a chat. */
  creationAcknowledgedAt: instant.optional(),
  lastRunAt: instant.optional(),
  /** The chat of the last run. */
  lastTabId: z.string().min(1).optional(),
  nextRunAt: instant,
  lastError: z.string().optional(),
})

export const SCHEDULED_TASK_SCHEMA = fields.refine(({ date, repeat }) => repeat !== 'once' || date, {
  message: 'One-time tasks require a calendar date',
  path: ['date'],
})
export type ScheduledTaskRecord = z.infer<typeof SCHEDULED_TASK_SCHEMA>
