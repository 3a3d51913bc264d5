/*
 * Translates the messages of one Claude run into run events, and keeps the answer's text in two
 * shapes. Segments hold it message by message, so that what the model takes back can be dropped;
 * the persisted parts hold it merged, and are rebuilt from the segments after a replacement. Text
 * usually arrives as deltas first and then again in a completed message, of which only the unseen
 * rest is emitted. Tool calls run beside this: a call is pending from its tool_use block until its
 * tool_result, or until a drain fails it.
 */
import type { SDKAssistantMessage, SDKMessage, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import type { AgentRunEvent, AssistantTextPart } from '../../../../shared/agent-tools/agent-run.ts'
import { SENSITIVE_OUTPUT_PLACEHOLDER, sanitizeToolValue } from '../../../../shared/agent-tools/redaction.ts'
import { nativeToolCall } from './native-tools.ts'

/** A stretch of the answer: a completed message, or text that still streams. */
interface Segment {
  canonical: boolean
  /**
   * A completed message goes by its uuid, streamed text by the id from `message_start`. The two
   * kinds are never compared with each other's names.
   */
  ids: string[]
  parts: AssistantTextPart[]
}

interface ContentBlock {
  type: string
  id?: string
  name?: string
  input?: unknown
  text?: string
  thinking?: string
  tool_use_id?: string
  content?: unknown
  is_error?: boolean
}

/** Turns the library's messages of one run into the run's events, and keeps the text that they add up to. */
export class ClaudeStreamAdapter {
  #segments: Segment[] = []
  #persistedParts: AssistantTextPart[] = []
  /**
   * Reasoning does not count. While this is false, the final result may still supply the answer.
   */
  #emittedText = false
  /**
   * The next part starts an entry of its own, even if it has the type of the last one.
   */
  #toolBoundary = false
  /** The model's answer that streams now. */
  #streamingId = ''
  readonly #pendingNativeCalls = new Map<string, { isSensitive: boolean }>()
  /**
   * Ids stay here after the call has ended, so a tool_use block that comes twice starts nothing
   * the second time.
   */
  readonly #seenNativeCalls = new Set<string>()

  take(message: SDKMessage): AgentRunEvent[] {
    // What happens inside a parent tool call, such as a subagent's text, must not mix with the
    // answer.
    if ('parent_tool_use_id' in message && message.parent_tool_use_id) return []
    switch (message.type) {
      case 'stream_event':
        return this.#stream(message.event as StreamEvent)
      case 'assistant':
        return this.#complete(message)
      case 'user':
        return this.#finishTools(message as SDKUserMessage)
      case 'result':
        // The result repeats the answer, so it would show twice if any text had been emitted
        // before.
        if (message.subtype !== 'success' || message.is_error || this.#emittedText || !message.result) {
          return []
        }
        this.#emittedText = true
        this.#persist([{ type: 'text', text: message.result }])
        return [{ type: 'text-delta', text: message.result }]
      default:
        return []
    }
  }

  /** The answer as it is worth keeping, without the reasoning's streaming leftovers. */
  canonicalCompletionText(): string {
    return this.#persistedParts
      .map(part => part.text)
      .join('\n\n')
      .trim()
  }

  /** The page shows what follows in a message of its own. */
  startSteeredMessage(): void {
    // Pending and seen calls stay, so a tool that started before the steering can still finish.
    this.#segments = []
    this.#persistedParts = []
    this.#emittedText = false
    this.#toolBoundary = false
  }

  drainPendingNativeToolCalls(errorText = 'The native tool call failed.'): AgentRunEvent[] {
    const events = [...this.#pendingNativeCalls.keys()].map(
      (toolCallId): AgentRunEvent => ({ type: 'tool-failed', toolCallId, errorText }),
    )
    // A late result for one of these calls then finds nothing, and cannot end it a second time.
    this.#pendingNativeCalls.clear()
    return events
  }

  #stream(event: StreamEvent): AgentRunEvent[] {
    if (event.type === 'message_start') {
      this.#streamingId = event.message?.id ?? ''
      return this.#takeBackCutOff()
    }
    if (event.type !== 'content_block_delta') return []
    const { delta } = event
    const part: AssistantTextPart | undefined =
      delta?.type === 'text_delta' && delta.text
        ? { type: 'text', text: delta.text }
        : delta?.type === 'thinking_delta' && delta.thinking
          ? { type: 'reasoning', text: delta.thinking }
          : undefined
    if (!part) return []
    let segment = this.#segments.at(-1)
    // Text never joins a completed message or another answer, since either may later be dropped
    // without it.
    if (!segment || segment.canonical || !segment.ids.includes(this.#streamingId)) {
      segment = { canonical: false, ids: [this.#streamingId], parts: [] }
      this.#segments.push(segment)
    }
    appendPart(segment.parts, part)
    this.#persist([part])
    if (part.type === 'reasoning') return [{ type: 'reasoning-delta', text: part.text }]
    this.#emittedText = true
    return [{ type: 'text-delta', text: part.text }]
  }

  #complete(message: SDKAssistantMessage): AgentRunEvent[] {
    const blocks = message.message.content as ContentBlock[]
    const frame: Segment = { canonical: true, ids: [message.uuid], parts: blocks.flatMap(textPartOf) }
    const events: AgentRunEvent[] = []
    // A message with an error and no `supersedes` adds no text, though its tool calls still start.
    if (message.supersedes) {
      events.push(...this.#supersede(message.supersedes, frame))
    } else if (message.error === undefined) {
      // What streamed belongs to another answer here. It has to go first, or `#absorb` would
      // compare the frame with it.
      if (message.message.id !== this.#streamingId) events.push(...this.#takeBackCutOff())
      events.push(...this.#sayRest(this.#absorb(frame)))
    }
    for (const block of blocks) events.push(...this.#startTool(block))
    // Set only after the message's own text is persisted, so the break falls behind it.
    if (blocks.some(block => block.type === 'tool_use')) this.#toolBoundary = true
    return events
  }

  /** Takes the frame in place of what streamed of it. Answers what of the frame has not streamed. */
  #absorb(frame: Segment): AssistantTextPart[] {
    const last = this.#segments.at(-1)
    const streamed = last && !last.canonical ? textOf(last) : ''
    const isSame = textOf(frame).startsWith(streamed)
    if (streamed && isSame) this.#segments.pop()
    this.#segments.push(frame)
    // The frame contradicts what streamed. Both segments stay, and nothing more is emitted,
    // because a delta can only add.
    if (!isSame) return []
    // Counts streamed characters across the parts. With 5 streamed, reasoning "abc" and text
    // "defg", the first part has no rest and leaves 2, so the second still owes "fg".
    let known = streamed.length
    return frame.parts.flatMap(({ type, text }) => {
      const rest = text.slice(known)
      known = Math.max(0, known - text.length)
      return rest ? [{ type, text: rest }] : []
    })
  }

  /** When the connection fails, the library may ask for the answer in one piece, which then never streams. */
  #sayRest(parts: AssistantTextPart[]): AgentRunEvent[] {
    this.#persist(parts)
    return parts.map(({ type, text }) => {
      if (type === 'reasoning') return { type: 'reasoning-delta', text }
      this.#emittedText = true
      return { type: 'text-delta', text }
    })
  }

  /** The model took back what the named messages said. What has only streamed so far has no name that it could use. */
  #supersede(ids: readonly string[], frame: Segment): AgentRunEvent[] {
    const kept = this.#segments.filter(segment => !segment.ids.some(id => ids.includes(id)))
    // If a named segment went, the streamed tail stays for `#absorb` to compare with the frame.
    // The rest that it answers is not needed, as the whole text is sent anew.
    this.#segments = kept.length === this.#segments.length ? withoutCutOff(kept) : kept
    this.#absorb(frame)
    return this.#replaceText()
  }

  /** A connection broke while the answer streamed, and the model begins anew. */
  #takeBackCutOff(): AgentRunEvent[] {
    const kept = withoutCutOff(this.#segments)
    if (kept.length === this.#segments.length) return []
    this.#segments = kept
    return this.#replaceText()
  }

  #replaceText(): AgentRunEvent[] {
    const parts = this.#segments.flatMap(segment => segment.parts)
    this.#persistedParts = []
    this.#toolBoundary = false
    this.#persist(parts)
    // Worked out afresh: if no text is left after the replacement, the final result may fill in
    // again.
    this.#emittedText = parts.some(part => part.type === 'text')
    // Copies, because later deltas lengthen the segments' parts in place.
    return [{ type: 'assistant-text-replaced', parts: parts.map(part => ({ ...part })) }]
  }

  #startTool({ type, id, name = '', input }: ContentBlock): AgentRunEvent[] {
    if (type !== 'tool_use' || !id || this.#seenNativeCalls.has(id)) return []
    const call = nativeToolCall(name, input)
    if (!call) return []
    this.#seenNativeCalls.add(id)
    this.#pendingNativeCalls.set(id, call)
    return [{ type: 'tool-started', toolCallId: id, toolName: call.toolName, input: call.input }]
  }

  #finishTools(message: SDKUserMessage): AgentRunEvent[] {
    const { content } = message.message
    if (typeof content === 'string') return []
    return (content as ContentBlock[]).flatMap((block): AgentRunEvent[] => {
      const toolCallId = block.tool_use_id ?? ''
      // Tools that `nativeToolCall` did not recognise were never pending, so their results yield
      // no event here.
      const call = block.type === 'tool_result' && this.#pendingNativeCalls.get(toolCallId)
      if (!call) return []
      this.#pendingNativeCalls.delete(toolCallId)
      const output = call.isSensitive ? SENSITIVE_OUTPUT_PLACEHOLDER : toolOutputOf(block.content)
      if (!block.is_error) return [{ type: 'tool-completed', toolCallId, output }]
      return [{ type: 'tool-failed', toolCallId, errorText: output || 'Tool call failed.' }]
    })
  }

  #persist(parts: readonly AssistantTextPart[]): void {
    for (const part of parts) {
      // Without the break, words before and after a tool call would run together;
      // `canonicalCompletionText` puts a blank line between entries.
      if (this.#toolBoundary) this.#persistedParts.push({ ...part })
      else appendPart(this.#persistedParts, part)
      this.#toolBoundary = false
    }
  }
}

interface StreamEvent {
  type: string
  message?: { id?: string }
  delta?: { type: string; text?: string; thinking?: string }
}

function appendPart(parts: AssistantTextPart[], part: AssistantTextPart): void {
  const last = parts.at(-1)
  // Changes the last part in place. A new part is pushed as a copy, since a delta goes into both
  // the segment and the persisted parts, and a shared object would grow twice.
  if (last?.type === part.type) last.text += part.text
  else parts.push({ ...part })
}

function textPartOf({ type, text, thinking }: ContentBlock): AssistantTextPart[] {
  if (type === 'text' && text) return [{ type: 'text', text }]
  return type === 'thinking' && thinking ? [{ type: 'reasoning', text: thinking }] : []
}

/** Text that streamed at the end without ever becoming a message. */
function withoutCutOff(segments: readonly Segment[]): Segment[] {
  // With completed, streamed, completed, streamed, the first three stay. With no completed segment
  // the index is -1, and the result is empty.
  return segments.slice(0, segments.findLastIndex(segment => segment.canonical) + 1)
}

/**
 * Reasoning and text count alike, so a comparison can span both.
 */
const textOf = (segment: Segment) => segment.parts.map(part => part.text).join('')

function toolOutputOf(content: unknown): string {
  // A block without text is named by its type, such as "[image]"; missing content becomes an empty
  // string.
  const text = Array.isArray(content)
    ? (content as ContentBlock[]).map(block => block.text ?? `[${block.type}]`).join('\n')
    : String(content ?? '')
  // The model is told of a failure in a mark of its own, which says nothing to a person.
  const safe = sanitizeToolValue(text.replace(/^<tool_use_error>([\s\S]*)<\/tool_use_error>$/, '$1'))
  return typeof safe === 'string' ? safe : JSON.stringify(safe)
}
