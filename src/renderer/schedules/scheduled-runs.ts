import { type AgentDriverId, needsProgram } from '../../shared/agent-drivers.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { fallbackInstalledDriver } from '../agents/agent-choice.ts'
import { agentDirectory } from '../agents/agent-directory.ts'
import { ipc } from '../base/ipc.ts'
import { type Conversation, taskChatOf, waitForTaskChat } from '../chat/index.ts'
import { toast } from '../controls/toast.tsx'
import { createWorkspaceTab } from '../tasks/create-task.ts'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'
import { findScheduledTask } from '../tools/schedules/schedule-store.ts'
import { getWorkspaceOf, wakeTasks } from '../workspace/workspace-store.ts'
import { findReusableScheduledTaskTab } from './scheduled-chats.ts'
import type { StartedTask } from './scheduler.ts'

/** For the whole way, from finding the chat to the agent's first sign. Nothing is submitted after it. */
const START_LIMIT_MS = 120_000

/** The task's chat is at work, or what the user has written there comes first. */
export function isScheduledChatBusy(projectId: string, task: ScheduledTaskRecord): boolean {
  const reused = findReusableScheduledTaskTab(task, getWorkspaceOf(projectId)?.tabs ?? [])
  const chat = reused && taskChatOf(reused.id)
  return chat !== undefined && isBusy(chat.conversation)
}

const isBusy = ({ isRunning, snapshot }: Conversation): boolean =>
  isRunning || snapshot.get().queuedMessages.some(({ isHeld }) => !isHeld)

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
  let tabId = reused?.id
  let conversation = tabId && (await conversationOf(projectId, tabId, signal))
  if (conversation && isBusy(conversation)) return { isDeferred: true }
  // What is told to an agent has its limits. The task goes on, in a chat of its own again.
  if (!tabId || !conversation || conversation.isFull) {
    tabId = (await createScheduledChat(projectId, task)).id
    conversation = await conversationOf(projectId, tabId, signal)
  }
  signal.throwIfAborted()
  // It may have been paused, edited or deleted while its chat was woken.
  const current = findScheduledTask(projectId, task.id)
  if (!current?.enabled) return { isDeferred: true }
  await submit(conversation, current, signal)
  return { tabId }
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
  return (await waitForTaskChat(tabId, signal)).conversation
}

/** Nobody looks on, so what would only fail isn't begun. */
async function canWork(driverId: AgentDriverId): Promise<boolean> {
  if (needsProgram(driverId)) return (await ipc.client.agent.checkRuntime({ driverId })).state === 'ready'
  const statuses = await ipc.client.agent.getDriverStatuses()
  return statuses.some(({ id, loggedIn }) => id === driverId && loggedIn === true)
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
      isAgentReady: () => canWork(driverId),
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
