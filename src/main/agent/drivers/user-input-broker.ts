import { randomUUID } from 'node:crypto'
import type {
  AgentRunEvent,
  UserInputResponse,
  UserInputResponseResult,
} from '../../../shared/agent-tools/agent-run.ts'
import {
  type ElicitationForm,
  type ElicitationFormCheck,
  formAnswerIssue,
  parseElicitationForm,
  type UserInputAnswer,
} from '../../../shared/agent-tools/elicitation-form.ts'

export const MAX_PENDING_USER_INPUTS = 8
export const USER_INPUT_TIMEOUT_MS = 600_000

export interface UserInputQuestion {
  runId: string
  /** The run's own flag: without it the page has no place to ask in. */
  supportsUserInput: boolean | undefined
  /** Who asks: the agent or one of its tool servers. */
  serverName: string
  message: string
  /** The form as the agent sent it, unchecked. */
  form: unknown
  /** Puts an event on the run's stream. */
  emit(event: AgentRunEvent): void
  /** Takes the answer to the agent, once. Throws when the agent is gone; the user may then answer again. */
  deliver(answer: UserInputAnswer): void | Promise<void>
}

interface PendingQuestion {
  question: UserInputQuestion
  form: ElicitationForm
  timer: NodeJS.Timeout
  /** An answer is on its way to the agent; a second one must not follow it. */
  delivering: boolean
}

const pendingByRun = new Map<string, Map<string, PendingQuestion>>()

/** Asks the user during a run. The agent always gets an answer: a question that nobody can see is cancelled. */
export function requestUserInput(question: UserInputQuestion): void {
  const { emit, runId, serverName } = question
  const pending = pendingByRun.get(runId) ?? new Map<string, PendingQuestion>()
  const check = checkQuestion(question, pending.size)
  if ('reason' in check) {
    emit({ type: 'user-input-unavailable', serverName, reason: check.reason })
    void deliverCancel(question)
    return
  }

  const requestId = randomUUID()
  const timer = setTimeout(
    () =>
      cancelQuestion(question.runId, requestId, 'Confirmation timed out. Request canceled automatically.'),
    USER_INPUT_TIMEOUT_MS,
  )
  pending.set(requestId, { question, form: check.form, timer, delivering: false })
  pendingByRun.set(runId, pending)
  emit({
    type: 'user-input-requested',
    requestId,
    serverName,
    message: question.message,
    form: check.form,
  })
}

function checkQuestion(question: UserInputQuestion, waiting: number): ElicitationFormCheck {
  if (!question.supportsUserInput) {
    return { reason: 'This conversation cannot show confirmations. Request canceled.' }
  }
  if (waiting >= MAX_PENDING_USER_INPUTS) return { reason: 'Too many pending requests. Request canceled.' }
  return parseElicitationForm(question.form)
}

export async function respondToUserInput({
  runId,
  requestId,
  answer,
}: UserInputResponse): Promise<UserInputResponseResult> {
  const pending = pendingByRun.get(runId)?.get(requestId)
  if (!pending || pending.delivering) return { accepted: false, reason: 'This request has expired.' }
  if (answer.action === 'accept') {
    const reason = formAnswerIssue(pending.form, answer.content)
    if (reason) return { accepted: false, reason }
  }
  pending.delivering = true
  try {
    await pending.question.deliver(answer)
  } catch {
    pending.delivering = false
    return { accepted: false, reason: 'Connection lost. Your response wasn’t delivered.' }
  }
  if (takeQuestion(runId, requestId)) {
    pending.question.emit({ type: 'user-input-resolved', requestId, action: answer.action })
  }
  return { accepted: true }
}

/** Ends the questions of a run. Drivers call it before `done`; the router does so for every run that is over. */
export function closeUserInputs(runId: string): void {
  for (const requestId of [...(pendingByRun.get(runId)?.keys() ?? [])]) {
    cancelQuestion(runId, requestId, 'Run ended. Request canceled.')
  }
}

function cancelQuestion(runId: string, requestId: string, reason: string): void {
  const pending = takeQuestion(runId, requestId)
  if (!pending) return
  pending.question.emit({ type: 'user-input-resolved', requestId, action: 'cancel', reason })
  if (!pending.delivering) void deliverCancel(pending.question)
}

async function deliverCancel(question: UserInputQuestion): Promise<void> {
  try {
    await question.deliver({ action: 'cancel' })
  } catch {
    // The agent is gone, and with it whatever waited for this answer.
  }
}

function takeQuestion(runId: string, requestId: string): PendingQuestion | undefined {
  const pending = pendingByRun.get(runId)
  const question = pending?.get(requestId)
  if (!pending || !question) return undefined
  clearTimeout(question.timer)
  pending.delete(requestId)
  if (pending.size === 0) pendingByRun.delete(runId)
  return question
}
