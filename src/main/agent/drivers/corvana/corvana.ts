/*
 * Answers runs with cloud models, reached through one `ModelCloud` that the driver's methods share
 * and that is connected on first use. `stream` returns its event queue at once while `playRun`
 * fills it in the background. The model list kept from the last fetch serves lookups by runs and
 * by `prewarm`.
 */
import { AGENT_DRIVER_CAPABILITIES, type ModelCatalogEntry } from '../../../../shared/agent-drivers.ts'
import type { AgentRunEvent } from '../../../../shared/agent-tools/agent-run.ts'
import type { CloudModels } from '../../../account/cloud-records.ts'
import type { ModelCloud } from '../../../account/model-cloud.ts'
import { UserError } from '../../../base/user-error.ts'
import type { AgentDriver } from '../driver.ts'
import { EventQueue } from '../event-queue.ts'
import { answerToolCall } from '../tool-bridge.ts'
import { loadKit } from './language-model.ts'
import { playRun } from './run.ts'

/** Corvana's own agent: it needs no program, works through the user's account and has the workspace's tools alone. */
export function createCorvanaDriver(connect: () => Promise<ModelCloud>): AgentDriver {
  // The promise is kept, not its result, so that calls that overlap share one `connect`.
  let cloud: Promise<ModelCloud> | undefined
  let models: CloudModels = []

  function cloudOf(): Promise<ModelCloud> {
    cloud ??= connect()
    return cloud
  }

  async function listModels(signal?: AbortSignal): Promise<CloudModels> {
    models = await (await cloudOf()).models(signal)
    return models
  }

  async function findModel(id: string | undefined, signal?: AbortSignal): Promise<CloudModels[number]> {
    const find = (list: CloudModels) => list.find(({ model }) => id === undefined || model === id)
    // With `a` and `b` in the kept list, `b` needs no request, no id gives `a`, and `c` costs one
    // fetch before the error.
    const found = find(models) ?? find(await listModels(signal))
    if (found) return found
    throw new UserError('This model is not available to your account. Choose another model.')
  }

  return {
    id: 'pi',
    capabilities: AGENT_DRIVER_CAPABILITIES.pi,

    stream(request) {
      const events = new EventQueue<AgentRunEvent>()
      // Connecting happens inside the async function, so its failure reaches `events.fail` instead
      // of being thrown by `stream`.
      const play = async () =>
        playRun(request, { cloud: await cloudOf(), findModel }, event => events.push(event))
      play().then(
        () => events.end(),
        error => events.fail(error),
      )
      return events
    },
    steer: async () => ({ accepted: false, fallback: 'new-run' }),
    respondToToolCall: answerToolCall,

    listModels: async ({ signal }) => (await listModels(signal)).map(catalogEntry),

    /** While the user writes, so that his message goes out at once. */
    async prewarm({ model }) {
      const { authorization } = await cloudOf()
      // `findModel` fills the kept list here, which spares the run that request.
      await Promise.all([loadKit(), authorization.get(), findModel(model)])
      return { prewarmed: true }
    },

    listCommands: async () => [],
    // It keeps no sessions.
    releaseSessions: async () => 0,
    releaseSessionMappings: () => {},
  }
}

/**
 * The first entry is the default because `findModel` takes it, too, when no id is given.
 */
const catalogEntry = ({ model }: CloudModels[number], index: number): ModelCatalogEntry => ({
  id: model,
  displayName: model,
  ...(index === 0 && { isDefault: true }),
})

/**
 * The account module is imported only when something first needs the cloud.
 */
export const corvanaDriver = createCorvanaDriver(async () =>
  (await import('../../../account/cloud-account.ts')).modelCloud(),
)
