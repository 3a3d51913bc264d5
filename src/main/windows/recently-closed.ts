import type { RecentlyClosedTask } from '../../shared/window-records.ts'

const TITLE_LIMIT = 120

let tasks: readonly RecentlyClosedTask[] = []

/** What the History menu offers, newest first, as the workspace last told it. */
export const recentlyClosedTasks = (): readonly RecentlyClosedTask[] => tasks

export function setRecentlyClosedTasks(closed: readonly RecentlyClosedTask[]): void {
  tasks = closed.map(({ id, title }) => ({ id, title: title.trim().slice(0, TITLE_LIMIT) }))
}
