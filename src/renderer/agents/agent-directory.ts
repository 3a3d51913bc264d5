import { AGENT_DRIVER_IDS, type AgentModelCatalog, needsProgram } from '../../shared/agent-drivers.ts'
import { onLoginUserChange } from '../account/login-session.ts'
import { ipc } from '../base/ipc.ts'
import { type ReadableStore, ValueStore } from '../base/value-store.ts'
import type { AgentDriverOption } from './agent-choice.ts'
import { AGENT_DRIVER_OPTIONS, mergeDriverStatus } from './agent-choice.ts'

type AgentClient = typeof ipc.client.agent

export interface AgentDirectorySnapshot {
  readonly drivers: readonly AgentDriverOption[]
  /** Until it is known which agents there are. */
  readonly checking: boolean
  readonly modelCatalogs: readonly AgentModelCatalog[]
}

/** Which agents this machine has and which models they offer, for every chat of the window. */
export class AgentDirectory {
  readonly #agent: AgentClient
  readonly #snapshot = new ValueStore<AgentDirectorySnapshot>({
    drivers: AGENT_DRIVER_OPTIONS,
    checking: true,
    modelCatalogs: [],
  })
  #statusRequest = 0
  #modelRequest = 0
  #refreshing = false

  constructor(agent: AgentClient) {
    this.#agent = agent
  }

  get snapshot(): ReadableStore<AgentDirectorySnapshot> {
    return this.#snapshot
  }

  /** Resolves as soon as it is known which agents there are. */
  checked(): Promise<void> {
    if (!this.#snapshot.get().checking) return Promise.resolve()
    return new Promise(resolve => {
      const stop = this.#snapshot.subscribe(() => {
        if (this.#snapshot.get().checking) return
        stop()
        resolve()
      })
    })
  }

  /** Looks at what is known; `refresh` asks the agents themselves. The latest answer counts. */
  async load({ refresh = false } = {}): Promise<void> {
    await Promise.all([this.#loadStatuses(refresh), refresh ? this.refreshModels() : this.#loadModels()])
  }

  async #loadStatuses(refresh: boolean): Promise<void> {
    this.#statusRequest += 1
    const request = this.#statusRequest
    const statuses = await this.#agent
      .getDriverStatuses(refresh ? { refresh } : undefined)
      .catch(() => undefined)
    if (request !== this.#statusRequest) return
    const drivers =
      statuses &&
      AGENT_DRIVER_OPTIONS.map(option =>
        mergeDriverStatus(
          option,
          statuses.find(status => status.id === option.id),
        ),
      )
    // Without an answer, what was known stays: a failed look is no reason to lock every chat.
    this.#change({ checking: false, ...(drivers && { drivers }) })
  }

  async #loadModels(): Promise<void> {
    if (this.#refreshing) return
    this.#modelRequest += 1
    const request = this.#modelRequest
    const modelCatalogs = await this.#agent.listModels().catch(() => undefined)
    if (modelCatalogs && request === this.#modelRequest) this.#change({ modelCatalogs })
  }

  /** Asks the agents for their models. Each one's show as soon as it has answered. */
  async refreshModels(): Promise<void> {
    this.#modelRequest += 1
    const request = this.#modelRequest
    this.#refreshing = true
    await Promise.allSettled(
      AGENT_DRIVER_IDS.map(async driverId => {
        const answer = await this.#agent.listModels({ driverId, refresh: true })
        const fresh = answer.find(catalog => catalog.driverId === driverId)
        if (fresh && request === this.#modelRequest) this.#take(fresh)
      }),
    )
    if (request === this.#modelRequest) this.#refreshing = false
  }

  /** Who is signed in decides what the agents without a program can do and which models they offer. */
  async accountChanged(): Promise<void> {
    await Promise.allSettled([
      this.#loadStatuses(false),
      ...AGENT_DRIVER_IDS.filter(id => !needsProgram(id)).map(async driverId => {
        for (const catalog of await this.#agent.listModels({ driverId, refresh: true })) this.#take(catalog)
      }),
    ])
  }

  #take(fresh: AgentModelCatalog): void {
    const known = this.#snapshot.get().modelCatalogs
    this.#change({
      modelCatalogs: AGENT_DRIVER_IDS.flatMap(id =>
        id === fresh.driverId ? fresh : (known.find(catalog => catalog.driverId === id) ?? []),
      ),
    })
  }

  #change(changes: Partial<AgentDirectorySnapshot>): void {
    this.#snapshot.set({ ...this.#snapshot.get(), ...changes })
  }
}

export const agentDirectory = new AgentDirectory(ipc.client.agent)
onLoginUserChange(() => void agentDirectory.accountChanged())
