import type { LanguageModelUsage, ModelMessage, ToolSet } from 'ai'
import type { AgentRunEvent, RunUsage } from '../../../../shared/agent-tools/agent-run.ts'
import { toolsForSurface } from '../../../../shared/agent-tools/index.ts'
import type { ToolResult } from '../../../../shared/agent-tools/tool-result.ts'
import { hasWorkspaceFileContext } from '../../../../shared/chat-context/index.ts'
import type { CloudScope } from '../../../account/cloud-api-client.ts'
import type { CloudModels } from '../../../account/cloud-records.ts'
import type { ModelCloud } from '../../../account/model-cloud.ts'
import { UserError } from '../../../base/user-error.ts'
import type { DriverRunRequest } from '../driver.ts'
import { buildManagedSystemPrompt } from '../system-prompt.ts'
import { ToolBridge } from '../tool-bridge.ts'
import { BROKEN_OFF, failureEvent } from './failure.ts'
import { type Kit, languageModel, loadKit } from './language-model.ts'
import { retryUntilFirstWord, withRetries } from './retries.ts'

/** An agent that calls tools without end would use up the user's credits. */
const MAX_STEPS = 200
/** Without it the library cuts answers of models that it doesn't know off at 4,096 tokens. */
const MAX_OUTPUT_TOKENS = 32_000
const FILE_CONTEXT_REFUSAL =
  'Corvana Agent cannot read workspace file paths. Remove the file context or start a new conversation and use Corvana tools.'

/** The service remembers what is sent again with each step up to such a mark, which makes it cheap. */
const REMEMBERED = { anthropic: { cacheControl: { type: 'ephemeral' } } }

export interface RunServices {
  cloud: ModelCloud
  /** Without an id, the model that the service offers first. */
  findModel(id: string | undefined, signal: AbortSignal): Promise<CloudModels[number]>
}

/** One answer. Nothing is remembered between two of them: the page sends the whole conversation each time. */
export async function playRun(
  request: DriverRunRequest,
  { cloud, findModel }: RunServices,
  push: (event: AgentRunEvent) => void,
): Promise<void> {
  const { messages, signal } = request
  /** What the user saw last is text. */
  let isAfterText = false
  const emit = (event: AgentRunEvent) => {
    if (event.type === 'text-delta') isAfterText = true
    else if (event.type === 'reasoning-delta' || event.type === 'dynamic-tool-call') isAfterText = false
    push(event)
  }
  const bridge = new ToolBridge({ ...request, emit })
  let scope: CloudScope | undefined
  /** The model speaks: what goes wrong now breaks an answer off. */
  let isSpeaking = false
  try {
    emit({ type: 'run-started', startedAt: Date.now() })
    if (messages.some(({ content, role }) => role === 'user' && hasWorkspaceFileContext(content)))
      throw new UserError(FILE_CONTEXT_REFUSAL)
    const [kit, system] = await Promise.all([loadKit(), buildManagedSystemPrompt(request)])
    const authorize = () =>
      cloud.createScope(signal).catch(error => {
        // A session that has ended is forgotten by now, and the next answer tells what to do.
        if (error.code === 'UNAUTHORIZED') return cloud.createScope(signal)
        throw error
      })
    scope = await withRetries(signal, emit, authorize)
    const { signal: inScope } = scope
    const modelId = request.model ?? request.providerDefaultModel
    const model = await withRetries(inScope, emit, () => findModel(modelId, inScope))
    const retries = retryUntilFirstWord(inScope, emit)
    emit({ type: 'turn-started', startedAt: Date.now() })
    const usage = new UsageCounter(model.model)
    const { fullStream } = kit.streamText({
      abortSignal: scope.signal,
      ...(model.protocol === 'anthropic-messages' && { maxOutputTokens: MAX_OUTPUT_TOKENS }),
      maxRetries: 0,
      messages: messages.map(({ content, role }) => ({ content, role })),
      model: languageModel(kit, model, { cloud, userId: scope.auth.userId }, retries),
      onError: () => {}, // It comes as a part of the stream, too.
      prepareStep: ({ messages }) => ({ messages: withLastRemembered(messages) }),
      stopWhen: kit.stepCountIs(MAX_STEPS),
      system: { content: system, providerOptions: REMEMBERED, role: 'system' },
      tools: toolsOf(request, kit, bridge),
    })
    let steps = 0
    for await (const part of fullStream) {
      switch (part.type) {
        case 'text-start':
          // Two texts in a row are two paragraphs.
          if (isAfterText) emit({ type: 'text-delta', text: '\n\n' })
          break
        case 'text-delta':
        case 'reasoning-delta':
          isSpeaking = true
          emit({ type: part.type, text: part.text })
          break
        case 'finish-step':
          isSpeaking = false
          steps += 1
          emit({ type: 'usage', usage: usage.add(part.usage) })
          break
        case 'error':
          throw part.error
        case 'finish':
          checkEnd(part, steps)
      }
    }
    scope.signal.throwIfAborted()
    bridge.close()
    emit({ type: 'done' })
  } catch (error) {
    bridge.close()
    // Whoever stopped the run knows why it ended. Another user's sign-in ends it, too, and is told.
    if (!signal.aborted) emit(failureEvent(scope?.signal.aborted ? scope.signal.reason : error, isSpeaking))
  } finally {
    scope?.dispose()
  }
}

