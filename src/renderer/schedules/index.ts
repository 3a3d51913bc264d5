export { followSchedules } from './follow-schedules.ts'

/**
 * Imports the page on demand and resolves with its component alone.
 */
export const loadScheduledTasksPage = () =>
  import('./ScheduledTasksPage.tsx').then(page => page.ScheduledTasksPage)
