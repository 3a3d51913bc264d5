/*
 * Keeps the open project's scheduled tasks going by calling one tick from several triggers: a
 * fixed interval, a change of project, a change of the stored tasks, and changes of focus or
 * visibility. It also opens a task on request and passes on that a task's chat has completed its
 * turn. The handlers read the workspace afresh, because the project can change while they are
 * registered. The returned function ends them together.
 */
import { disposeAll } from '../../shared/disposers.ts'
import { findTask } from '../../shared/tasks/task-model.ts'
import { logFailure } from '../base/log-failure.ts'
import { onWindowEvent } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'
import { archiveLeftChats } from '../tasks/archive-tasks.ts'
import { openScheduledPage } from '../tasks/show-task.ts'
import {
  findScheduledTask,
  onScheduledTasksChange,
  readScheduledTasks,
  setPendingScheduledTaskFocus,
} from '../tools/schedules/schedule-store.ts'
import { agentStatuses } from '../workspace/agent-statuses.ts'
import { getWorkspace, subscribeWorkspace } from '../workspace/workspace-store.ts'
import { extraScheduledTaskTabs } from './scheduled-chats.ts'
import { noteTimingReview, runScheduledTasksDue } from './scheduler.ts'

const TICK_MS = 30_000

/** Starts what is due in the open project for as long as it is open, whichever page is shown. */
export function followSchedules(): () => void {
  const tick = () => {
    const projectId = getWorkspace()?.projectId
    if (projectId === undefined || readScheduledTasks(projectId).length === 0) return
    const run = async () => {
      // Imported here, after the check above, so a tick in a project without tasks doesn't load
      // the code that runs them.
      const { isScheduledChatBusy, startScheduledTask } = await import('./scheduled-runs.ts')
      await runScheduledTasksDue(
        projectId,
        task => startScheduledTask(projectId, task),
        task => isScheduledChatBusy(projectId, task),
      )
    }
    logFailure('Scheduled task tick failed.', run())
  }
  const tidyUp = async () => {
    const workspace = getWorkspace()
    if (!workspace) return
    // A chat with an entry among the agent statuses counts as in use and isn't archived.
    const inUse = { ...workspace, marked: agentStatuses.get().sessions }
    await archiveLeftChats(extraScheduledTaskTabs(readScheduledTasks(workspace.projectId), inUse))
  }
  let projectId = getWorkspace()?.projectId
  let soon: ReturnType<typeof setTimeout> | undefined
  const tickSoon = () => {
    clearTimeout(soon)
    // Triggers that come close together cancel each other's timer, so they lead to one tick, after
    // the code that set them off has finished.
    soon = setTimeout(tick)
  }
  const timer = setInterval(tick, TICK_MS)
  const stops = [
    () => clearInterval(timer),
    () => clearTimeout(soon),
    subscribeWorkspace(() => {
      const now = getWorkspace()?.projectId
      // The workspace also reports changes within the same project, and those mustn't archive
      // chats or tick.
      if (now === projectId) return
      projectId = now
      logFailure('Chats of scheduled tasks could not be archived.', tidyUp())
      tickSoon()
    }),
    onScheduledTasksChange(tickSoon),
    onPage(window, 'focus', tickSoon),
    onPage(document, 'visibilitychange', tickSoon),
    onWindowEvent('corvana:open-scheduled-task', ({ taskId }) => {
      const projectId = getWorkspace()?.projectId
      if (projectId === undefined || !findScheduledTask(projectId, taskId)) {
        toast.error('Scheduled task is unavailable in this workspace.')
        return
      }
      // Set before the page opens, so that the page can find it there.
      setPendingScheduledTaskFocus(projectId, taskId)
      openScheduledPage()
    }),
    onWindowEvent('corvana:workspace-agent-session-status-change', ({ status, tabId }) => {
      const workspace = getWorkspace()
      const taskId = findTask(workspace?.tabs ?? [], tabId)?.scheduledTaskId
      // Chats that belong to no task have no task id and are passed over.
      if (status !== 'completed' || !workspace || taskId === undefined) return
      logFailure('A timing review could not be noted.', noteTimingReview(workspace.projectId, taskId))
    }),
  ]
  // The subscription tells of later changes only, so the project that is open already gets its
  // first round here.
  logFailure('Chats of scheduled tasks could not be archived.', tidyUp())
  tickSoon()
  return () => disposeAll(stops)
}

function onPage(target: Document | Window, name: string, listener: () => void): () => void {
  target.addEventListener(name, listener)
  return () => target.removeEventListener(name, listener)
}
