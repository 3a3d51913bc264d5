import { AGENT_DRIVER_CAPABILITIES } from '../../../shared/agent-drivers.ts'
import type { AgentRunEvent, AgentStreamRequest, SteerResult } from '../../../shared/agent-tools/agent-run.ts'
import type { ContextItem } from '../../../shared/chat-context/index.ts'
import type { MessageArtifact } from '../../../shared/conversation.ts'
import { toast } from '../../controls/toast.tsx'
import { noteMessage, noteRunEnded } from '../../surface/agent-reads.ts'
import { type RunAttachmentRefs, runAttachmentRefs } from '../messages/attachments.ts'
import type { ChatClient } from '../messages/chat-client.ts'
import { steerContextSnapshot } from '../messages/context-items.ts'
import { artifactsOf } from '../messages/message-files.ts'
import { joinTexts } from '../messages/message-parts.ts'
import { createRunAssistantMessage, createUserMessage, type RunTarget } from '../messages/new-messages.ts'
import type { ChatMessage, ComposedMessage } from '../messages/types.ts'
import { DeferredTasks } from './deferred-tasks.ts'
import { DeltaBuffer } from './delta-buffer.ts'
import type { RunBinding, RunWatcher } from './run-binding.ts'
import { consumeRunStream, createRunControl } from './run-control.ts'
import {
  applyRunEvent,
  applyRunEventToMessages,
  CUT_OFF,
  finalizeStoppedMessage,
  settleMessage,
  updateMessage,
} from './run-events.ts'
import { requestFailure } from './run-failure.ts'
import { ToolCalls } from './tool-calls.ts'
import { isUnfinished, restLength } from './unfinished-text.ts'

export type RunOutcome = 'completed' | 'failed' | 'stopped'

type Messages = readonly ChatMessage[]

export interface ChatRunHost {
  client: ChatClient
  /** Takes the events that ask the user something; true for one that it took. */
  takeUserInput: (event: AgentRunEvent, run: ChatRun) => boolean
  readMessages: () => Messages
  /** Changes the transcript that the run writes into. */
  updateMessages: (change: (messages: Messages) => Messages) => void
  /** Called once, when the transcript holds all of the run. The next one must wait until the agent is free. */
  ended: (outcome: RunOutcome, agentFree: Promise<void>) => void
}

export interface ChatRunSetup {
  target: RunTarget
  contextItems: readonly ContextItem[]
  binding: RunBinding
  watcher?: RunWatcher
  workspacePath: string
}

export type ChatRunRequest = RunAttachmentRefs &
  Pick<AgentStreamRequest, 'messages' | 'permissionMode' | 'session' | 'supportsUserInput'>

interface PendingSteer {
  message: ChatMessage
  isWritten: boolean
}

/** Events that show nothing: text that waits for its frame needn't be drawn for them. */
const SILENT_EVENTS: ReadonlySet<AgentRunEvent['type']> = new Set([
  'artifact-started',
  'command-end',
  'command-start',
  'provider-first-event',
  'usage',
])

/** One turn of a conversation, from its request to its last event. */
export class ChatRun {
  readonly runId = crypto.randomUUID()
  readonly target: RunTarget
  readonly binding: RunBinding
  /** The empty message that the run will write, for the end of the transcript. */
  readonly assistantMessage: ChatMessage
  readonly steerContexts: ReturnType<typeof steerContextSnapshot>

