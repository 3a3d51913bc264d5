import type {
  AgentRunEvent,
  AssistantTextPart,
  RunUsage,
  UsageLimit,
} from '../../../../shared/agent-tools/agent-run.ts'
import {
  isSensitiveToolValue,
  SENSITIVE_OUTPUT_PLACEHOLDER,
  sanitizeToolValue,
} from '../../../../shared/agent-tools/redaction.ts'
import type { CodexNotification, ThreadItem, TokenUsage } from './protocol.ts'

type Notification<Method extends CodexNotification['method']> = Extract<
  CodexNotification,
  { method: Method }
>['params']

/** Text that the page has, with the agent's item that it came from. */
interface StreamedPart extends AssistantTextPart {
  itemId: string
}

const PARAGRAPH = '\n\n'

/** The last known total of each thread, by which a usage that is reported twice is told from two equal ones. */
const threadTotals = new Map<string, number>()

/** Turns what Codex reports about one turn into the events of a run. */
export class CodexEventAdapter {
  #parts: StreamedPart[] = []
  /** Whether the last thing that the page got was text; items that follow each other directly need a break. */
  #lastPart: StreamedPart | undefined
  /** What was streamed of each item, also of one that the page shows in two messages. */
  readonly #streamed = new Map<string, string>()
  readonly #completedItems = new Set<string>()
  /** Whether the tool's output may hold secrets that no pattern finds. */
  readonly #openTools = new Map<string, boolean>()
  readonly #openCommands = new Set<string>()
  /** Codex sends a model's reasoning in full, as a summary or both; the first kind of an item counts. */
  readonly #reasoningKinds = new Map<string, string>()
  readonly #usage = { input: 0, output: 0, total: 0, cacheRead: 0, cacheWrite: 0, reasoning: 0 }
  #usageLimit: UsageLimit = {}
  /** The turn that the run started, once it is known. */
  turnId: string | undefined

  constructor(private readonly model: string | undefined) {}

  /** When the user can go on after his plan was used up, as far as Codex has told. */
  get usageLimit(): UsageLimit {
    return this.#usageLimit
  }

  take({ method, params }: CodexNotification): AgentRunEvent[] {
    switch (method) {
      case 'item/agentMessage/delta':
        return this.#say('text', params.itemId, params.delta)
      case 'item/reasoning/summaryTextDelta':
      case 'item/reasoning/textDelta':
        return this.#reason(method, params)
      case 'item/reasoning/summaryPartAdded': {
        const hasText = this.#streamed.has(params.itemId)
        return hasText ? this.#say('reasoning', params.itemId, PARAGRAPH) : []
      }
      case 'item/started':
        return this.#begin(params.item)
      case 'item/completed':
        return this.#complete(params.item)
      case 'thread/tokenUsage/updated':
        return this.#countUsage(params)
      case 'account/rateLimits/updated':
        this.#noteLimits(params.rateLimits)
        return []
      case 'error':
        return params.willRetry ? this.#retry(params.error.message) : []
      default:
        return []
    }
  }

  /**
   * The page shows what follows in a message of its own, after the end of a sentence that was begun. By the break before
   * another item it can tell that this end won't come.
   */
  startSteeredMessage(): void {
    this.#lastPart = this.#lastPart && { ...this.#lastPart, text: '' }
    this.#parts = this.#lastPart ? [this.#lastPart] : []
  }

  /** The page answers a workspace tool between what was said before and after it. */
  noteToolCall(): void {
    this.#lastPart = undefined
  }

  /** A command that is still open after its turn is complete goes on in the background, as a server does. */
  leaveCommandsRunning(): AgentRunEvent[] {
    const events = [...this.#openCommands].flatMap((toolCallId): AgentRunEvent[] => [
      { type: 'tool-completed', toolCallId, output: 'Still running in the background.' },
      { type: 'command-end', toolCallId },
    ])
    for (const id of this.#openCommands) this.#openTools.delete(id)
    this.#openCommands.clear()
    return events
  }

  drainOpenTools(errorText: string): AgentRunEvent[] {
    const events = [...this.#openTools.keys()].flatMap((toolCallId): AgentRunEvent[] => [
      { type: 'tool-failed', toolCallId, errorText },
      ...(this.#openCommands.has(toolCallId) ? [{ type: 'command-end' as const, toolCallId }] : []),
    ])
    this.#openTools.clear()
    this.#openCommands.clear()
    return events
  }