/** An answer that isn't whole must not pass for one. */
function checkEnd(
  { finishReason, rawFinishReason }: { finishReason: string; rawFinishReason: string | undefined },
  steps: number,
): void {
  // The connection was closed in order, but before the service had said why.
  if (rawFinishReason === undefined) throw new UserError(BROKEN_OFF)
  if (finishReason === 'tool-calls' && steps === MAX_STEPS) {
    throw new UserError(`Corvana Agent stopped after ${MAX_STEPS} steps. Tell it to go on if it should.`)
  }
  if (finishReason === 'length') {
    throw new UserError('The answer reached the length that the model may write. Tell it to go on.')
  }
  if (finishReason === 'content-filter') throw new UserError('The model service refused to answer this.')
}

/** The workspace's tools alone: it has no shell and no files. What is wrong with a call, the model reads in its result. */
function toolsOf({ toolHost, toolSurface }: DriverRunRequest, kit: Kit, bridge: ToolBridge): ToolSet {
  const tools = toolsForSurface(toolSurface, toolHost).map(({ description, inputSchema, name }) => {
    const tool = kit.dynamicTool({
      description,
      execute: (input, { abortSignal }) => bridge.call(name, input, abortSignal),
      inputSchema: kit.jsonSchema(inputSchema),
      toModelOutput: ({ output }) => ({
        type: (output as ToolResult).success ? 'text' : 'error-text',
        value: JSON.stringify(output),
      }),
    })
    return [name, tool]
  })
  return Object.fromEntries(tools)
}

function withLastRemembered(messages: ModelMessage[]): ModelMessage[] {
  const last = messages.at(-1)
  return last ? [...messages.slice(0, -1), { ...last, providerOptions: REMEMBERED }] : messages
}

/** Adds up the steps of a run. */
class UsageCounter {
  #usage: RunUsage

  constructor(model: string) {
    this.#usage = { inputTokens: 0, model, outputTokens: 0, totalTokens: 0 }
  }

  add({ inputTokenDetails, inputTokens, outputTokenDetails, outputTokens }: LanguageModelUsage): RunUsage {
    const { cacheReadTokens = 0, cacheWriteTokens = 0 } = inputTokenDetails
    const before = this.#usage
    const read = (inputTokens ?? 0) - cacheReadTokens - cacheWriteTokens
    this.#usage = {
      ...before,
      cacheReadTokens: (before.cacheReadTokens ?? 0) + cacheReadTokens,
      cacheWriteTokens: (before.cacheWriteTokens ?? 0) + cacheWriteTokens,
      inputTokens: before.inputTokens + Math.max(0, read),
      outputTokens: before.outputTokens + (outputTokens ?? 0),
      reasoningOutputTokens: (before.reasoningOutputTokens ?? 0) + (outputTokenDetails.reasoningTokens ?? 0),
      totalTokens: before.totalTokens + (inputTokens ?? 0) + (outputTokens ?? 0),
    }
    return this.#usage
  }
}
