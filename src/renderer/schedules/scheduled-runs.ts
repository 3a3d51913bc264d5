import { needsProgram } from '../../shared/agent-drivers.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { fallbackInstalledDriver } from '../agents/agent-choice.ts'
import { agentDirectory } from '../agents/agent-directory.ts'
import { ipc } from '../base/ipc.ts'
import { type Conversation, waitForTaskChat } from '../chat/index.ts'
import { toast } from '../controls/toast.tsx'
import { createWorkspaceTab } from '../tasks/create-task.ts'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'
import { findScheduledTask } from '../tools/schedules/schedule-store.ts'
import { getWorkspaceOf, wakeTasks } from '../workspace/workspace-store.ts'
import { findReusableScheduledTaskTab } from './scheduled-chats.ts'
import type { StartedTask } from './scheduler.ts'

/** For the whole way, from finding the chat to the agent's first sign. Nothing is submitted after it. */
const START_LIMIT_MS = 120_000

/** Runs a task that is due in its chat. The user goes on with whatever he looks at. */
export async function startScheduledTask(projectId: string, task: ScheduledTaskRecord): Promise<StartedTask> {
  const limit = new AbortController()
  const timer = setTimeout(
    () => limit.abort(new Error('The scheduled task took too long to start.')),
    START_LIMIT_MS,
  )
  try {
    const aborted = new Promise<never>((_, reject) => {
      limit.signal.addEventListener('abort', () => reject(limit.signal.reason))
    })
    // Whatever it waits for, the other tasks mustn't.
    const started = await Promise.race([start(projectId, task, limit.signal), aborted])
    if (!('isDeferred' in started) && task.notifications === 'all') {
      toast.info(`Scheduled task started: ${task.title}`)
    }
    return started
  } catch (error) {
    // Once, until a start has worked: it is tried again every five minutes.
    if (!task.lastError && task.notifications !== 'off') {
      toast.error(`Scheduled task could not start: ${task.title}`)
    }
    throw error
  } finally {
    clearTimeout(timer)
  }
}

async function start(
  projectId: string,
  task: ScheduledTaskRecord,
  signal: AbortSignal,
): Promise<StartedTask> {
  // Nobody may have looked at a chat yet.
  if (agentDirectory.snapshot.get().checking) await agentDirectory.load()
  const reused = findReusableScheduledTaskTab(task, getWorkspaceOf(projectId)?.tabs ?? [])
  let chat = reused && (await conversationOf(projectId, reused.id, signal))
  if (chat?.isBusy || chat?.isWaiting) return { isDeferred: true }
  // What is told to an agent has its limits. The task goes on, in a chat of its own again.
  if (!chat || chat.isFull) {
    const made = await createScheduledChat(projectId, task)
    chat = await conversationOf(projectId, made.id, signal)
  }
  signal.throwIfAborted()
  // It may have been paused, edited or deleted while its chat was woken.
  const current = findScheduledTask(projectId, task.id)
  if (!current?.enabled) return { isDeferred: true }
  await submit(chat.conversation, current, signal)
  return { tabId: chat.tabId }
}

export async function createScheduledChat(
  projectId: string,
  task: ScheduledTaskRecord,
  /** Sent by itself, as in any new chat. */
  agentInitialPrompt?: string,
): Promise<WorkspaceTab> {
  if (!getWorkspaceOf(projectId)) throw new Error('The project was left.')
  const tab = await createWorkspaceTab('agent', undefined, {
    activate: false,
    agentDriverId: scheduledDriver(),
    agentInitialPrompt,
    id: `agent-scheduled-${crypto.randomUUID()}`,
    scheduledTaskId: task.id,
    title: task.title,
  })
  if (!tab) throw new Error('The chat of the scheduled task could not be made.')
  return tab
}

/** The chosen model and effort are Codex's. Where only another agent is installed, that one does it in its own way. */
const scheduledDriver = () => fallbackInstalledDriver('codex', agentDirectory.snapshot.get().drivers)

async function conversationOf(projectId: string, tabId: string, signal: AbortSignal) {
  wakeTasks(projectId, [tabId])
  const { conversation } = await waitForTaskChat(tabId, signal)
  const { queuedMessages } = conversation.snapshot.get()
  return {
    conversation,
    isBusy: conversation.isRunning,
    isFull: conversation.isFull,
    // What the user has written comes first.
    isWaiting: queuedMessages.some(({ isHeld }) => !isHeld),
    tabId,
  }
}

/** Resolves with the agent's first sign: only then it has taken up the work. */
async function submit(
  conversation: Conversation,
  task: ScheduledTaskRecord,
  signal: AbortSignal,
): Promise<void> {
  const driverId = scheduledDriver()
  let stop = () => {}
  const begun = new Promise<void>((resolve, reject) => {
    const abort = () => {
      void conversation.stop()
      reject(signal.reason)
    }
    signal.addEventListener('abort', abort, { once: true })
    stop = () => signal.removeEventListener('abort', abort)
    const refused = () => reject(new Error('The agent did not take up the scheduled task.'))
    const options = {
      driverId,
      isAgentReady: async () =>
        !needsProgram(driverId) || (await ipc.client.agent.checkRuntime({ driverId })).state === 'ready',
      isQueued: false,
      model: (driverId === 'codex' && task.model) || null,
      reasoningEffort: driverId === 'codex' ? task.effort : undefined,
      watcher: { ended: refused, started: resolve },
    }
    conversation
      .submit({ files: [], text: task.instructions }, options)
      .then(isSent => isSent || refused(), reject)
  })
  await begun.finally(() => stop())
}
