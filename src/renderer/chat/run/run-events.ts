/*
 * Builds up an assistant message from run events, one event at a time, and brings it to a
 * presentable end when the run finishes, fails or is stopped. applyRunEvent is the way in: it
 * records provider retries itself, passes other events to reduceAgentRunEvent, and then clears the
 * retry fields if the event shows content. Tool events find their part by call id, while text
 * grows the last part or opens a new one. The endings share two steps, a fallback text and
 * settleMessage, and the fallback has to come first because it is appended as streaming. Returning
 * the same object means that nothing changed, and updateMessage relies on this to keep the list as
 * it is.
 */
import type { AgentRunEvent } from '../../../shared/agent-tools/agent-run.ts'
import type { RunFailure } from '../../../shared/conversation.ts'
import { artifactToFilePart } from '../messages/message-files.ts'
import {
  finalTextPart,
  isArtifactFilePart,
  isBlank,
  isTextPart,
  isToolPart,
} from '../messages/message-parts.ts'
import type { ChatMessage, ChatPart, TextPart, ToolPart } from '../messages/types.ts'
import { runFailureOf } from './run-failure.ts'

/** Folds what a run sends into the assistant message that it writes. Everything here is pure. */

export const INTERRUPTED_TOOL_CALL = 'This tool call was interrupted by a new instruction.'

/** How a turn ended before its agent did. Its open call is shown, unlike calls that failed: it may have done half. */
export interface EarlyEnd {
  /**
   * Becomes the message of the failure part that is put after half an answer.
   */
  answer: string
  /**
   * Becomes the error text of calls still open when the turn ended.
   */
  toolCall: string
}
export const STOPPED_BY_USER: EarlyEnd = {
  answer: 'You stopped this answer.',
  toolCall: 'You stopped this tool call.',
}
/** The application quit or crashed, or its project was left. */
export const CUT_OFF: EarlyEnd = {
  answer: 'This answer was cut off before it was finished.',
  toolCall: 'This tool call was cut off.',
}
export const EARLY_ENDS = [STOPPED_BY_USER, CUT_OFF]
/** Stands in the place of an answer that never began. */
export const STOPPED_BEFORE_REPLY = 'Run stopped before the Agent replied.'

/**
 * Used when a run ends with done while a call is open; an error event leaves INTERRUPTED_TOOL_CALL
 * on such calls instead.
 */
export const UNFINISHED_TOOL_CALL = 'The run ended before this tool call completed.'

/** Events that show something: the agent is heard again, so a provider retry is over. */
const CONTENT_EVENTS: ReadonlySet<AgentRunEvent['type']> = new Set([
  'text-delta',
  'reasoning-delta',
  'assistant-text-replaced',
  'tool-started',
  'tool-completed',
  'tool-failed',
  'dynamic-tool-call',
  'artifact-started',
  'artifact-ready',
  'artifact-failed',
  'error',
  'done',
])

/**
 * The clock matters for done alone, where it gives the duration; passing it in makes the result
 * repeatable.
 */
export function applyRunEvent(message: ChatMessage, event: AgentRunEvent, now = Date.now()): ChatMessage {
  if (event.type === 'provider-retry') {
    const { attempt, maxRetries, reason, retryDelayMs } = event
    return {
      ...message,
      providerRetryAttempt: attempt,
      providerRetryDelayMs: retryDelayMs,
      providerRetryMaxRetries: maxRetries,
      providerRetryReason: reason,
    }
  }
  const next = reduceAgentRunEvent(message, event, now)
  // The set decides this, not whether the message changed: artifact-started leaves the parts as
  // they are and still ends the retry display.
  return CONTENT_EVENTS.has(event.type) ? withoutProviderRetry(next) : next
}

function withoutProviderRetry(message: ChatMessage): ChatMessage {
  // The attempt number is the sign that a retry is recorded, so a message without one keeps its
  // identity.
  if (message.providerRetryAttempt === undefined) return message
  const {
    providerRetryAttempt: _attempt,
    providerRetryDelayMs: _delay,
    providerRetryMaxRetries: _most,
    providerRetryReason: _reason,
    ...rest
  } = message
  return rest
}

/** The other messages stay the same objects. */
export function updateMessage(
  messages: readonly ChatMessage[],
  id: string,
  change: (message: ChatMessage) => ChatMessage,
): readonly ChatMessage[] {
  // The message that a run writes is one of the last.
  const index = messages.findLastIndex(message => message.id === id)
  const message = messages[index]
  // For an unknown id the index is -1 and the lookup gives undefined, so the event is dropped and
  // the list stays the same.
  if (!message) return messages
  const changed = change(message)
  return changed === message ? messages : messages.with(index, changed)
}

