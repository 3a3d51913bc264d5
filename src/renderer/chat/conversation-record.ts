/*
 * Converts messages between the parts that the transcript shows and the flat records that are
 * stored. On the way out, toConversationMessage sorts parts into lists, redacts tool values and
 * joins all text into one string, with the offset at which the answer starts. On the way back,
 * partsOf splits that string at the offset and builds parts in a fixed order. The conversions for
 * storing remember their result for each object, so an unchanged message costs nothing when its
 * conversation is saved again.
 */
import {
  isSensitiveToolValue,
  SENSITIVE_OUTPUT_PLACEHOLDER,
  sanitizeToolValue,
} from '../../shared/agent-tools/redaction.ts'
import type {
  AgentConversation,
  ConversationMessage,
  ConversationToolCall,
  MessageTrajectory,
} from '../../shared/conversation.ts'
import { artifactOf, artifactToFilePart, storedFilePart } from './messages/message-files.ts'
import {
  finalTextPart,
  isArtifactFilePart,
  isBlank,
  isTextPart,
  isToolPart,
  joinTexts,
} from './messages/message-parts.ts'
import type {
  ChatMessage,
  ChatMessageMetadata,
  ChatPart,
  FilePart,
  TextPart,
  ToolPart,
} from './messages/types.ts'
import { UNFINISHED_TOOL_CALL } from './run/run-events.ts'

/** A conversation between its transcript and its file. */

/** A long conversation is saved many times, and all but its last messages are as they were. */
function remember<Input extends object, Output>(make: (input: Input) => Output): (input: Input) => Output {
  // Results are found by object identity, so a message or part that has been converted must be
  // replaced, not changed in place, or its old form is stored again. The weak keys let a result go
  // together with its message.
  const made = new WeakMap<Input, { output: Output }>()
  return input => {
    let known = made.get(input)
    if (!known) {
      // The result is wrapped so that an undefined one counts as known, too.
      known = { output: make(input) }
      made.set(input, known)
    }
    return known.output
  }
}

/** Undefined for a message that holds nothing worth keeping, such as a reply that hasn't begun. */
export const toConversationMessage = remember((message: ChatMessage): ConversationMessage | undefined => {
  const { metadata = {}, parts, role } = message
  const { content, finalTextStart } = storedText(message)
  const failure = parts.find(part => part.type === 'data-run-failure')
  const stored: ConversationMessage = { role, content }
  const keep = <Key extends 'artifacts' | 'inputFiles' | 'inputImages' | 'inputPdfs' | 'toolCalls'>(
    key: Key,
    list: NonNullable<ConversationMessage[Key]>,
  ) => {
    // An empty list leaves no key behind, which the count of keys further down relies on.
    if (list.length > 0) stored[key] = list
  }
  keep('artifacts', parts.filter(isArtifactFilePart).map(artifactOf))
  // Files that are artifacts have been kept above, so only attachments are left to be sorted by
  // media type.
  const files = parts.flatMap(part =>
    part.type === 'file' && !isArtifactFilePart(part) ? attachmentOf(part) : [],
  )
  const isImage = (file: (typeof files)[number]) => file.mediaType.startsWith('image/')
  const isPdf = (file: (typeof files)[number]) => file.mediaType === 'application/pdf'
  keep('inputImages', files.filter(isImage))
  keep('inputPdfs', files.filter(isPdf) as NonNullable<ConversationMessage['inputPdfs']>)
  keep(
    'inputFiles',
    files.filter(file => !isImage(file) && !isPdf(file)),
  )
  keep('toolCalls', parts.filter(isToolPart).map(toConversationToolCall))
  if (metadata.contextReferences?.length) stored.contextReferences = metadata.contextReferences
  if (metadata.browserSelectionReferences?.length) {
    stored.browserSelectionReferences = metadata.browserSelectionReferences
  }
  if (failure) stored.runFailure = failure.data
  // Two keys means that only role and content are there. What is set below this line, such as the
  // driver or the duration, doesn't make a message worth keeping, so anything that should must be
  // set above it.
  if (content === '' && Object.keys(stored).length === 2) return undefined

  // The final text itself isn't stored: conversationMessageMetadata gets it back from the content
  // and the offset.
  const trajectory: MessageTrajectory = {
    ...(metadata.trajectory?.durationMs !== undefined && { durationMs: metadata.trajectory.durationMs }),
    ...(finalTextStart !== undefined && { finalTextStart }),
  }
  if (Object.keys(trajectory).length > 0) stored.trajectory = trajectory
  const { driverId, model, reasoningEffort, scheduledTaskContext, steered } = metadata
  if (scheduledTaskContext !== undefined) stored.scheduledTaskContext = scheduledTaskContext
  if (steered) stored.steered = true
  if (driverId) stored.driverId = driverId
  if (model) stored.model = model
  if (reasoningEffort) stored.reasoningEffort = reasoningEffort
  return stored
})

