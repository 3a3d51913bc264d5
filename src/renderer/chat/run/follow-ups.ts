import type { ContextItem } from '../../../shared/chat-context/index.ts'
import { toast } from '../../controls/toast.tsx'
import {
  addCanvasImageAttachments,
  attachmentCheckError,
  attachmentOnlyPrompt,
} from '../messages/attachments.ts'
import { canSteerWithContext } from '../messages/context-items.ts'
import type { RunTarget } from '../messages/new-messages.ts'
import { QueuedMessages } from '../messages/queued-messages.ts'
import type { ChatSnapshot, ComposedMessage, QueuedChatMessage, SendOptions } from '../messages/types.ts'
import { readUnsent, writeUnsent } from '../messages/unsent.ts'
import type { ChatRun } from './chat-run.ts'
import type { RunBinding } from './run-binding.ts'

export interface FollowUpsHost {
  conversationId: string
  run: () => ChatRun | undefined
  /** False while the conversation takes no messages. */
  isOpen: () => boolean
  send: (message: ComposedMessage, options: SendOptions) => Promise<boolean>
  changed: () => void
}

interface ShownQueue {
  isHeld: boolean
  queued: readonly QueuedChatMessage[]
  run: ChatRun | undefined
  shown: ChatSnapshot['queuedMessages']
}

/** What the user writes while a turn is running: it waits for the end of the turn, or goes into it. */
export class FollowUps {
  readonly #host: FollowUpsHost
  readonly #queue: QueuedMessages
  #isDraining = false
  #isSteering = false
  #isSteeringQueued = false
  /** The next message waits for the user, because there is no turn whose end would send it. */
  #isHeld = false
  /** What the view has of the queue, and what it was made from. */
  #last: ShownQueue = { isHeld: false, queued: [], run: undefined, shown: [] }

