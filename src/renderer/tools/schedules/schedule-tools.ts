import { getToolDefinition, redactSensitiveText, schemaIssues } from '../../../shared/agent-tools/index.ts'
import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import { findTask } from '../../../shared/tasks/task-model.ts'
import { readCodexReasoningEffort } from '../../agents/agent-choice.ts'
import { type ToolCallOrigin, workspaceOfOrigin } from '../call-origin.ts'
import {
  type ToolExecutor,
  toolErrorWithCode,
  toolFailure,
  toolSuccess,
  untilAborted,
} from '../tool-executor.ts'
import { describeSchedule, nextScheduledRunAt } from './recurrence.ts'
import { SCHEDULED_TASK_SCHEMA, type ScheduledTaskRecord } from './schedule-record.ts'
import { readScheduledTasks, saveScheduledTasks, withScheduleLock } from './schedule-store.ts'
import { localTimeZone } from './zoned-time.ts'

/** How agents schedule work, and confirm when it is done. Nothing that is made here runs at once. */

type Schedule =
  | { type: 'interval'; minutes: number }
  | { type: 'once'; date: string; time: string }
  | { type: 'weekdays'; time: string }
  | { type: 'daily'; time: string; every?: number }
  | { type: 'weekly'; time: string; weekdays: number[]; every?: number }
  | { type: 'monthly'; time: string; day: number; every?: number }
  | { type: 'yearly'; time: string; day: number; month: number; every?: number }

export interface CreateScheduleArguments {
  instructions: string
  title?: string
  timezone?: string
  newChatEachRun?: boolean
  schedule: Schedule
}

export interface UpdateScheduleArguments {
  id: string
  expectedRecurrence: string
  expectedInstructions: string
  expectedTimezone: string
  schedule?: Schedule
  timezone?: string
}

const CANCELLED = 'Schedule creation was cancelled.'
const RUNS_WHILE_OPEN = 'Runs while Corvana is open in this workspace.'

export function createScheduleExecutor(origin: ToolCallOrigin): ToolExecutor {
  return async (toolName, args, { signal }) => {
    const definition = getToolDefinition(toolName)
    if (!definition || schemaIssues(definition.inputSchema, args).length > 0) {
      const message =
        'Invalid schedule. Supply the required recurrence and time; ask the user for missing details.'
      return toolErrorWithCode('INVALID_ARGUMENT', message)
    }
    if (signal.aborted) return toolFailure(CANCELLED)
    const work = () => {
      if (signal.aborted) return toolFailure(CANCELLED)
      if (!isScheduleOriginCurrent(origin)) {
        const message = 'The workspace or source chat changed. Start a new query before creating a schedule.'
        return toolErrorWithCode('CONFLICT', message)
      }
      return toolName === 'task_schedule_update'
        ? confirmScheduledTaskTiming(args as UpdateScheduleArguments, origin)
        : createScheduledTask(args as CreateScheduleArguments, origin)
    }
    const saved = withScheduleLock(origin.projectId, work, signal).catch((error): ToolResult => {
      if (signal.aborted) return toolFailure(CANCELLED)
      console.warn('A scheduled task could not be saved.', error)
      return toolFailure('Could not save the scheduled task.')
    })
    return untilAborted(signal, CANCELLED, saved)
  }
}

/** A chat beside a file that is only looked at has no Task of its own to be gone. */
function isScheduleOriginCurrent(origin: ToolCallOrigin): boolean {
  const { groupId, sourceTabId } = origin
  const workspace = workspaceOfOrigin(origin)
  if (!workspace) return false
  const isThere = findTask(workspace.tabs, sourceTabId) !== undefined || sourceTabId.startsWith('preview:')
  const group = workspace.groups.find(({ id }) => id === groupId)
  return isThere && (groupId === undefined || group?.tabIds.includes(sourceTabId) === true)
}

