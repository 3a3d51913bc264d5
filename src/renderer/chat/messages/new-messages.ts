/*
 * Builds the messages of a conversation and turns them into what an agent is told. A user message
 * holds its text, files and context references; an assistant message starts empty and is filled by
 * the run. The length check measures the same converted messages that agentStreamMessages yields,
 * not the stored ones.
 */
import type { AgentDriverId, ReasoningEffort } from '../../../shared/agent-drivers.ts'
import { RUN_REQUEST_LIMITS, type RunMessage } from '../../../shared/agent-tools/agent-run.ts'
import type { ContextItem } from '../../../shared/chat-context/index.ts'
import { utf8ByteLength } from '../../../shared/utf8.ts'
import { userMessageReferenceMetadata } from './context-items.ts'
import { joinTexts } from './message-parts.ts'
import type { ChatMessage, ChatMessageMetadata, ComposedMessage } from './types.ts'

/**
 * The text part comes first even when the text is empty, followed by the files. Marks override
 * reference metadata of the same name, and metadata is left out when there is none.
 */
export function createUserMessage(
  { files, text }: ComposedMessage,
  contextItems: readonly ContextItem[],
  marks: Pick<ChatMessageMetadata, 'driverId' | 'scheduledTaskContext' | 'steered'> = {},
): ChatMessage {
  const metadata = { ...userMessageReferenceMetadata(contextItems), ...marks }
  return {
    id: `user-${crypto.randomUUID()}`,
    role: 'user',
    parts: [{ type: 'text', text, state: 'done' }, ...files],
    ...(Object.keys(metadata).length > 0 && { metadata }),
  }
}

/** The place where a run will write. */
export function createRunAssistantMessage(
  { driverId, model, reasoningEffort }: RunTarget,
  startedAt?: number,
): ChatMessage {
  // Unset options are omitted instead of stored as undefined; a start time of 0 is kept.
  return {
    id: `assistant-${crypto.randomUUID()}`,
    role: 'assistant',
    parts: [],
    metadata: { driverId, ...(model && { model }), ...(reasoningEffort && { reasoningEffort }) },
    ...(startedAt !== undefined && { agentGenerationStartedAt: startedAt }),
  }
}

export interface RunTarget {
  driverId: AgentDriverId
  model?: string
  reasoningEffort?: ReasoningEffort
}

/** The conversation as the agent is told it. */
export function agentStreamMessages(messages: readonly ChatMessage[]): RunMessage[] {
  return messages.flatMap(({ metadata, parts, role }) => {
    // Reasoning counts as text here, while tools and files don't. A message without any text is
    // dropped altogether.
    const text = joinTexts(parts)
    if (!text) return []
    // The context of a scheduled task is kept in metadata, so it has to be put before the user's
    // words here.
    const context = role === 'user' && metadata?.scheduledTaskContext
    return { content: context ? `${context}\n\nCurrent user request:\n${text}` : text, role }
  })
}

/** Of what a run takes. The next message needs room, too. */
const FULL_SHARE = 0.9

/** Agents are told a whole conversation, and refuse one that is too long. */
export function isTooLongToGoOn(messages: readonly ChatMessage[]): boolean {
  const told = agentStreamMessages(messages)
  const bytes = told.reduce((sum, { content }) => sum + utf8ByteLength(content), 0)
  // Room is kept for two more messages and a tenth of the bytes: with a limit of 1000 bytes, 900
  // would pass and 901 would not.
  return told.length + 2 > RUN_REQUEST_LIMITS.messages || bytes > FULL_SHARE * RUN_REQUEST_LIMITS.historyBytes
}
