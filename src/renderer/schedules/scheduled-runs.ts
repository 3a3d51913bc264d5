import { type AgentDriverId, needsProgram } from '../../shared/agent-drivers.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { fallbackInstalledDriver } from '../agents/agent-choice.ts'
import { agentDirectory } from '../agents/agent-directory.ts'
import { ipc } from '../base/ipc.ts'
import { type ChatMessage, type Conversation, taskChatOf, waitForTaskChat } from '../chat/index.ts'
import { toast } from '../controls/toast.tsx'
import { createWorkspaceTab } from '../tasks/create-task.ts'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'
import { changeScheduledTask, findScheduledTask } from '../tools/schedules/schedule-store.ts'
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
    if ('isDeferred' in started) return started
    const tell = (hasBegun: boolean) => {
      if (!hasBegun) tellFailure(task)
      else if (task.notifications === 'all') toast.info(`Scheduled task started: ${task.title}`)
      return hasBegun
    }
    return { ...started, hasBegun: started.hasBegun.then(tell) }
  } catch (error) {
    tellFailure(task)
    throw error
  } finally {
    clearTimeout(timer)
  }
}

/** Once, until a start has worked: it is tried again every five minutes. */
function tellFailure(task: ScheduledTaskRecord): void {
  if (!task.lastError && task.notifications !== 'off')
    toast.error(`Scheduled task could not start: ${task.title}`)
}

const hasWords = ({ parts }: ChatMessage): boolean => parts.some(({ type }) => type !== 'data-run-failure')

/** Whether the agent says or does something in the answer that is last now. False: it has failed, or gone, before. */
function beginsAnswer({ snapshot }: Conversation): Promise<boolean> {
  const answerId = snapshot.get().messages.at(-1)?.id
  return new Promise(resolve => {
    const look = () => {
      const { messages, status } = snapshot.get()
      const answer = messages.findLast(({ id }) => id === answerId)
      const hasBegun = answer !== undefined && hasWords(answer)
      if (answer && !hasBegun && status === 'streaming') return
      stop()
      // Whoever has stopped it doesn't want it again.
      resolve(hasBegun || (answer !== undefined && status === 'idle'))
    }
    const stop = snapshot.subscribe(look)
    look()
  })
}

/** The last try's answer, when that has failed without a word. The next one takes its place: a page of failures helps nobody. */
function silentFailure(
  { snapshot }: Conversation,
  { instructions }: ScheduledTaskRecord,
): string | undefined {
  const { messages, status } = snapshot.get()
  const [request, answer] = messages.slice(-2)
  const asked = request?.parts.map(part => (part.type === 'text' ? part.text : '')).join('')
  const isIts = request?.role === 'user' && asked === instructions
  return isIts && status !== 'streaming' && answer && !hasWords(answer) ? answer.id : undefined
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
    const { id } = await createScheduledChat(projectId, task)
    tabId = id
    // The next try finds it, should this one fail.
    await changeScheduledTask(projectId, task.id, task => ({ ...task, lastTabId: id }))
    conversation = await conversationOf(projectId, tabId, signal)
  }
  signal.throwIfAborted()
  // It may have been paused, edited or deleted while its chat was woken.
  const current = findScheduledTask(projectId, task.id)
  if (!current?.enabled) return { isDeferred: true }
  const failed = silentFailure(conversation, current)
  if (failed === undefined) await submit(conversation, current, signal)
  else await submitAgain(conversation, failed)
  return { hasBegun: beginsAnswer(conversation), tabId }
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

const refusal = () => new Error('The agent did not take up the scheduled task.')

async function submitAgain(conversation: Conversation, failedId: string): Promise<void> {
  const isReady = await canWork(conversation.snapshot.get().selectedDriverId)
  if (!isReady || !(await conversation.regenerate(failedId))) throw refusal()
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
    const refused = () => reject(refusal())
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
