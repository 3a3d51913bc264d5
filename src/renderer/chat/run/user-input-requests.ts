import type { AgentDriverId } from '../../../shared/agent-drivers.ts'
import type { AgentRunEvent } from '../../../shared/agent-tools/agent-run.ts'
import type { UserInputAnswer } from '../../../shared/agent-tools/elicitation-form.ts'
import { toast } from '../../controls/toast.tsx'
import type { ChatClient } from '../messages/chat-client.ts'
import type { UserInputCard } from '../messages/types.ts'

const isPending = (card: UserInputCard) => card.status === undefined

/** The questions of one conversation's agents. What was answered stays until the next one is asked. */
export class UserInputRequests {
  readonly #client: ChatClient
  readonly #changed: () => void
  #cards: readonly UserInputCard[] = []

  constructor(client: ChatClient, changed: () => void) {
    this.#client = client
    this.#changed = changed
  }

  /** The same list until something about it changes. */
  get cards(): readonly UserInputCard[] {
    return this.#cards
  }

  /** False for an event that asks nothing. */
  take(event: AgentRunEvent, run: { runId: string; driverId: AgentDriverId }): boolean {
    const { driverId, runId } = run
    if (event.type === 'user-input-requested') {
      const { form, message, requestId, serverName } = event
      this.#add({ driverId, form, message, requestId, runId, serverName })
    } else if (event.type === 'user-input-resolved') {
      const { action: status, reason, requestId } = event
      this.#end(card => card.requestId === requestId && card.runId === runId, { reason, status })
    } else if (event.type === 'user-input-unavailable') {
      const { reason: message, serverName } = event
      const form = { type: 'object' as const, properties: {} }
      const requestId = crypto.randomUUID()
      this.#add({ driverId, form, message, requestId, runId, serverName, status: 'cancel' })
      toast.warning(`${serverName}: ${message}`)
    } else return false
    return true
  }

  /** Nobody waits for an answer any more once the run is over. */
  close(runId: string): void {
    this.#end(card => card.runId === runId, { reason: 'Run ended. Request canceled.', status: 'cancel' })
  }

  /** Why the answer wasn't taken; the question then waits for another one. */
  async answer(requestId: string, answer: UserInputAnswer): Promise<string | undefined> {
    const isAsked = (card: UserInputCard) => card.requestId === requestId && isPending(card)
    const card = this.#cards.find(isAsked)
    if (!card) return undefined
    const { driverId, runId } = card
    try {
      const result = await this.#client.agent.respondToUserInput({ answer, driverId, requestId, runId })
      if (!result.accepted) return result.reason ?? 'Couldn’t send your response. Try again.'
    } catch {
      return 'Couldn’t send your response. Retry or stop the task.'
    }
    this.#end(isAsked, { status: answer.action })
    return undefined
  }

  #add(card: UserInputCard): void {
    this.#change([...this.#cards.filter(one => isPending(one) && one.requestId !== card.requestId), card])
  }

  #end(isMeant: (card: UserInputCard) => boolean, end: Pick<UserInputCard, 'reason' | 'status'>): void {
    const ends = (card: UserInputCard) => isPending(card) && isMeant(card)
    if (this.#cards.some(ends))
      this.#change(this.#cards.map(card => (ends(card) ? { ...card, ...end } : card)))
  }

  #change(cards: readonly UserInputCard[]): void {
    this.#cards = cards
    this.#changed()
  }
}
