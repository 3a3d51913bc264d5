/*
 * Works out where a chat's messages go: the agent, the model and the reasoning effort. Two layers
 * feed the answer, the choices shared through a `ModelChoices` store and, for a chat that keeps
 * its own, the target of its last answer. Choosing writes to the store and also to the own target
 * if that belongs to the same agent; reading prefers the own target as long as its model is still
 * offered. Both the view's fields and the target of a message come from `targetOf`, so they follow
 * the same rules.
 */
import type { AgentDriverId, ReasoningEffort } from '../../shared/agent-drivers.ts'
import { disposeAll } from '../../shared/disposers.ts'
import {
  effortAfterModelChange,
  fallbackInstalledDriver,
  findSelectedModel,
  isAgentDriverId,
  onDefaultDriverChange,
  readDefaultAgentDriver,
  resolveReasoningEffort,
} from '../agents/agent-choice.ts'
import type { AgentDirectory } from '../agents/agent-directory.ts'
import type { RunTarget } from './messages/new-messages.ts'
import type { ChatMessage, ChatSnapshot, SendOptions } from './messages/types.ts'
import { everybodysChoices, type ModelChoice, type ModelChoices } from './model-choices.ts'

export interface ChatAgentSetup {
  /** The agent that the chat is meant for. */
  driverId?: AgentDriverId
  /** It is that one, wherever it is installed: nobody chooses another. */
  isFixed?: boolean
  /**
   * Where choices are read and written; without it they are the ones shared by all chats.
   */
  choices?: ModelChoices
  /** It goes on with the model and effort of its last answer, whatever was chosen elsewhere since. */
  keepsItsOwn?: boolean
}

/** The agent that one chat writes to, with its model and effort. */
export class ChatAgent {
  readonly #agents: AgentDirectory
  readonly #choices: ModelChoices
  readonly #keepsItsOwn: boolean
  readonly isFixed: boolean
  /**
   * What was asked for, which may not be installed; read `selected` for the agent that is really
   * used.
   */
  #chosen: AgentDriverId
  /**
   * Stays undefined unless `keepsItsOwn` is set, and counts only for the agent that it names.
   */
  #own: RunTarget | undefined

  constructor(
    agents: AgentDirectory,
    { choices = everybodysChoices, driverId, isFixed = false, keepsItsOwn = false }: ChatAgentSetup = {},
  ) {
    this.#agents = agents
    this.#choices = choices
    this.#keepsItsOwn = keepsItsOwn
    this.isFixed = isFixed
    this.#chosen = driverId ?? readDefaultAgentDriver() ?? 'codex'
  }