export function applyRunEventToMessages(
  messages: readonly ChatMessage[],
  assistantMessageId: string,
  event: AgentRunEvent,
): readonly ChatMessage[] {
  return updateMessage(messages, assistantMessageId, message => applyRunEvent(message, event))
}

export function reduceAgentRunEvent(message: ChatMessage, event: AgentRunEvent, now: number): ChatMessage {
  switch (event.type) {
    case 'run-started':
    case 'turn-started':
      // The first start to arrive wins, so a later turn-started doesn't shorten the measured
      // duration.
      return message.agentGenerationStartedAt === undefined
        ? { ...message, agentGenerationStartedAt: event.startedAt }
        : message
    case 'text-delta':
      return appendText(message, 'text', event.text)
    case 'reasoning-delta':
      return appendText(message, 'reasoning', event.text)
    case 'assistant-text-replaced': {
      // Calls, files and failures stay, and the new texts go behind them: text, call becomes call,
      // new text. Replacement parts pass through appendText, so neighbours of one type are joined.
      const kept = withParts(
        message,
        message.parts.filter(part => !isTextPart(part)),
      )
      return event.parts.reduce((next, { text, type }) => appendText(next, type, text), kept)
    }
    case 'tool-started':
      return startTool(message, event)
    case 'dynamic-tool-call':
      // The request id serves as the call id, which is how a later cancellation finds this part.
      return startTool(message, {
        toolCallId: event.requestId,
        toolName: event.toolName,
        input: event.arguments,
      })
    case 'tool-completed':
      return finishTool(message, event.toolCallId, { state: 'output-available', output: event.output })
    case 'tool-failed':
      return finishTool(message, event.toolCallId, { state: 'output-error', errorText: event.errorText })
    case 'dynamic-tool-call-cancelled':
      return cancelTool(message, event.requestId, event.reason)
    case 'artifact-failed':
      return appendText(message, 'text', `\n\nMedia generation failed: ${event.errorText}`)
    case 'artifact-ready': {
      // An artifact that is announced again under the same id adds no second part.
      const isKnown = message.parts.some(part => isArtifactFilePart(part) && part.id === event.artifact.id)
      return isKnown ? message : withParts(message, [...message.parts, artifactToFilePart(event.artifact)])
    }
    case 'error':
      return failMessage(message, event.failure ?? runFailureOf(event))
    case 'done':
      // The order counts from the inside out: the fallback is added while the message is still
      // open, settling then marks it done together with the rest, and the trajectory is read from
      // the finished parts.
      return withTrajectory(
        settleMessage(
          withFallbackText(
            message,
            'The Agent finished without returning a response. Please try again.',
            isReplyOrWork,
          ),
          UNFINISHED_TOOL_CALL,
        ),
        now,
      )
    default:
      return message
  }
}

const withParts = (message: ChatMessage, parts: readonly ChatPart[]): ChatMessage => ({ ...message, parts })

/**
 * Joins a delta to the last part if that has the same type, and sets it streaming again even if it
 * was done. Otherwise a new part starts without its leading line breaks: "\n\nMedia generation
 * failed" keeps its gap after a text, but loses it after a call.
 */
function appendText(message: ChatMessage, type: TextPart['type'], text: string): ChatMessage {
  const { parts } = message
  const last = parts.at(-1)
  return withParts(
    message,
    last?.type === type
      ? parts.with(-1, { type, text: last.text + text, state: 'streaming' })
      : // The break to a text that stands in the message before.
        [...parts, { type, text: text.replace(/^\n+/, ''), state: 'streaming' }],
  )
}

function startTool(
  message: ChatMessage,
  {
    input,
    title,
    toolCallId,
    toolName,
  }: Pick<ToolPart, 'toolCallId' | 'toolName' | 'title'> & { input?: unknown },
): ChatMessage {
  const part: ToolPart = {
    type: 'dynamic-tool',
    toolCallId,
    toolName,
    ...(title !== undefined && { title }),
    input,
    state: 'input-available',
  }
  const index = toolIndex(message, toolCallId)
  // A second start with the same id replaces the part where it stands and reopens it, without its
  // earlier output or error.
  return withParts(message, index === -1 ? [...message.parts, part] : message.parts.with(index, part))
}

function toolIndex({ parts }: ChatMessage, toolCallId: string): number {
  return parts.findIndex(part => isToolPart(part) && part.toolCallId === toolCallId)
}