  readonly #host: ChatRunHost
  readonly #workspacePath: string
  readonly #control = createRunControl()
  readonly #deltas = new DeltaBuffer(deltas => {
    for (const delta of deltas) this.#apply(delta)
  })
  readonly #tools: ToolCalls
  readonly #deferred: DeferredTasks | undefined
  readonly #watcher: RunWatcher | undefined
  readonly #takenIn = new Set<string>()
  /** Calls go on across a steered message, so each finds the message that it stands in. */
  readonly #messageOfCall = new Map<string, string>()
  #assistantMessageId: string
  /** The places for the answers to steered messages that the agent hasn't taken up yet, oldest first. */
  readonly #awaited: string[] = []
  #steer: PendingSteer | undefined
  /** The message before a steered one, while the agent still ends its sentence. */
  #unfinished: { id: string; said: string } | undefined
  #agentFree = Promise.resolve()
  /** There while Tasks are made that the answer has announced. */
  #finishing: Promise<void> | undefined
  /** The main process was asked for it. */
  isAsked = false
  /** The agent has taken it up. */
  isTaken = false
  /** The agent refuses more until its limit is raised, or some time has passed. */
  hasMetLimit = false
  #isOver = false

  constructor(host: ChatRunHost, { binding, contextItems, target, watcher, workspacePath }: ChatRunSetup) {
    this.#host = host
    this.binding = binding
    this.#watcher = watcher
    this.#workspacePath = workspacePath
    this.target = target
    this.steerContexts = steerContextSnapshot(contextItems)
    this.assistantMessage = createRunAssistantMessage(target, Date.now())
    this.#assistantMessageId = this.assistantMessage.id
    const executor = binding.createExecutor()
    this.#deferred = binding.defersTaskCreation ? new DeferredTasks(executor) : undefined
    this.#tools = new ToolCalls({
      artifacts: () => artifactsOf(host.readMessages()),
      client: host.client,
      execute: this.#deferred?.execute ?? executor,
      isCurrent: () => !this.#isOver,
      onOutcome: event => this.#handle(event),
      onUndeliverable: (errorText, toolCallId) => {
        this.#agentFree = this.#control.stop()
        this.#handle({ type: 'tool-failed', toolCallId, errorText })
        this.#fail(new Error(errorText))
      },
      run: { driverId: target.driverId, runId: this.runId, signal: this.#control.signal },
      toolSurface: binding.session.toolSurface,
    })
  }

  get canSteer(): boolean {
    return AGENT_DRIVER_CAPABILITIES[this.target.driverId].supportsSteer
  }

  /** `confirmed`: nothing of the answer counts before. */
  async stream(request: ChatRunRequest, confirmed?: Promise<unknown>): Promise<void> {
    const { client } = this.#host
    try {
      // Stopped before it was asked for.
      this.#control.signal.throwIfAborted()
      this.isAsked = true
      const answer = client.agent.stream(
        {
          ...request,
          ...this.binding.session,
          ...this.target,
          runId: this.runId,
          workspacePath: this.#workspacePath,
        },
        { signal: this.#control.signal },
      )
      const events = await answer.finally(() => confirmed)
      this.#control.attachIterator(events)
      await consumeRunStream(events, () => !this.#isOver, this.#handle)
      await this.#finishing
      if (!this.#isOver) throw new Error('Agent stream ended early')
    } catch (error) {
      this.#fail(error)
    } finally {
      // Releases a stop that waits for events which won't come any more.
      this.#control.attachIterator()
    }
  }

  /** Ends the turn for the user at once; the promise waits until the agent is free. */
  stop(): Promise<void> {
    if (this.#isOver) return this.#agentFree
    this.#agentFree = this.#control.stop()
    this.#deltas.flush()
    this.#deferred?.drop(outcome => this.#apply(outcome))
    this.#host.updateMessages(messages =>
      this.#changeOpen(messages, message => finalizeStoppedMessage(message)),
    )
    this.#end('stopped')
    return this.#agentFree
  }

  #changeOpen(messages: Messages, change: (message: ChatMessage) => ChatMessage): Messages {
    const open = [this.#assistantMessageId, ...this.#awaited]
    return open.reduce((next, id) => updateMessage(next, id, change), messages)
  }

  /** The transcript as it would be if the turn was cut off now. */
  cutOff(messages: Messages): Messages {
    return this.#changeOpen(messages, message =>
      message.parts.length === 0 ? message : finalizeStoppedMessage(message, CUT_OFF),
    )
  }

  /** Puts all text that has arrived into the transcript. */
  flush(): void {
    this.#deltas.flush()
  }

  /** For a chat that goes away. It hears no more of the turn. */
  abandon(): void {
    this.#isOver = true
    noteRunEnded(this.runId)
    this.#watcher?.ended?.('stopped')
    // Nobody is left to tell; the main process ends the run of a page that is gone by itself.
    this.#control.stop().catch(() => undefined)
  }

  /**
   * Sends a message into the running turn. The agent's acknowledgement may overtake the answer to the request;
   * whichever comes first puts the message into the transcript.
   */
  async steer(
    steered: ComposedMessage,
    contextItems: readonly ContextItem[],
    mayWrite: () => boolean,
  ): Promise<SteerResult> {
    const steer = { message: createUserMessage(steered, contextItems, { steered: true }), isWritten: false }
    this.#steer = steer
    try {
      const result = await this.#host.client.agent.steer({
        driverId: this.target.driverId,
        message: { content: steered.text, role: 'user' },
        runId: this.runId,
        ...(steered.files.length > 0 && {
          ...runAttachmentRefs(steer.message),
          workspacePath: this.#workspacePath,
        }),
      })
      if (steer.isWritten || !result.accepted) return { ...result, accepted: steer.isWritten }
      if (!mayWrite()) return { accepted: false, reason: 'The accepted steer could not be saved locally.' }
      this.#write(steer)
      return { accepted: true }
    } catch {
      return steer.isWritten
        ? { accepted: true }
        : { accepted: false, reason: 'The steer could not be submitted. Please try again.' }
    } finally {
      this.#steer = undefined
    }
  }

  #write(steer: PendingSteer): void {
    steer.isWritten = true
    this.#deltas.flush()
    if (this.#isOver) {
      this.#host.updateMessages(messages => [...messages, steer.message])
      return
    }
    noteMessage(this.runId)
    const answersLater =
      AGENT_DRIVER_CAPABILITIES[this.target.driverId].steerOutputBoundary === 'driver-event'
    const answer = createRunAssistantMessage(this.target, answersLater ? undefined : Date.now())
    this.#host.updateMessages(messages => {
      const id = this.#assistantMessageId
      const last = messages.find(message => message.id === id)?.parts.at(-1)
      const isHalf = !answersLater && last?.type === 'text' && isUnfinished(last.text)
      this.#unfinished = isHalf ? { id, said: last.text } : undefined
      return [...messages, steer.message, answer]
    })
    this.#awaited.push(answer.id)
    if (!answersLater) this.#advance()
  }

  /** From now on the agent answers the next steered message. */
  #advance(): void {
    const next = this.#awaited.shift()
    if (next === undefined) return
    const left = this.#assistantMessageId
    this.#assistantMessageId = next
    this.#host.updateMessages(messages => {
      const isEmpty = messages.some(message => message.id === left && message.parts.length === 0)
      return isEmpty
        ? messages.filter(message => message.id !== left)
        : updateMessage(messages, left, settleMessage)
    })
  }

  readonly #handle = (event: AgentRunEvent): void => {
    if (!this.isTaken && event.type !== 'error') {
      this.isTaken = true
      this.#watcher?.started?.()
    }
    if (SILENT_EVENTS.has(event.type) || this.#host.takeUserInput(event, this)) return
    if (event.type === 'text-delta' || event.type === 'reasoning-delta') {
      this.#deltas.add(event)
      return
    }
    this.#deltas.flush()
    switch (event.type) {
      case 'notice':
        toast.info(event.text, { closeButton: true, duration: 20_000 })
        return
      case 'steer-applied':
        if (this.#awaited.length === 0 && this.#steer && !this.#steer.isWritten) this.#write(this.#steer)
        this.#advance()
        return
      case 'dynamic-tool-call-cancelled':
        this.#tools.cancel(event.requestId, event.reason)
        this.#deferred?.cancel(event.requestId)
        break
      case 'tool-started':
        this.#messageOfCall.set(event.toolCallId, this.#assistantMessageId)
        break
      case 'dynamic-tool-call':
        this.#messageOfCall.set(event.requestId, this.#assistantMessageId)
        break
      case 'artifact-ready':
        void this.#takeIn(event.artifact)
        break
      case 'done':
      case 'error':
        while (this.#awaited.length > 0) this.#advance()
        this.hasMetLimit = event.type === 'error' && event.usageLimit !== undefined
        if (event.type === 'error') this.#deferred?.drop(outcome => this.#apply(outcome))
        else if (this.#deferred?.isWaiting) {
          this.#finishing = this.#finish(this.#deferred, event)
          return
        }
    }
    this.#apply(event)
    if (event.type === 'dynamic-tool-call') {
      this.#tools.execute(event).catch(error => console.warn('Failed to return dynamic tool result.', error))
    } else if (event.type === 'done') this.#end('completed')
    else if (event.type === 'error') this.#end('failed')
  }

  async #finish(deferred: DeferredTasks, done: AgentRunEvent): Promise<void> {
    await deferred.run(
      outcome => this.#apply(outcome),
      () => !this.#isOver,
    )
    if (!this.#isOver) this.#handle(done)
  }

  async #takeIn(artifact: MessageArtifact): Promise<void> {
    const { consumeArtifact } = this.binding
    if (!consumeArtifact || this.#takenIn.has(artifact.id)) return
    this.#takenIn.add(artifact.id)
    const { signal } = this.#control
    try {
      await consumeArtifact(artifact, { runId: this.runId, signal })
    } catch (error) {
      console.warn('Failed to consume Agent artifact on the active surface.', error)
      if (!signal.aborted) {
        toast.warning('The image was generated but could not be inserted into the canvas.')
      }
    }
  }

  /** The message that the agent writes now. */
  #written(): ChatMessage | undefined {
    return this.#host.readMessages().findLast(({ id }) => id === this.#assistantMessageId)
  }

  #apply(event: AgentRunEvent): void {
    if (this.#unfinished && event.type === 'text-delta') {
      const text = this.#endSentence(this.#unfinished, event.text)
      if (text) this.#apply({ ...event, text })
      return
    }
    this.#unfinished = undefined
    const callId =
      'toolCallId' in event ? event.toolCallId : 'requestId' in event ? event.requestId : undefined
    const id = (callId !== undefined && this.#messageOfCall.get(callId)) || this.#assistantMessageId
    this.#host.updateMessages(messages => applyRunEventToMessages(messages, id, event))
    if (this.#watcher && (event.type === 'text-delta' || event.type === 'assistant-text-replaced')) {
      const texts = this.#written()?.parts.filter(({ type }) => type === 'text') ?? []
      this.#watcher.answered?.(joinTexts(texts))
    }
  }

  /** Answers what is left of the text for the message that is written now. */
  #endSentence({ id, said }: { id: string; said: string }, text: string): string {
    const rest = text.slice(0, restLength(said, text))
    const whole = said + rest
    this.#unfinished = rest === text && isUnfinished(whole) ? { id, said: whole } : undefined
    this.#host.updateMessages(messages =>
      updateMessage(messages, id, message =>
        settleMessage(applyRunEvent(message, { type: 'text-delta', text: rest })),
      ),
    )
    return text.slice(rest.length)
  }

  #fail(error: unknown): void {
    if (this.#isOver) return
    const failure = requestFailure(error)
    this.#handle({ type: 'error', errorText: failure.details, failure })
  }

  #end(outcome: RunOutcome): void {
    this.#isOver = true
    noteRunEnded(this.runId)
    this.#host.ended(outcome, this.#agentFree)
    const failure = this.#written()?.parts.find(part => part.type === 'data-run-failure')
    this.#watcher?.ended?.(outcome, failure?.data.message)
  }
}