function createScheduledTask(args: CreateScheduleArguments, { projectId, sourceTabId }: ToolCallOrigin) {
  let task: ScheduledTaskRecord
  try {
    task = { ...buildScheduledTask(args), sourceTabId }
  } catch {
    const message =
      'The schedule could not be calculated. Check the time zone, recurrence, and instruction lengths. One-time dates must be in the future and exist in that time zone; ask the user for clarification if needed.'
    return toolErrorWithCode('INVALID_ARGUMENT', message)
  }
  const tasks = readScheduledTasks(projectId)
  const existing = tasks.find(other => isIdenticalScheduledTask(other, task))
  if (existing?.timingReviewPending) {
    const message = `An identical scheduled task (${existing.id}) is awaiting timing confirmation and cannot run yet. No new task was created. Ask the user to open the existing task in Scheduled and complete timing confirmation in its chat; do not claim creation succeeded or create a duplicate.`
    return toolErrorWithCode('CONFLICT', message)
  }
  if (!existing) saveScheduledTasks(projectId, [...tasks, task])
  return scheduleToolResult(existing ?? task, args, existing !== undefined)
}

/** The same work at the same times. Paused and completed tasks are somebody's decision, and never taken up again. */
export function isIdenticalScheduledTask(existing: ScheduledTaskRecord, task: ScheduledTaskRecord): boolean {
  return (
    existing.enabled &&
    existing.runOnComputer &&
    existing.instructions === task.instructions &&
    existing.timezone === task.timezone &&
    existing.newChatEachRun === task.newChatEachRun &&
    describeSchedule(existing) === describeSchedule(task)
  )
}

/** Throws when there is no such time. */
export function buildScheduledTask(args: CreateScheduleArguments, now = new Date()): ScheduledTaskRecord {
  const { newChatEachRun = false, schedule, timezone = localTimeZone() } = args
  const instructions = redactSensitiveText(args.instructions).trim()
  const [firstLine = ''] = instructions.split(/\r?\n/, 1)
  const title = redactSensitiveText(args.title ?? [...firstLine].slice(0, 80).join('')).trim()
  const createdAt = now.toISOString()
  const task = SCHEDULED_TASK_SCHEMA.parse({
    id: crypto.randomUUID(),
    title,
    instructions,
    ...timingFields(schedule),
    timezone,
    runOnComputer: true,
    notifications: 'important',
    newChatEachRun,
    model: '',
    effort: readCodexReasoningEffort(),
    enabled: true,
    createdAt,
    creationAcknowledgedAt: createdAt,
    nextRunAt: createdAt,
  })
  return {
    ...task,
    schedulingRequest: { instructions, recurrence: describeSchedule(task) },
    nextRunAt: nextScheduledRunAt(task, now).toISOString(),
  }
}

export function repeatForSchedule(schedule: Schedule): ScheduledTaskRecord['repeat'] {
  const { type } = schedule
  if (type === 'once' || type === 'interval' || type === 'weekdays') return type
  if ((schedule.every ?? 1) !== 1) return 'custom'
  if (type === 'daily') return type
  return type === 'weekly' && new Set(schedule.weekdays).size === 1 ? type : 'custom'
}

const TIMING_KEYS = [
  'repeat',
  'date',
  'time',
  'intervalMinutes',
  'intervalUnit',
  'weekday',
  'customWeekdays',
  'customFrequency',
  'customInterval',
  'customMonth',
  'customMonthDay',
] as const
type TimingFields = Pick<ScheduledTaskRecord, (typeof TIMING_KEYS)[number]>

