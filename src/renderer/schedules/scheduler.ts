import { logFailure } from '../base/log-failure.ts'
import { nextScheduledRunAt } from '../tools/schedules/recurrence.ts'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'
import { changeScheduledTask, readScheduledTasks } from '../tools/schedules/schedule-store.ts'

/**
 * `isDeferred`: its chat can't take it now. `hasBegun` tells whether the agent says or does something: until the network is
 * back it takes its work up, and fails without a word.
 */
export type StartedTask = { hasBegun: Promise<boolean>; tabId: string } | { isDeferred: true }

const RETRY_MS = 5 * 60 * 1000
const afterPause = () => new Date(Date.now() + RETRY_MS).toISOString()
export const START_FAILED = 'The task could not start. It will retry in five minutes.'

function isDue(task: ScheduledTaskRecord, now: number): boolean {
  const isAsked = task.timingReviewPending && task.timingReviewStartedAt !== undefined
  return (
    task.enabled && task.runOnComputer && !task.completedAt && !isAsked && Date.parse(task.nextRunAt) <= now
  )
}

const ticking = new Set<string>()
/** Their agents haven't said a word yet. */
const awaited = new Set<string>()

/**
 * Starts what is due in a project, one after another. Each start is written down before it happens: what can't be
 * written doesn't start, or an agent would do the same work again and again. What is busy waits for the next tick, and
 * isn't touched: each change has everybody look again.
 */
export async function runScheduledTasksDue(
  projectId: string,
  start: (task: ScheduledTaskRecord) => Promise<StartedTask>,
  isBusy: (task: ScheduledTaskRecord) => boolean = () => false,
): Promise<void> {
  if (ticking.has(projectId)) return
  ticking.add(projectId)
  try {
    await onlyHere(projectId, async () => {
      for (const task of readScheduledTasks(projectId)) {
        const isFree = !awaited.has(task.id) && !isBusy(task)
        if (isDue(task, Date.now()) && isFree) await startIfDue(projectId, task.id, start)
      }
    })
  } finally {
    ticking.delete(projectId)
  }
}

/** Another window that has the project open does it already. */
async function onlyHere(projectId: string, work: () => Promise<void>): Promise<void> {
  if (!navigator.locks) return work()
  await navigator.locks.request(`corvana:scheduled-tick:${projectId}`, { ifAvailable: true }, async lock => {
    if (lock) await work()
  })
}

async function startIfDue(
  projectId: string,
  taskId: string,
  start: (task: ScheduledTaskRecord) => Promise<StartedTask>,
): Promise<void> {
  const retryAt = afterPause()
  let due: ScheduledTaskRecord | undefined
  await changeScheduledTask(projectId, taskId, task => {
    if (!isDue(task, Date.now())) return task
    due = task
    return { ...task, nextRunAt: retryAt }
  })
  if (!due) return
  const { nextRunAt } = due
  /** Whoever has given it another time meanwhile is right. */
  const backInTime = (task: ScheduledTaskRecord) =>
    task.nextRunAt === retryAt ? { ...task, nextRunAt } : task

  const noteFailure = () =>
    changeScheduledTask(projectId, taskId, task => {
      const failed = { ...task, lastError: START_FAILED }
      return task.nextRunAt === retryAt ? { ...failed, nextRunAt: afterPause() } : failed
    })
  const noteRun = (tabId: string) =>
    changeScheduledTask(projectId, taskId, task => {
      const { lastError: _, ...kept } = task
      const ran = { ...kept, lastTabId: tabId }
      // It is only being talked about. Until the agent has answered it is tried again.
      if (due?.timingReviewPending) return ran
      const now = new Date()
      const lastRunAt = now.toISOString()
      if (task.repeat === 'once') {
        return backInTime({ ...ran, completedAt: lastRunAt, enabled: false, lastRunAt })
      }
      return { ...ran, lastRunAt, nextRunAt: nextScheduledRunAt({ ...ran, lastRunAt }, now).toISOString() }
    })

  let started: StartedTask
  try {
    started = await start(due)
  } catch (error) {
    console.warn('A scheduled task could not start.', error)
    await noteFailure()
    return
  }
  if ('isDeferred' in started) {
    await changeScheduledTask(projectId, taskId, backInTime)
    return
  }
  const { hasBegun, tabId } = started
  awaited.add(taskId)
  const noted = hasBegun
    .then(hasBegun => (hasBegun ? noteRun(tabId) : noteFailure()))
    .finally(() => awaited.delete(taskId))
  // The other tasks don't wait for its first word.
  logFailure('The run of a scheduled task could not be noted.', noted)
}

/** The agent has answered in the chat of a new task: the user's turn comes, and nothing is due until it is confirmed. */
export async function noteTimingReview(projectId: string, taskId: string): Promise<void> {
  const isOpen = readScheduledTasks(projectId).some(
    task => task.id === taskId && task.timingReviewPending && !task.timingReviewStartedAt,
  )
  if (!isOpen) return
  await changeScheduledTask(projectId, taskId, task =>
    task.timingReviewPending ? { ...task, timingReviewStartedAt: new Date().toISOString() } : task,
  )
}