/** The outcome of a call that nobody has seen start changes nothing. */
function finishTool(
  message: ChatMessage,
  toolCallId: string,
  outcome: Pick<ToolPart, 'state' | 'output' | 'errorText'>,
): ChatMessage {
  const index = toolIndex(message, toolCallId)
  if (index === -1) return message
  // The earlier output and error are dropped first, so a call that failed and later completes
  // doesn't keep its old error text. Its present state isn't checked here.
  const { output: _, errorText: __, ...call } = message.parts[index] as ToolPart
  return withParts(
    message,
    message.parts.with(index, { ...call, toolName: call.toolName || 'task', ...outcome }),
  )
}

function cancelTool(message: ChatMessage, toolCallId: string, reason: string): ChatMessage {
  const part = message.parts[toolIndex(message, toolCallId)]
  // A call that already has an outcome keeps it when a cancellation arrives late.
  return part && isToolPart(part) && part.state === 'input-available'
    ? finishTool(message, toolCallId, { state: 'output-error', errorText: reason })
    : message
}

function failMessage(message: ChatMessage, failure: RunFailure): ChatMessage {
  // An earlier failure gives way to the new one, so a message carries one at most, at its end.
  const parts = message.parts.filter(part => part.type !== 'data-run-failure')
  return settleMessage(withParts(message, [...parts, { type: 'data-run-failure', data: failure }]))
}

/** Ends every part that still looks at work. The message stays the same object when nothing does. */
export function settleMessage(message: ChatMessage, openToolCalls = INTERRUPTED_TOOL_CALL): ChatMessage {
  const isOpen = (part: ChatPart) =>
    (isTextPart(part) && part.state === 'streaming') || (isToolPart(part) && part.state === 'input-available')
  if (!message.parts.some(isOpen)) return message
  return withParts(
    message,
    message.parts.map(part => {
      if (!isOpen(part)) return part
      return isTextPart(part)
        ? { ...part, state: 'done' }
        : { ...(part as ToolPart), state: 'output-error', errorText: openToolCalls }
    }),
  )
}

export function finalizeStoppedMessage(message: ChatMessage, end = STOPPED_BY_USER): ChatMessage {
  // isReply is stricter than the test used for done: a stopped run whose calls all completed but
  // that said nothing still gets the fallback text.
  const stopped = settleMessage(withFallbackText(message, STOPPED_BEFORE_REPLY, isReply), end.toolCall)
  // Looks at the message from before the fallback, which would otherwise count as a reply and be
  // marked as half an answer. A message that already shows a failure gets no second one.
  const isHalf = message.parts.some(isReply) && !message.parts.some(part => part.type === 'data-run-failure')
  const mark: ChatPart = { type: 'data-run-failure', data: { message: end.answer, details: '' } }
  return withoutProviderRetry(isHalf ? withParts(stopped, [...stopped.parts, mark]) : stopped)
}

/** What the user reads, sees or hears as an answer. Other files are only names. */
function isReply(part: ChatPart): boolean {
  // A file counts by its media type, whatever its case: image/png is a reply, application/pdf is
  // not.
  return isArtifactFilePart(part)
    ? /^(audio|image|video)\//i.test(part.mediaType)
    : part.type === 'text' && !isBlank(part.text)
}

/** Calls that failed, or that nothing ended, aren't shown. */
function isReplyOrWork(part: ChatPart): boolean {
  return isReply(part) || (isToolPart(part) && part.state === 'output-available')
}

/** A turn never ends with nothing to see. */
function withFallbackText(
  message: ChatMessage,
  emptyText: string,
  isEnough: (part: ChatPart) => boolean,
): ChatMessage {
  const { parts } = message
  if (parts.some(isEnough)) return message
  const text = parts.some(isArtifactFilePart) ? 'The Agent generated files for this turn.' : emptyText
  // The text is left streaming, so callers have to settle the message afterwards.
  return appendText(message, 'text', text)
}

function withTrajectory(message: ChatMessage, now: number): ChatMessage {
  // One call in any state is enough for a trajectory; plain answers have none.
  if (!message.parts.some(isToolPart)) return message
  const finalText = finalTextPart(message)?.text.trim()
  const startedAt = message.agentGenerationStartedAt
  // A missing or blank final text, or an unknown start, leaves its key out. The duration can't
  // fall below zero: a start of 7000 with a clock of 6000 gives 0.
  const trajectory = {
    ...(finalText && { finalText }),
    ...(startedAt !== undefined && { durationMs: Math.max(0, now - startedAt) }),
  }
  return { ...message, metadata: { ...message.metadata, trajectory } }
}
