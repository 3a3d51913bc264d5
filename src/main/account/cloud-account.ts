/*
 * Creates the account's objects when first asked for and hands out the same ones from then on. One
 * session store lies beneath the sign-in client, and that client authorises both the cloud API and
 * the model cloud. The store is given notifyCloudUserChanged, which reaches the listeners that end
 * calls made for another user.
 */
import { net, safeStorage } from 'electron'
import { userDataPath } from '../base/app-paths.ts'
import { AuthSessionStore } from './auth-session-store.ts'
import { CloudApiClient } from './cloud-api-client.ts'
import { CloudAuthClient } from './cloud-auth-client.ts'
import { notifyCloudUserChanged } from './cloud-user-changes.ts'
import { endedBySignal } from './ended-by-signal.ts'
import { createModelCloud, type ModelCloud } from './model-cloud.ts'

/** The one account of the running application. */

/** The platform's own requests go through the system's proxy and trust its certificates. */
const platformFetch = endedBySignal((address, options) => net.fetch(address, options))

let store: AuthSessionStore | undefined
let auth: CloudAuthClient | undefined
let api: CloudApiClient | undefined
let models: ModelCloud | undefined

export function authSessionStore(): AuthSessionStore {
  store ??= new AuthSessionStore(userDataPath('auth-session.json'), safeStorage, notifyCloudUserChanged)
  return store
}

export function cloudAuthClient(): CloudAuthClient {
  auth ??= new CloudAuthClient(authSessionStore(), platformFetch)
  return auth
}

export function cloudApiClient(): CloudApiClient {
  // The sign-in client is looked up when a call needs authorising, so building this one creates
  // neither it nor the store.
  api ??= new CloudApiClient(signal => cloudAuthClient().getServiceAuthorization(signal), platformFetch)
  return api
}

export function modelCloud(): ModelCloud {
  models ??= createModelCloud(cloudAuthClient(), platformFetch)
  return models
}
