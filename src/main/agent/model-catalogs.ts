import { z } from 'zod'
import {
  AGENT_DRIVER_IDS,
  AGENT_DRIVERS,
  type AgentDriverId,
  type AgentModelCatalog,
  MAX_CATALOG_MODELS,
  ModelCatalogEntrySchema,
} from '../../shared/agent-drivers.ts'
import { readGlobalSettings, updateGlobalSettings } from '../project/global-settings.ts'
import type { AgentDriver } from './drivers/driver.ts'

const SETTING = 'agentModelCatalogs'
const LISTING_LIMIT_MS = 30_000

const ModelListSchema = z.array(ModelCatalogEntrySchema).max(MAX_CATALOG_MODELS)
const StoredCatalogsSchema = z.object({
  fetchedAt: z.string(),
  models: z.partialRecord(z.enum(AGENT_DRIVER_IDS), ModelListSchema),
})

/** Each agent's models: as it reported them now, else at an earlier start, else as the application knows them. */
export class ModelCatalogs {
  readonly #driverOf: (id: AgentDriverId) => AgentDriver
  readonly #catalogs = new Map<AgentDriverId, AgentModelCatalog>()
  readonly #refreshes = new Map<AgentDriverId, Promise<void>>()
  #cacheRead: Promise<void> | undefined

  constructor(driverOf: (id: AgentDriverId) => AgentDriver) {
    this.#driverOf = driverOf
  }

  /** Start-up calls it, so that the model menu is right when it first opens. */
  async warmUp(): Promise<void> {
    await this.#readCache()
    await Promise.all(AGENT_DRIVER_IDS.map(id => this.#refresh(id)))
  }

  async list(query: { driverId?: AgentDriverId; refresh: boolean }): Promise<AgentModelCatalog[]> {
    await this.#readCache()
    const ids = query.driverId ? [query.driverId] : AGENT_DRIVER_IDS
    if (query.refresh) await Promise.all(ids.map(id => this.#refresh(id)))
    return ids.map(id => this.#catalog(id))
  }

  /** The next listing asks the agents again, after an install or sign-in changed what they offer. */
  forget(): void {
    this.#catalogs.clear()
    this.#cacheRead = undefined
  }

  #catalog(driverId: AgentDriverId): AgentModelCatalog {
    return (
      this.#catalogs.get(driverId) ?? {
        driverId,
        models: [...AGENT_DRIVERS[driverId].models],
        source: 'builtin',
      }
    )
  }

  #readCache(): Promise<void> {
    this.#cacheRead ??= (async () => {
      const stored = StoredCatalogsSchema.safeParse((await readGlobalSettings())[SETTING])
      if (!stored.success) return
      for (const id of AGENT_DRIVER_IDS) {
        const models = stored.data.models[id]
        if (models && !this.#catalogs.has(id))
          this.#catalogs.set(id, { driverId: id, models, source: 'cache' })
      }
    })()
    return this.#cacheRead
  }

  /** One request to an agent at a time; a failure leaves what is known. */
  #refresh(driverId: AgentDriverId): Promise<void> {
    const running = this.#refreshes.get(driverId)
    if (running) return running
    const refresh = this.#fetch(driverId).finally(() => this.#refreshes.delete(driverId))
    this.#refreshes.set(driverId, refresh)
    return refresh
  }

  async #fetch(driverId: AgentDriverId): Promise<void> {
    try {
      const listing = this.#driverOf(driverId).listModels?.({ signal: AbortSignal.timeout(LISTING_LIMIT_MS) })
      const models = ModelListSchema.parse(await listing)
      if (models.length === 0) return
      this.#catalogs.set(driverId, { driverId, models, source: 'remote' })
      await this.#store()
    } catch {
      // Not installed, signed out or offline: the model menu shows the last known list.
    }
  }

  async #store(): Promise<void> {
    const known = [...this.#catalogs.values()].map(({ driverId, models }) => [driverId, models])
    await updateGlobalSettings({
      [SETTING]: { fetchedAt: new Date().toISOString(), models: Object.fromEntries(known) },
    })
  }
}