function timingFields(schedule: Schedule): TimingFields {
  const { type } = schedule
  const intervalMinutes = type === 'interval' ? schedule.minutes : 60
  const weekdays = type === 'weekly' ? schedule.weekdays : [1]
  return {
    repeat: repeatForSchedule(schedule),
    time: type === 'interval' ? '00:00' : schedule.time,
    intervalMinutes,
    intervalUnit: intervalMinutes % 60 === 0 ? 'hours' : 'minutes',
    weekday: weekdays[0]!,
    customWeekdays: [...new Set(weekdays)].sort(),
    ...(type === 'once' && { date: schedule.date }),
    ...('every' in schedule || ['daily', 'weekly', 'monthly', 'yearly'].includes(type)
      ? {
          customFrequency: type as 'daily',
          customInterval: 'every' in schedule ? (schedule.every ?? 1) : 1,
        }
      : {}),
    ...((type === 'monthly' || type === 'yearly') && { customMonthDay: schedule.day }),
    ...(type === 'yearly' && { customMonth: schedule.month }),
  }
}

export function scheduleToolResult(
  task: ScheduledTaskRecord,
  args: { instructions: string; title?: string },
  reused: boolean,
  done = reused ? 'Existing scheduled task reused' : 'Scheduled task saved',
) {
  const { id, nextRunAt, timezone, title } = task
  const isRedacted = (text = '') => redactSensitiveText(text) !== text
  const redacted = isRedacted(args.instructions) || isRedacted(args.title)
  const warning = redacted ? ' Sensitive values were redacted before saving.' : ''
  return toolSuccess(
    { id, title, recurrence: describeSchedule(task), timezone, nextRunAt, reused, redacted },
    `${done}. ${RUNS_WHILE_OPEN}${warning}`,
  )
}

function confirmScheduledTaskTiming(args: UpdateScheduleArguments, origin: ToolCallOrigin) {
  const { projectId, sourceTabId } = origin
  const source = findTask(workspaceOfOrigin(origin)?.tabs ?? [], sourceTabId)
  if (source?.scheduledTaskId !== args.id) {
    const message = 'Only the scheduled task owning this conversation can be confirmed or updated.'
    return toolErrorWithCode('INVALID_ARGUMENT', message)
  }
  const tasks = readScheduledTasks(projectId)
  const task = tasks.find(({ id }) => id === args.id)
  const isAsExpected =
    task &&
    describeSchedule(task) === args.expectedRecurrence &&
    task.instructions === args.expectedInstructions &&
    task.timezone === args.expectedTimezone
  if (!isAsExpected) {
    const message = 'The task changed or was deleted. Ask for fresh scheduled-task context before retrying.'
    return toolErrorWithCode('CONFLICT', message)
  }
  if (task.completedAt) {
    const message = 'This task is already completed. Edit its date in Scheduled to schedule it again.'
    return toolErrorWithCode('CONFLICT', message)
  }
  try {
    const confirmed = withConfirmedTiming(task, args)
    saveScheduledTasks(
      projectId,
      tasks.map(other => (other === task ? confirmed : other)),
    )
    return scheduleToolResult(confirmed, confirmed, false, 'Scheduled task timing confirmed and saved')
  } catch {
    const message =
      'Could not confirm timing. Check the date, time and time zone; a one-time occurrence must be in the future. Ask the user if unclear.'
    return toolErrorWithCode('INVALID_ARGUMENT', message)
  }
}

function withConfirmedTiming(
  task: ScheduledTaskRecord,
  { schedule, timezone = task.timezone }: UpdateScheduleArguments,
  now = new Date(),
): ScheduledTaskRecord {
  const { timingReviewPending, timingReviewStartedAt: _, ...kept } = task
  const built = schedule && buildScheduledTask({ ...task, schedule, timezone }, now)
  const timing = built && Object.fromEntries(TIMING_KEYS.map(key => [key, built[key]]))
  const confirmed: ScheduledTaskRecord = {
    ...kept,
    ...timing,
    creationAcknowledgedAt: task.creationAcknowledgedAt ?? now.toISOString(),
    timezone,
  }
  const isNew =
    timingReviewPending ||
    timezone !== task.timezone ||
    describeSchedule(confirmed) !== describeSchedule(task)
  return isNew ? { ...confirmed, nextRunAt: nextScheduledRunAt(confirmed, now).toISOString() } : confirmed
}
