import type { LanguageModel, LanguageModelMiddleware } from 'ai'
import { cloudAddress } from '../../../account/cloud-addresses.ts'
import type { Fetch } from '../../../account/cloud-auth-client.ts'
import { accountChanged } from '../../../account/cloud-error.ts'
import type { CloudModels } from '../../../account/cloud-records.ts'
import type { ModelCloud } from '../../../account/model-cloud.ts'

async function importKit() {
  const [ai, { createAnthropic }, { createOpenAICompatible }] = await Promise.all([
    import('ai'),
    import('@ai-sdk/anthropic'),
    import('@ai-sdk/openai-compatible'),
  ])
  // What it warns of is for whoever writes the request, not for the user's log.
  Object.assign(globalThis, { AI_SDK_LOG_WARNINGS: false })
  return { ...ai, createAnthropic, createOpenAICompatible }
}
export type Kit = Awaited<ReturnType<typeof importKit>>

let kit: Promise<Kit> | undefined

/** The libraries are heavy, and most starts of the application don't need them. */
export function loadKit(): Promise<Kit> {
  kit ??= importKit()
  return kit
}

type ServedModel = ReturnType<ReturnType<Kit['createAnthropic']>['languageModel']>

/** The one that was asked last. A new one works out first how it will check what the service answers. */
const latest = new WeakMap<ModelCloud, { key: string; served: ServedModel }>()

/** One of the cloud's models, by the road that it is reached on, for one user. */
export function languageModel(
  kit: Kit,
  { model, protocol }: CloudModels[number],
  { cloud, userId }: { cloud: ModelCloud; userId: string },
  middleware: LanguageModelMiddleware,
): LanguageModel {
  const baseURL = `${cloudAddress('api')}/v1`
  const key = JSON.stringify([baseURL, model, protocol, userId])
  const known = latest.get(cloud)
  if (known?.key === key) return kit.wrapLanguageModel({ middleware, model: known.served })
  const settings = { baseURL, fetch: requestsOf(userId, cloud) as typeof globalThis.fetch }
  const provider =
    protocol === 'anthropic-messages'
      ? // Without a token it would look for a key of the user's own; the requests bring theirs.
        kit.createAnthropic({ ...settings, authToken: 'per-request' })
      : kit.createOpenAICompatible({ ...settings, includeUsage: true, name: 'corvana' })
  const served = provider.languageModel(model)
  latest.set(cloud, { key, served })
  return kit.wrapLanguageModel({ middleware, model: served })
}

/**
 * Requests in the name of one user. A token ends after minutes, a run may take hours: each request has one that still
 * holds, and one more try with another when the cloud refuses it.
 */
function requestsOf(userId: string, { authorization, fetch }: ModelCloud): Fetch {
  return async (address, options) => {
    const send = async (refused?: string) => {
      const { token, userId: sender } = await authorization.get({ refused })
      if (sender !== userId) throw accountChanged()
      const headers = new Headers(options?.headers)
      headers.set('Authorization', `Bearer ${token}`)
      const response = await fetch(address, { ...options, credentials: 'omit', headers, redirect: 'error' })
      return { response, token }
    }
    const { response, token } = await send()
    if (response.status !== 401) return response
    void response.body?.cancel()
    return (await send(token)).response
  }
}