  #say(type: AssistantTextPart['type'], itemId: string, text: string): AgentRunEvent[] {
    if (!text) return []
    this.#streamed.set(itemId, (this.#streamed.get(itemId) ?? '') + text)
    let shown = text
    const last = this.#lastPart
    if (last?.itemId === itemId && last.type === type) {
      last.text += text
    } else {
      if (last?.type === type) shown = PARAGRAPH + text
      this.#lastPart = { type, itemId, text: shown }
      this.#parts.push(this.#lastPart)
    }
    return [{ type: type === 'text' ? 'text-delta' : 'reasoning-delta', text: shown }]
  }

  #reason(kind: string, { itemId, delta }: Notification<'item/reasoning/textDelta'>): AgentRunEvent[] {
    const known = this.#reasoningKinds.get(itemId) ?? kind
    this.#reasoningKinds.set(itemId, known)
    return known === kind ? this.#say('reasoning', itemId, delta) : []
  }

  #begin(item: ThreadItem): AgentRunEvent[] {
    if (item.type === 'imageGeneration') {
      return [{ type: 'artifact-started', artifactId: item.id, kind: 'image' }]
    }
    const tool = nativeToolOf(item)
    if (!tool || this.#openTools.has(item.id)) return []
    this.#openTools.set(item.id, isSensitiveToolValue(tool.input))
    this.#lastPart = undefined
    const { toolName, input } = tool
    const events: AgentRunEvent[] = [
      { type: 'tool-started', toolCallId: item.id, toolName, input: sanitizeToolValue(input) },
    ]
    if (item.type === 'commandExecution') {
      this.#openCommands.add(item.id)
      events.push({ type: 'command-start', toolCallId: item.id, command: plainCommand(item.command) })
    }
    return events
  }

  #complete(item: ThreadItem): AgentRunEvent[] {
    this.#completedItems.add(item.id)
    switch (item.type) {
      case 'agentMessage': {
        // The whole text comes once more at the end; usually all of it was streamed.
        const streamed = this.#streamed.get(item.id) ?? ''
        return item.text.startsWith(streamed)
          ? this.#say('text', item.id, item.text.slice(streamed.length))
          : []
      }
      case 'reasoning': {
        const text = (item.summary?.length ? item.summary : (item.content ?? [])).join(PARAGRAPH)
        return this.#streamed.has(item.id) ? [] : this.#say('reasoning', item.id, text)
      }
      case 'imageGeneration':
        return [finishedImage(item)]
    }
    // Short calls are only reported once they are over.
    const begun = this.#begin(item)
    const isSensitive = this.#openTools.get(item.id)
    if (!this.#openTools.delete(item.id)) return begun
    const events = [...begun, withSafeOutput(finishedTool(item), isSensitive === true)]
    if (item.type === 'commandExecution') {
      this.#openCommands.delete(item.id)
      events.push({ type: 'command-end', toolCallId: item.id, exitCode: item.exitCode ?? undefined })
    }
    return events
  }

  /** After a lost connection the model answers anew, so what it had not finished is taken back. */
  #retry(message: string): AgentRunEvent[] {
    const [, attempt, maxRetries] = /(?<!\d)(\d+)\/(\d+)/.exec(message) ?? []
    const event: AgentRunEvent = {
      type: 'provider-retry',
      attempt: Number(attempt ?? 1),
      ...(maxRetries && { maxRetries: Number(maxRetries) }),
    }
    const kept = this.#parts.filter(({ itemId, text }) => text === '' || this.#completedItems.has(itemId))
    if (kept.length === this.#parts.length) return [event]
    this.#parts = kept
    this.#lastPart = kept.at(-1)
    const parts = kept.flatMap(({ type, text }) => (text ? { type, text } : []))
    return [{ type: 'assistant-text-replaced', parts }, event]
  }

  /**
   * Sums up what each answer of the model took: the thread's total also counts the turns before this one. A resumed
   * thread and a lost connection report the last answer once more.
   */
  #countUsage({ threadId, turnId, tokenUsage }: Notification<'thread/tokenUsage/updated'>): AgentRunEvent[] {
    const { last, modelContextWindow, total } = tokenUsage
    const isNew = turnId === this.turnId && total.totalTokens !== threadTotals.get(threadId)
    threadTotals.set(threadId, total.totalTokens)
    return isNew ? [{ type: 'usage', usage: this.#addUsage(last, modelContextWindow) }] : []
  }

  #addUsage(last: TokenUsage, modelContextWindow: number | null | undefined): RunUsage {
    const usage = this.#usage
    usage.input += last.inputTokens
    usage.output += last.outputTokens
    usage.total += last.totalTokens
    usage.cacheRead += last.cachedInputTokens
    usage.cacheWrite += last.cacheWriteInputTokens ?? 0
    usage.reasoning += last.reasoningOutputTokens
    return {
      inputTokens: usage.input,
      outputTokens: usage.output,
      totalTokens: usage.total,
      cachedInputTokens: usage.cacheRead,
      cacheWriteTokens: usage.cacheWrite,
      reasoningOutputTokens: usage.reasoning,
      ...(modelContextWindow && { modelContextWindow }),
      ...(this.model && { model: this.model }),
    }
  }

  #noteLimits({ primary, secondary }: Notification<'account/rateLimits/updated'>['rateLimits']): void {
    const windows = [primary, secondary].filter(window => window?.resetsAt)
    // With both used up, the later reset is the one that counts.
    const used = windows.filter(window => (window?.usedPercent ?? 0) >= 100)
    const resets = (used.length > 0 ? used : windows.slice(0, 1)).map(window => window?.resetsAt ?? 0)
    if (resets.length > 0) this.#usageLimit = { resetsAt: Math.max(...resets) }
  }
}

