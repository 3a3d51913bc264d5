import type { AgentDriverId, ReasoningEffort } from '../../shared/agent-drivers.ts'
import {
  readCodexReasoningEffort,
  readModelSelectionByDriver,
  writeCodexReasoningEffort,
  writeModelSelectionByDriver,
} from '../agents/agent-choice.ts'
import { logFailure } from '../base/log-failure.ts'
import { onWindowEvent } from '../base/window-events.ts'
import {
  changeScheduledTask,
  findScheduledTask,
  onScheduledTasksChange,
} from '../tools/schedules/schedule-store.ts'

export interface ModelChoice {
  /** None: the agent's own default. */
  model?: string
  effort: ReasoningEffort
}

/** Whose models and effort a chat uses, and changes when another one is chosen in it. */
export interface ModelChoices {
  of: (driverId: AgentDriverId) => ModelChoice
  choose: (driverId: AgentDriverId, choice: Partial<ModelChoice>) => void
  subscribe: (listener: () => void) => () => void
}

/** What the user has chosen for all chats. */
export const everybodysChoices: ModelChoices = {
  of: driverId => ({ effort: readCodexReasoningEffort(), model: readModelSelectionByDriver()[driverId] }),
  choose: (driverId, { effort, model }) => {
    if (model) writeModelSelectionByDriver({ ...readModelSelectionByDriver(), [driverId]: model })
    if (effort) writeCodexReasoningEffort(effort)
  },
  subscribe: listener => onWindowEvent('corvana:agent-model-selection-change', listener),
}

/** Codex does what is scheduled, wherever it is installed. Each task has a model and an effort of its own for it. */
export const agentOfSchedule = (projectId: string, taskId: string) =>
  ({ choices: choicesOfSchedule(projectId, taskId), driverId: 'codex', isFixed: true }) as const

function choicesOfSchedule(projectId: string, taskId: string): ModelChoices {
  const find = (driverId: AgentDriverId) =>
    driverId === 'codex' ? findScheduledTask(projectId, taskId) : undefined
  return {
    of: driverId => {
      const task = find(driverId)
      return task ? { effort: task.effort, model: task.model || undefined } : everybodysChoices.of(driverId)
    },
    choose: (driverId, choice) => {
      if (!find(driverId)) return everybodysChoices.choose(driverId, choice)
      const change = changeScheduledTask(projectId, taskId, task => ({ ...task, ...choice }))
      logFailure('The choice of a scheduled task could not be stored.', change)
    },
    subscribe: listener => {
      const stops = [onScheduledTasksChange(listener), everybodysChoices.subscribe(listener)]
      return () => {
        for (const stop of stops) stop()
      }
    },
  }
}