/**
 * Messages without a stored form drop out, so positions in the result can differ from those in the
 * transcript.
 */
export function uiMessagesToConversationMessages(messages: readonly ChatMessage[]): ConversationMessage[] {
  return messages.flatMap(message => toConversationMessage(message) ?? [])
}

/** How many characters a message takes in its file. */
export const storedLength = remember((message: ConversationMessage) => JSON.stringify(message).length)

/**
 * One text holds it all: first how the agent got there, then its answer. Without the place where the answer begins,
 * thoughts would read as part of it when the conversation is opened again.
 */
function storedText(message: ChatMessage): { content: string; finalTextStart?: number } {
  const texts = message.parts.filter(isTextPart)
  // With tool calls, the final text part is the answer and all other text is the way there.
  // Without them, or without a final part, the type decides: text is the answer, reasoning the
  // way. If there is nothing to tell apart, no offset is stored.
  const final = message.parts.some(isToolPart) ? finalTextPart(message) : undefined
  if (!final && !texts.some(({ text, type }) => type === 'reasoning' && !isBlank(text))) {
    return { content: joinTexts(texts) }
  }
  const isAnswer = (part: TextPart) => (final ? part === final : part.type === 'text')
  const answer = joinTexts(texts.filter(isAnswer))
  const way = joinTexts(texts.filter(part => !isAnswer(part)))
  const content = way && answer ? `${way}\n\n${answer}` : way || answer
  // "Looking." and "Hm." before the answer "Done." give 8 + 2 + 3 + 2 + 5 = 20 characters, and 20
  // - 5 = 15 is where the answer starts. With thoughts alone the offset equals the length.
  return { content, finalTextStart: content.length - answer.length }
}

const toConversationToolCall = remember((part: ToolPart): ConversationToolCall => {
  const { errorText, input, output, state, title, toolCallId, toolName } = part
  const call: ConversationToolCall = { toolCallId, toolName }
  if (title !== undefined) call.title = title
  if (input !== undefined) {
    // A sensitive input is replaced as a whole; others are sanitized.
    call.input = isSensitiveToolValue(input) ? SENSITIVE_OUTPUT_PLACEHOLDER : sanitizeToolValue(input)
  }
  // Something has to stand for the empty result of a finished call, or it would read as one that never ended.
  if (state === 'output-available') call.output = sanitizeToolValue(output ?? null)
  if (errorText) {
    // Sanitizing may return something other than a string, but the record needs one, so a fixed
    // text stands in then.
    const text = sanitizeToolValue(errorText)
    call.errorText = typeof text === 'string' ? text : '[Unserializable tool error omitted.]'
  }
  return call
})

/** Only what lies in the project's asset store can be found again. */
function attachmentOf({ assetRef, fileName, mediaType }: FilePart) {
  // The empty list makes flatMap drop a file that lacks a reference or a name.
  return assetRef && fileName ? [{ assetRef, fileName, mediaType }] : []
}