  /**
   * Worked out anew on each read, so the chat returns to the chosen agent once the directory lists
   * it as installed.
   */
  get selected(): AgentDriverId {
    return fallbackInstalledDriver(this.#chosen, this.#agents.snapshot.get().drivers)
  }

  /**
   * `changed` is called for news from the directory or the choices, and for a new default agent if
   * the chat may follow it. The returned function ends all three subscriptions.
   */
  listen({
    changed,
    mayFollowDefault,
  }: {
    changed: () => void
    mayFollowDefault: () => boolean
  }): () => void {
    const disposers = [
      this.#agents.snapshot.subscribe(changed),
      this.#choices.subscribe(changed),
      onDefaultDriverChange(driverId => {
        if (!mayFollowDefault()) return
        this.select(driverId)
        changed()
      }),
    ]
    return () => disposeAll(disposers)
  }

  /**
   * Unknown ids are ignored without an error, as is every choice in a fixed chat. Stored messages
   * and default changes come through here too, so neither can move a fixed chat.
   */
  select(driverId: string): void {
    if (isAgentDriverId(driverId) && !this.isFixed) this.#chosen = driverId
  }

  /** A conversation that is opened again goes on with the agent that wrote it, or was to. */
  continueWith(messages: readonly ChatMessage[]): void {
    // The agent comes from the last message that names one, but model and effort only from the
    // last answer. If the two differ, the own target belongs to the other agent and the selected
    // one uses the shared choice.
    const last = messages.findLast(({ metadata }) => metadata?.driverId)
    if (last?.metadata?.driverId) this.select(last.metadata.driverId)
    const { driverId, model, reasoningEffort } = messages.findLast(isAnswer)?.metadata ?? {}
    if (driverId) this.answersWith({ driverId, model, reasoningEffort })
  }

  answersWith(target: RunTarget): void {
    if (this.#keepsItsOwn) this.#own = target
  }

  /**
   * Leaves the selected agent as it is. If the model is not in the catalogs, no effort is passed
   * on and the earlier one stays.
   */
  selectModel(driverId: AgentDriverId, modelId: string): void {
    const model = findSelectedModel(this.#agents.snapshot.get().modelCatalogs, driverId, modelId)
    const effort = model && effortAfterModelChange(model, driverId, this.#choiceOf(driverId).effort)
    this.#choose(driverId, { model: modelId, ...(effort && { effort }) })
  }

  selectReasoningEffort(effort: ReasoningEffort): void {
    this.#choose(this.selected, { effort })
  }

  #choose(driverId: AgentDriverId, choice: Partial<ModelChoice>): void {
    if (this.#own?.driverId === driverId) {
      // Fills up the part that was not chosen: with an own target of `gpt-b` and low, choosing
      // high gives `gpt-b` and high. The own target is set before the store, so anyone told of the
      // store's change already reads the new one.
      const { effort, model } = { ...this.#choiceOf(driverId), ...choice }
      this.#own = { driverId, model, reasoningEffort: effort }
    }
    this.#choices.choose(driverId, choice)
  }

  #choiceOf(driverId: AgentDriverId): ModelChoice {
    const chosen = this.#choices.of(driverId)
    const own = this.#own?.driverId === driverId ? this.#own : undefined
    if (!own || !this.#isOffered(driverId, own.model)) return chosen
    // An answer without an effort borrows the chosen one, but a missing model is not borrowed.
    return { effort: own.reasoningEffort ?? chosen.effort, model: own.model }
  }

  /** An old conversation may have been written with a model that is gone. */
  #isOffered(driverId: AgentDriverId, model: string | undefined): boolean {
    const { modelCatalogs } = this.#agents.snapshot.get()
    // While the agent has no list, or an empty one, nothing can be ruled out, so the chat's own
    // model is kept.
    const isKnown = modelCatalogs.some(catalog => catalog.driverId === driverId && catalog.models.length > 0)
    return !isKnown || model === undefined || findSelectedModel(modelCatalogs, driverId, model) !== undefined
  }

  /** Where a message goes that is sent with these options. */
  targetOf({ driverId = this.selected, model, reasoningEffort }: SendOptions = {}): RunTarget {
    const choice = this.#choiceOf(driverId)
    // Undefined means that the sender left the model open and the choice applies; null means
    // explicitly no model, so the choice is not used.
    const modelId = model === undefined ? choice.model : (model ?? undefined)
    const entry = findSelectedModel(this.#agents.snapshot.get().modelCatalogs, driverId, modelId)
    const effort = resolveReasoningEffort(driverId, reasoningEffort, choice.effort, entry)
    // Model and effort are left out when there is none, instead of being present as undefined.
    return { driverId, ...(modelId && { model: modelId }), ...(effort && { reasoningEffort: effort }) }
  }

  /** Why nothing can be sent to an agent now. */
  refusalOf(driverId: AgentDriverId): string | undefined {
    const { checking, drivers } = this.#agents.snapshot.get()
    if (checking) return 'Provider availability is still being checked. Try again in a moment.'
    // Only an agent listed as not installed is refused; one that is missing from the list passes.
    return drivers.some(({ id, installed }) => id === driverId && !installed)
      ? 'This Agent is not installed on this device. Choose Corvana Agent or install the selected runtime.'
      : undefined
  }

  /** What the view shows of it. */
  fields(): Pick<
    ChatSnapshot,
    'drivers' | 'modelCatalogs' | 'reasoningEffort' | 'selectedDriverId' | 'selectedModel' | 'submitDisabled'
  > {
    const { checking, drivers, modelCatalogs } = this.#agents.snapshot.get()
    const { driverId, model, reasoningEffort } = this.targetOf()
    return {
      drivers,
      modelCatalogs,
      reasoningEffort,
      selectedDriverId: driverId,
      selectedModel: model,
      submitDisabled: checking,
    }
  }
}

/**
 * Answers that do not name their agent are skipped, since no target can be made from them.
 */
const isAnswer = ({ metadata, role }: ChatMessage): boolean =>
  role === 'assistant' && metadata?.driverId !== undefined
