import type { AgentDriverId, ReasoningEffort } from '../../shared/agent-drivers.ts'
import { disposeAll } from '../../shared/disposers.ts'
import {
  effortAfterModelChange,
  fallbackInstalledDriver,
  findSelectedModel,
  isAgentDriverId,
  onDefaultDriverChange,
  readCodexReasoningEffort,
  readDefaultAgentDriver,
  readModelSelectionByDriver,
  resolveReasoningEffort,
  writeCodexReasoningEffort,
  writeModelSelectionByDriver,
} from '../agents/agent-choice.ts'
import type { AgentDirectory } from '../agents/agent-directory.ts'
import { onWindowEvent } from '../base/window-events.ts'
import type { RunTarget } from './messages/new-messages.ts'
import type { ChatMessage, ChatSnapshot, SendOptions } from './messages/types.ts'

/** The agent that one chat writes to. Model and effort are the user's for all chats. */
export class ChatAgent {
  readonly #agents: AgentDirectory
  #chosen: AgentDriverId
  #models = readModelSelectionByDriver()
  #effort = readCodexReasoningEffort()

  constructor(agents: AgentDirectory, driverId?: AgentDriverId) {
    this.#agents = agents
    this.#chosen = driverId ?? readDefaultAgentDriver() ?? 'codex'
  }

  get selected(): AgentDriverId {
    return fallbackInstalledDriver(this.#chosen, this.#agents.snapshot.get().drivers)
  }

  listen({
    changed,
    mayFollowDefault,
  }: {
    changed: () => void
    mayFollowDefault: () => boolean
  }): () => void {
    const disposers = [
      this.#agents.snapshot.subscribe(changed),
      onWindowEvent('corvana:agent-model-selection-change', () => {
        this.#models = readModelSelectionByDriver()
        this.#effort = readCodexReasoningEffort()
        changed()
      }),
      onDefaultDriverChange(driverId => {
        if (!mayFollowDefault()) return
        this.#chosen = driverId
        changed()
      }),
    ]
    return () => disposeAll(disposers)
  }

  select(driverId: string): void {
    if (isAgentDriverId(driverId)) this.#chosen = driverId
  }

  /** A conversation that is opened again goes on with the agent that wrote it, or was to. */
  continueWith(messages: readonly ChatMessage[]): void {
    const driverId = messages.findLast(({ metadata }) => metadata?.driverId)?.metadata?.driverId
    if (driverId) this.#chosen = driverId
  }

  selectModel(driverId: AgentDriverId, modelId: string): void {
    const model = findSelectedModel(this.#agents.snapshot.get().modelCatalogs, driverId, modelId)
    const effort = model && effortAfterModelChange(model, driverId, this.#effort)
    writeModelSelectionByDriver({ ...this.#models, [driverId]: modelId })
    if (effort) writeCodexReasoningEffort(effort)
  }

  selectReasoningEffort(effort: ReasoningEffort): void {
    writeCodexReasoningEffort(effort)
  }

  /** Where a message goes that is sent with these options. */
  targetOf({ driverId = this.selected, model, reasoningEffort }: SendOptions = {}): RunTarget {
    const modelId = model === undefined ? this.#models[driverId] : (model ?? undefined)
    const entry = findSelectedModel(this.#agents.snapshot.get().modelCatalogs, driverId, modelId)
    const effort = resolveReasoningEffort(driverId, reasoningEffort, this.#effort, entry)
    return { driverId, ...(modelId && { model: modelId }), ...(effort && { reasoningEffort: effort }) }
  }

  /** Why nothing can be sent to an agent now. */
  refusalOf(driverId: AgentDriverId): string | undefined {
    const { checking, drivers } = this.#agents.snapshot.get()
    if (checking) return 'Provider availability is still being checked. Try again in a moment.'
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
