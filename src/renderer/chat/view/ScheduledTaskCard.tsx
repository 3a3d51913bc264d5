/*
 * Shows what the agent has scheduled as a card that opens the task, with buttons below it to undo
 * or view it. The card and the detail button send the same window event with the task's id, and
 * whoever listens does the opening. Whether a task is undone is kept in the schedule store and not
 * in the component, so the buttons follow it through a subscription.
 */
import { CalendarClockIcon } from 'lucide-react'
import { createContext, type MouseEvent, useContext, useState, useSyncExternalStore } from 'react'
import { sendWindowEvent } from '../../base/window-events.ts'
import { Button } from '../../controls/button.tsx'
import { toast } from '../../controls/toast.tsx'
import {
  isScheduledTaskUndone,
  markScheduledTaskUndone,
  removeScheduledTask,
  subscribeScheduledTaskUndo,
} from '../../tools/schedules/schedule-store.ts'
import { getWorkspace } from '../../workspace/workspace-store.ts'
import type { ScheduleReceipt } from './activity/schedule-receipt.ts'

/** The chat of a scheduled task is that task: it needs no card about it. */
export const HidesScheduleCards = createContext(false)

/** Work that the agent has scheduled, and the way back. */
export function ScheduledTaskCard({ receipt }: { receipt: ScheduleReceipt }) {
  const { id, instructions, recurrence, reused, timezone, title } = receipt
  // The context read is the only hook of this component, so returning here skips no other.
  if (useContext(HidesScheduleCards)) return null
  const open = (event: MouseEvent) => {
    // An auxclick comes from any button but the main one. The middle button (1) opens the task
    // like a click; a right click (2) is left to its usual course.
    if (event.type === 'auxclick' && event.button !== 1) return
    // Without this the browser would follow the href as well, and a middle click would open it
    // elsewhere.
    event.preventDefault()
    sendWindowEvent('corvana:open-scheduled-task', { taskId: id })
  }
  return (
    <div className="chat-markdown schedule-receipt">
      <a
        aria-label={`Open scheduled task ${title}`}
        className="flex-col! items-stretch! gap-2!"
        data-agent-scheduled-task-card="true"
        data-markdown-file-link-layout="block"
        href={`#scheduled-task-${encodeURIComponent(id)}`}
        onAuxClick={open}
        onClick={open}
      >
        <span className="flex items-center gap-2">
          <CalendarClockIcon className="size-4 shrink-0" data-schedule-card-icon="" />
          <span className="truncate font-medium" data-schedule-card-title="">
            {title}
          </span>
        </span>
        <span className="grid grid-cols-[auto_1fr] gap-x-3 gap-y-1 text-sm" data-schedule-card-body="">
          <span className="text-muted-foreground" data-schedule-card-label="">
            When
          </span>
          <span data-schedule-card-value="">
            {recurrence} ({timezone})
          </span>
          {instructions && (
            <>
              <span className="text-muted-foreground" data-schedule-card-label="">
                Task
              </span>
              <span className="line-clamp-3 whitespace-pre-line" data-schedule-description="">
                {instructions}
              </span>
            </>
          )}
        </span>
      </a>
      <ScheduleReceiptActions reused={reused} taskId={id} />
    </div>
  )
}

/**
 * Undo shows only if reused is exactly false; undefined or any other value hides it. Once the task
 * is undone, that button stays as a disabled 'Undone' and the detail button goes.
 */
export function ScheduleReceiptActions({ reused, taskId }: { reused: unknown; taskId: string }) {
  // The snapshot is a boolean, so a change in the store that concerns another task doesn't draw
  // this one again.
  const isUndone = useSyncExternalStore(subscribeScheduledTaskUndo, () => isScheduledTaskUndone(taskId))
  const [isUndoing, setUndoing] = useState(false)
  const undo = async () => {
    const projectId = getWorkspace()?.projectId
    // With no workspace there is no project to remove the task from, and the click does nothing.
    if (projectId === undefined) return
    setUndoing(true)
    try {
      // The removal comes first and the mark only after it succeeded, so the button can't say
      // 'Undone' because of a removal that failed. A false from the mark is only a warning, as the
      // task itself is gone by then.
      if (!(await removeScheduledTask(projectId, taskId))) {
        toast.error('Scheduled task is unavailable in this workspace.')
      } else if (!markScheduledTaskUndone(taskId)) {
        toast.warning('Task undone, but its receipt status could not be saved.')
      }
    } catch (error) {
      console.warn('A scheduled task could not be removed.', error)
      toast.error('Could not undo scheduled task.')
    } finally {
      // Runs after success, refusal and exception alike, so a failed attempt leaves the button
      // ready for another.
      setUndoing(false)
    }
  }
  return (
    <div className="mt-1.5 flex gap-1.5">
      {reused === false && (
        <Button disabled={isUndone || isUndoing} size="sm" variant="outline" onClick={() => void undo()}>
          {isUndone ? 'Undone' : 'Undo'}
        </Button>
      )}
      {!isUndone && (
        <Button
          size="sm"
          variant="outline"
          onClick={() => sendWindowEvent('corvana:open-scheduled-task', { taskId })}
        >
          View detail
        </Button>
      )}
    </div>
  )
}