type ToolStart = Pick<Extract<AgentRunEvent, { type: 'tool-started' }>, 'toolName' | 'input'>

/** What the chat shows of one of the agent's own tools. Workspace tools have events of their own. */
function nativeToolOf(item: ThreadItem): ToolStart | undefined {
  switch (item.type) {
    case 'commandExecution':
      return { toolName: 'shell', input: { command: plainCommand(item.command), cwd: item.cwd } }
    case 'fileChange':
      return {
        toolName: 'fileChange',
        input: { changes: item.changes.map(({ path, kind }) => ({ path, kind })) },
      }
    case 'mcpToolCall':
      return { toolName: `${item.server}.${item.tool}`, input: item.arguments }
    case 'webSearch':
      return { toolName: 'webSearch', input: { query: item.query } }
    case 'imageView':
      return { toolName: 'readImage', input: { path: item.path } }
    default:
      return undefined
  }
}

const POWERSHELL =
  /^(?:"(?:[^" ]| (?!-))*|\S*)(?:powershell|pwsh)(?:\.exe)?"?(?: -\w+)* -Command (?:"((?:[^"\\]|\\.)*)"|'([^']*)'|([^'"\s]+))$/is

/** Codex runs a command through the user's shell; the user knows the command alone. */
function plainCommand(command: string): string {
  const [, escaped, ...unescaped] = POWERSHELL.exec(command) ?? []
  if (escaped !== undefined) return escaped.replace(/\\(["\\$`])/g, '$1')
  const script = unescaped.find(text => text !== undefined)
  if (script !== undefined) return script
  const [, quoted, doubleQuoted, plain] =
    /^\S*sh -l?c (?:'([\s\S]*)'|"((?:[^"\\]|\\[\s\S])*)"|([^'"\s]+))$/.exec(command) ?? []
  if (quoted !== undefined && !quoted.includes("'")) return quoted
  // So it comes when there is a single quote in it.
  if (doubleQuoted !== undefined) return doubleQuoted.replace(/\\(["\\$`])/g, '$1')
  return plain ?? command
}

function withSafeOutput(event: AgentRunEvent, isSensitive: boolean): AgentRunEvent {
  const safe = (value: unknown) => (isSensitive ? SENSITIVE_OUTPUT_PLACEHOLDER : sanitizeToolValue(value))
  if (event.type === 'tool-completed' && event.output !== undefined) {
    return { ...event, output: safe(event.output) }
  }
  return event.type === 'tool-failed' ? { ...event, errorText: String(safe(event.errorText)) } : event
}

function finishedTool(item: ThreadItem): AgentRunEvent {
  const toolCallId = item.id
  const failed = (errorText: string): AgentRunEvent => ({ type: 'tool-failed', toolCallId, errorText })
  const isFailure = 'status' in item && (item.status === 'failed' || item.status === 'declined')
  switch (item.type) {
    case 'commandExecution': {
      const output = item.aggregatedOutput ?? ''
      if (!isFailure) return { type: 'tool-completed', toolCallId, output }
      return failed(output.trim() || `The command ended with exit code ${item.exitCode ?? 'unknown'}.`)
    }
    case 'fileChange':
      return isFailure ? failed('The files could not be changed.') : { type: 'tool-completed', toolCallId }
    case 'mcpToolCall':
      if (isFailure) return failed(item.error?.message || 'Tool call failed.')
      return {
        type: 'tool-completed',
        toolCallId,
        output: item.result?.structuredContent ?? item.result?.content,
      }
    case 'webSearch':
      return { type: 'tool-completed', toolCallId, output: { query: item.query, action: item.action } }
    default:
      return { type: 'tool-completed', toolCallId }
  }
}

function finishedImage(item: Extract<ThreadItem, { type: 'imageGeneration' }>): AgentRunEvent {
  const { id, savedPath, result, revisedPrompt } = item
  const source = savedPath
    ? ({ type: 'file', path: savedPath } as const)
    : result
      ? ({ type: 'base64', data: result } as const)
      : undefined
  if (!source || item.failure) {
    const limited = item.failure?.type === 'usageLimitExceeded'
    const errorText = limited ? 'The image limit of your plan is used up.' : 'No image was made.'
    return { type: 'artifact-failed', artifactId: id, errorText }
  }
  const prompt = revisedPrompt ? { prompt: revisedPrompt } : {}
  return { type: 'artifact-candidate', artifact: { id, kind: 'image', source, ...prompt } }
}