export function conversationRecordToUiMessages({ id, messages }: AgentConversation): ChatMessage[] {
  return messages.map((message, index) => {
    const metadata = conversationMessageMetadata(message)
    // The id is built from the position, so reading the same record again gives the same ids, and
    // the index keeps them apart within it.
    return {
      id: `${id}-${message.role}-${index}`,
      role: message.role,
      parts: partsOf(message),
      ...(metadata && { metadata }),
    }
  })
}

function partsOf(message: ConversationMessage): ChatPart[] {
  const {
    artifacts = [],
    inputFiles = [],
    inputImages = [],
    inputPdfs = [],
    runFailure,
    toolCalls = [],
  } = message
  const { answer, way } = readStoredText(message)
  // A blank text gives no part, so a reply of thoughts alone comes back without an empty answer.
  const text = (type: TextPart['type'], text: string): TextPart[] =>
    isBlank(text) ? [] : [{ type, text, state: 'done' }]
  // The record doesn't say where calls stood among the texts, so they all come first.
  return [
    ...toolCalls.map(toolPartOf),
    ...text('reasoning', way),
    ...text('text', answer),
    ...[...inputFiles, ...inputImages, ...inputPdfs].map(storedFilePart),
    ...artifacts.map(artifactToFilePart),
    ...(runFailure ? [{ type: 'data-run-failure' as const, data: runFailure }] : []),
  ]
}

function readStoredText({ content, role, trajectory }: ConversationMessage): { answer: string; way: string } {
  // Messages of the user, and replies without an offset, start at 0: the whole content is the
  // answer.
  const start = (role === 'assistant' && trajectory?.finalTextStart) || 0
  // An offset beyond the end can't belong to this content, so all of it is shown as the answer.
  // One equal to the length is valid and means that there is no answer. Trimming takes off the
  // blank line that storedText put between the two.
  return start > content.length
    ? { answer: content, way: '' }
    : { answer: content.slice(start), way: content.slice(0, start).trimEnd() }
}

function toolPartOf({
  errorText,
  input,
  output,
  title,
  toolCallId,
  toolName,
}: ConversationToolCall): ToolPart {
  const call = {
    type: 'dynamic-tool' as const,
    toolCallId,
    toolName,
    ...(title && { title }),
    input: input ?? {},
  }
  // An error wins over an output that was stored beside it.
  if (errorText) return { ...call, state: 'output-error', errorText }
  // Only a missing output means that the call never ended; the null stored for an empty result
  // passes as finished.
  if (output === undefined) return { ...call, state: 'output-error', errorText: UNFINISHED_TOOL_CALL }
  return { ...call, state: 'output-available', output }
}

export function conversationMessageMetadata(message: ConversationMessage): ChatMessageMetadata | undefined {
  // The default driver is meant for replies that name none. For a user message the stored field is
  // tested instead, so that the default isn't taken for a choice.
  const { driverId = 'codex', model, reasoningEffort, role, steered, toolCalls, trajectory } = message
  const { browserSelectionReferences, contextReferences, scheduledTaskContext } = message
  const metadata: ChatMessageMetadata = {
    ...(scheduledTaskContext !== undefined && { scheduledTaskContext }),
    ...(browserSelectionReferences?.length && { browserSelectionReferences }),
    ...(contextReferences?.length && { contextReferences }),
    ...(steered && { steered }),
  }
  // Whom it was written to, for as long as there is no answer.
  if (role === 'user' && message.driverId) metadata.driverId = driverId
  if (role === 'assistant') {
    metadata.driverId = driverId
    if (model) metadata.model = model
    if (reasoningEffort) metadata.reasoningEffort = reasoningEffort
    // Needed only where tool calls came before the answer; a reply without them gets no final text
    // here, but keeps its duration.
    const finalText = trajectory && toolCalls?.length ? readStoredText(message).answer.trim() : ''
    const durationMs = trajectory?.durationMs
    if (finalText || durationMs !== undefined) {
      metadata.trajectory = {
        ...(durationMs !== undefined && { durationMs }),
        ...(finalText && { finalText }),
      }
    }
  }
  return Object.keys(metadata).length > 0 ? metadata : undefined
}
