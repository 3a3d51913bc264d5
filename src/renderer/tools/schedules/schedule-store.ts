import { keptText, keptValue } from '../../base/kept-value.ts'
import { onWindowEvent, sendWindowEvent } from '../../base/window-events.ts'
import { SCHEDULED_TASK_SCHEMA, type ScheduledTaskRecord } from './schedule-record.ts'

/**
 * The scheduled tasks of each project. They stay on this machine: a folder that comes from somebody else brings none
 * along. All windows share them.
 */

const keptTasks = (projectId: string) =>
  keptValue<ScheduledTaskRecord[]>(
    `corvana:scheduled-tasks:v1:${projectId}`,
    stored =>
      Array.isArray(stored)
        ? stored.flatMap(value => SCHEDULED_TASK_SCHEMA.safeParse(value).data ?? [])
        : undefined,
    [],
  )

/** What can't be read is left out, and goes with the next change. */
export const readScheduledTasks = (projectId: string): ScheduledTaskRecord[] => keptTasks(projectId).read()

export function findScheduledTask(
  projectId: string | undefined,
  taskId: string | undefined,
): ScheduledTaskRecord | undefined {
  if (projectId === undefined || taskId === undefined) return undefined
  return readScheduledTasks(projectId).find(({ id }) => id === taskId)
}

/** Throws, and changes nothing, when a record is invalid or can't be stored. */
export function saveScheduledTasks(projectId: string, tasks: readonly ScheduledTaskRecord[]): void {
  const valid = tasks.map(task => SCHEDULED_TASK_SCHEMA.parse(task))
  if (!keptTasks(projectId).write(valid)) throw new Error('The scheduled tasks could not be stored.')
  sendWindowEvent('corvana:scheduled-tasks-change')
}

/** One after another, in all windows. It is held to read and write, never while an agent is waited for. */
export async function withScheduleLock<Result>(
  projectId: string,
  work: () => Result | Promise<Result>,
  signal?: AbortSignal,
): Promise<Result> {
  if (!navigator.locks) return work()
  return (await navigator.locks.request(`corvana:scheduled:${projectId}`, { signal }, work)) as Result
}

/** Changes the tasks as they are by then. Answers what is stored now. */
export function changeScheduledTasks(
  projectId: string,
  change: (tasks: ScheduledTaskRecord[]) => ScheduledTaskRecord[],
): Promise<ScheduledTaskRecord[]> {
  return withScheduleLock(projectId, () => {
    const tasks = change(readScheduledTasks(projectId))
    saveScheduledTasks(projectId, tasks)
    return tasks
  })
}

/** Nothing happens to a task that is gone. Answers it as it is stored now. */
export async function changeScheduledTask(
  projectId: string,
  taskId: string,
  change: (task: ScheduledTaskRecord) => ScheduledTaskRecord,
): Promise<ScheduledTaskRecord | undefined> {
  return withScheduleLock(projectId, () => {
    const tasks = readScheduledTasks(projectId)
    const task = tasks.find(({ id }) => id === taskId)
    const changed = task && change(task)
    if (changed && changed !== task) {
      saveScheduledTasks(
        projectId,
        tasks.map(other => (other === task ? changed : other)),
      )
    }
    return changed
  })
}

/** False: it wasn't there. */
export async function removeScheduledTask(projectId: string, taskId: string): Promise<boolean> {
  let isThere = false
  await changeScheduledTasks(projectId, tasks => {
    isThere = tasks.some(({ id }) => id === taskId)
    return tasks.filter(({ id }) => id !== taskId)
  })
  return isThere
}

/** Tells of every change, also of other windows. */
export function onScheduledTasksChange(listener: () => void): () => void {
  const stop = onWindowEvent('corvana:scheduled-tasks-change', listener)
  window.addEventListener('storage', listener)
  return () => {
    stop()
    window.removeEventListener('storage', listener)
  }
}

/** The task that the Scheduled page turns to when it is shown next. */
let pendingFocus: { projectId: string; taskId: string } | undefined

export function setPendingScheduledTaskFocus(projectId: string, taskId: string): void {
  pendingFocus = { projectId, taskId }
}

export function takePendingScheduledTaskFocus(projectId: string): string | undefined {
  if (pendingFocus?.projectId !== projectId) return undefined
  const { taskId } = pendingFocus
  pendingFocus = undefined
  return taskId
}

const keptUndone = (taskId: string) =>
  keptText(`corvana:scheduled-task-undone:v1:${taskId}`, stored => stored, '')
const undone = new Set<string>()

/** The chat that has made the task offers to take it back, and remembers that it was. */
export function isScheduledTaskUndone(taskId: string): boolean {
  return undone.has(taskId) || keptUndone(taskId).read() === '1'
}

/** False: it is known only until the page goes. */
export function markScheduledTaskUndone(taskId: string): boolean {
  undone.add(taskId)
  const isStored = keptUndone(taskId).write('1')
  sendWindowEvent('corvana:scheduled-task-undo-change')
  return isStored
}

export function subscribeScheduledTaskUndo(listener: () => void): () => void {
  const stop = onWindowEvent('corvana:scheduled-task-undo-change', listener)
  window.addEventListener('storage', listener)
  return () => {
    stop()
    window.removeEventListener('storage', listener)
  }
}
