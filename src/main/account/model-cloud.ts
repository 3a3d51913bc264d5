import { CloudApiClient } from './cloud-api-client.ts'
import type { CloudAuthClient, Fetch } from './cloud-auth-client.ts'
import { KeptAuthorization } from './kept-authorization.ts'

/** What an agent needs of the cloud. Its requests follow each other closely, so they share an authorisation. */
export interface ModelCloud {
  authorization: KeptAuthorization
  createScope: CloudApiClient['createScope']
  fetch: Fetch
  models: CloudApiClient['models']
}

export function createModelCloud(auth: CloudAuthClient, fetch: Fetch): ModelCloud {
  const authorization = new KeptAuthorization(() => auth.getServiceAuthorization())
  const kept = new CloudApiClient(() => authorization.get(), fetch)
  // Rare enough for an authorisation of its own, which the cloud can't have taken back meanwhile.
  const fresh = new CloudApiClient(signal => auth.getServiceAuthorization(signal), fetch)
  return {
    authorization,
    createScope: (...scope) => kept.createScope(...scope),
    fetch,
    models: signal => fresh.models(signal),
  }
}