  constructor(host: FollowUpsHost) {
    this.#host = host
    this.#queue = new QueuedMessages(() => {
      const queued = this.#queue.getMessages(host.conversationId)
      const kept = queued.map(({ binding: _, ...message }) => message)
      writeUnsent(this.#key, kept.length > 0 ? kept : undefined)
      host.changed()
    })
  }

  get #key(): string {
    return `queue:${this.#host.conversationId}`
  }

  /** Brings back what still waited when the chat was closed. */
  restore(): void {
    this.#isHeld = true
    this.#queue.restoreMessages(this.#host.conversationId, readUnsent(this.#key) ?? [])
  }

  /** `binding`: of the turn that it waits for. */
  enqueue(
    { files, text }: ComposedMessage,
    contextItems: readonly ContextItem[],
    target: RunTarget,
    binding?: RunBinding,
  ): void {
    const { driverId, model = null, reasoningEffort } = target
    this.#isHeld = this.#host.run() === undefined
    this.#queue.enqueueMessage(this.#host.conversationId, {
      binding,
      contextItems,
      driverId,
      files,
      model,
      reasoningEffort,
      text: text.trim(),
    })
  }

  /** Sends what was written first, as soon as no turn is running. */
  async drain(): Promise<void> {
    const { conversationId, isOpen, run, send } = this.#host
    if (!isOpen() || run() || this.#isDraining || this.#isSteeringQueued) return
    const [next] = this.#queue.getMessages(conversationId)
    if (!next) return
    this.#isDraining = true
    this.#isHeld = false
    this.#queue.removeMessage(conversationId, next.id)
    const isSent = await send(next, next)
    this.#isDraining = false
    if (isSent) return this.drain()
    this.#isHeld = true
    this.#queue.prependMessage(conversationId, next)
    toast.warning('The queued query could not be sent.')
  }

  /**
   * Keeps what waits until the user sends it. For a turn that was given up before it ran, or that is archived: the
   * next message is sent when a turn ends, and this one never does.
   */
  hold(): void {
    this.#isHeld = true
  }

  /** Sends one that waits for the user. The others follow it. */
  sendHeld(id: string): Promise<void> {
    const [first] = this.#queue.getMessages(this.#host.conversationId)
    if (first) this.reorder(id, first.id)
    return this.drain()
  }

  /** For a message that is tried again by other means. Answers whether it was there. */
  removeText(text: string): boolean {
    const { conversationId } = this.#host
    const queued = this.#queue.getMessages(conversationId).find(message => message.text === text.trim())
    if (queued) this.remove(queued.id)
    return queued !== undefined
  }

  remove(id: string): void {
    this.#queue.removeMessage(this.#host.conversationId, id)
  }

  reorder(id: string, targetId: string): void {
    this.#queue.reorderMessage(this.#host.conversationId, id, targetId)
  }

  recall(id: string, restore: (message: QueuedChatMessage) => boolean): void {
    if (this.#isSteeringQueued) toast.warning('Wait for the queued steer to finish before editing.')
    else this.#queue.recallMessage(this.#host.conversationId, id, restore)
  }

  clear(): void {
    this.#queue.clear(this.#host.conversationId)
  }

  async steerQueued(id: string): Promise<void> {
    const message = this.#queue.getMessages(this.#host.conversationId).find(message => message.id === id)
    if (!message || this.#isSteeringQueued) return
    this.#isSteeringQueued = true
    const outcome = await this.#steer(message, message.contextItems, true)
    this.#isSteeringQueued = false
    if (outcome === 'accepted') this.remove(id)
    void this.drain()
  }

  async steer(message: ComposedMessage, contextItems: readonly ContextItem[]): Promise<boolean> {
    const outcome = await this.#steer(message, contextItems, false)
    if (outcome === 'accepted') toast.success('Steer accepted; it will apply at the next safe boundary.')
    return outcome !== 'refused'
  }

  async #steer(
    message: ComposedMessage,
    contextItems: readonly ContextItem[],
    isFromQueue: boolean,
  ): Promise<'accepted' | 'queued' | 'refused'> {
    const files = addCanvasImageAttachments(message.files, contextItems)
    const text = attachmentOnlyPrompt(message.text.trim(), files)
    const run = this.#host.run()
    const refuse = (warning: string) => {
      toast.warning(warning)
      return 'refused' as const
    }
    if (!text || !this.#host.isOpen()) return 'refused'
    if (this.#isSteering) return refuse('A steer is being submitted, please wait.')
    if (!run?.canSteer) return refuse('The current task does not support steering.')

    const sendNext = (told: string) => {
      this.enqueue(message, contextItems, run.target, run.binding)
      void this.drain()
      toast.success(told)
      return 'queued' as const
    }
    if (!canSteerWithContext(contextItems, run.steerContexts)) {
      return isFromQueue ? 'refused' : sendNext('Your new context will be sent with the next queued query.')
    }

    const problem = attachmentCheckError(run.target.driverId, files, 'turn')
    if (problem) return refuse(problem)

    this.#isSteering = true
    const mayWrite = () => this.#host.isOpen() && [undefined, run].includes(this.#host.run())
    const { accepted, fallback, reason } = await run.steer({ files, text }, contextItems, mayWrite)
    this.#isSteering = false
    if (accepted) return 'accepted'
    if (!this.#host.isOpen()) return 'refused'
    if (fallback !== 'new-run') return refuse(reason ?? 'The current task cannot accept this steer.')
    if (!isFromQueue) return sendNext('The Agent is finishing the current turn; your next query is queued.')
    toast.success('The Agent is finishing the current turn; your query stays queued.')
    return 'refused'
  }

  /** The same list until something about it changes. */
  describe(): ChatSnapshot['queuedMessages'] {
    const queued = this.#queue.getMessages(this.#host.conversationId)
    const run = this.#host.run()
    const isHeld = this.#isHeld && run === undefined
    const last = this.#last
    if (queued !== last.queued || run !== last.run || isHeld !== last.isHeld) {
      const shown = queued.map(message => ({
        ...message,
        isHeld,
        steerable: run?.canSteer === true && canSteerWithContext(message.contextItems, run.steerContexts),
      }))
      this.#last = { isHeld, queued, run, shown }
    }
    return this.#last.shown
  }
}
