import { CloudApiClient } from './cloud-api-client.ts'
import type { CloudAuthClient, Fetch } from './cloud-auth-client.ts'
import { KeptAuthorization } from './kept-authorization.ts'

/** What an agent needs of the cloud. Its requests follow each other closely, so they share an authorisation. */
export interface ModelCloud {
  api: Pick<CloudApiClient, 'createScope' | 'models'>
  authorization: KeptAuthorization
  fetch: Fetch
}

export function createModelCloud(auth: CloudAuthClient, fetch: Fetch): ModelCloud {
  const authorization = new KeptAuthorization(() => auth.getServiceAuthorization())
  return { api: new CloudApiClient(() => authorization.get(), fetch), authorization, fetch }
}
