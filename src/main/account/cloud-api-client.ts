/*
 * Calls the cloud for the signed-in user and hands an answer over only if the session it was asked
 * with is still the stored one. The public methods that fetch something go through #call, which
 * opens a scope, sends the request, checks the session again and parses the answer with the given
 * schema. A scope joins an authorisation to a signal that aborts when the user changes. Whoever
 * opens one must dispose of it, or its listener stays registered.
 */
import type { z } from 'zod'
import { cloudAddress } from './cloud-addresses.ts'
import type { Fetch, ServiceAuthorization } from './cloud-auth-client.ts'
import { accountChanged, CloudAuthError, cloudHttpError, cloudUnreachable } from './cloud-error.ts'
import {
  CLOUD_MODELS_SCHEMA,
  type CloudModels,
  CREATE_ORDER_RESPONSE_SCHEMA,
  CREDIT_BALANCE_SCHEMA,
  CREDIT_ENTRIES_SCHEMA,
  CREDIT_PRODUCTS_SCHEMA,
  type CreditBalance,
  type CreditEntries,
  type NewOrder,
  ORDER_STATUS_SCHEMA,
  type Order,
  PORTAL_SCHEMA,
  SUBSCRIPTION_SCHEMA,
  type Subscription,
} from './cloud-records.ts'
import { onCloudUserChanged } from './cloud-user-changes.ts'

/**
 * Counted from the request itself; the authorisation is fetched before this timer starts.
 */
const CALL_LIMIT_MS = 15_000

/** The time in which one user's authorisation is used. Its signal aborts when another user is signed in. */
export interface CloudScope {
  auth: ServiceAuthorization
  signal: AbortSignal
  /**
   * Stops listening for user changes. Afterwards the signal follows just the caller's own, if one
   * was given.
   */
  dispose(): void
}

interface CallOptions {
  method?: 'GET' | 'POST'
  body?: string
  signal?: AbortSignal
  /** Fails the call when someone else has signed in since an earlier one. */
  userId?: string
}

/** The user's credits, orders and models. */
export class CloudApiClient {
  readonly #authorize: (signal?: AbortSignal) => Promise<ServiceAuthorization>
  readonly #fetch: Fetch

  constructor(authorize: (signal?: AbortSignal) => Promise<ServiceAuthorization>, fetch: Fetch) {
    this.#authorize = authorize
    this.#fetch = fetch
  }

  /**
   * The order closes a gap: the listener is added once the user is known, and the session is
   * checked after that. A change before the listener is found by the check, a later one by the
   * listener.
   */
  async createScope(signal?: AbortSignal, expectedUserId?: string): Promise<CloudScope> {
    const auth = await this.#authorize(signal)
    if (expectedUserId !== undefined && expectedUserId !== auth.userId) throw accountChanged()
    const changed = new AbortController()
    const dispose = onCloudUserChanged(userId => {
      // News of the same user leaves the calls running, while undefined counts as someone else.
      // The abort reason is the very error that #call later throws.
      if (userId !== auth.userId) changed.abort(accountChanged())
    })
    // Whoever signed in before the listener stood is found here.
    if (!(await auth.isCurrent())) {
      dispose()
      throw accountChanged()
    }
    return { auth, dispose, signal: AbortSignal.any([changed.signal, ...(signal ? [signal] : [])]) }
  }

  /**
   * The first answer settles whose account this is. The later calls pass that userId and fail if
   * someone else has signed in, so one user's balance is never shown with another's entries.
   */
  async account(): Promise<{
    balance: CreditBalance
    entries: CreditEntries['entries']
    subscription: Subscription
    userId: string
  }> {
    const { data: balance, userId } = await this.#call('/v1/me/balance', CREDIT_BALANCE_SCHEMA)
    const { data } = await this.#call('/v1/me/entries?limit=20', CREDIT_ENTRIES_SCHEMA, { userId })
    const { data: subscription } = await this.#call('/v1/me/subscription', SUBSCRIPTION_SCHEMA, { userId })
    return { balance, entries: data.entries, subscription, userId }
  }

  async products(): Promise<z.infer<typeof CREDIT_PRODUCTS_SCHEMA>> {
    return (await this.#call('/v1/products', CREDIT_PRODUCTS_SCHEMA)).data
  }

  async models(signal?: AbortSignal): Promise<CloudModels> {
    return (await this.#call('/v1/models', CLOUD_MODELS_SCHEMA, { signal })).data.models
  }

  async order(purchaseId: string): Promise<Order> {
    return (await this.#call(`/v1/orders/${encodeURIComponent(purchaseId)}`, ORDER_STATUS_SCHEMA)).data
  }

  async createOrder(stripePriceId: string): Promise<NewOrder> {
    const body = JSON.stringify({ stripe_price_id: stripePriceId })
    return (await this.#call('/v1/orders', CREATE_ORDER_RESPONSE_SCHEMA, { method: 'POST', body })).data
  }

  async portal(): Promise<string> {
    return (await this.#call('/v1/me/subscription/portal', PORTAL_SCHEMA, { method: 'POST' })).data.portal_url
  }

  /**
   * Returns the user's id with the data, so that a caller can hold its next calls to the same
   * user.
   */
  async #call<T>(
    path: string,
    schema: z.ZodType<T>,
    { signal, userId, ...options }: CallOptions = {},
  ): Promise<{ data: T; userId: string }> {
    const scope = await this.createScope(signal, userId)
    const { auth } = scope
    try {
      const response = await this.#fetch(`${cloudAddress('api')}${path}`, {
        ...options,
        credentials: 'omit',
        headers: { Authorization: `Bearer ${auth.token}`, 'Content-Type': 'application/json' },
        redirect: 'error',
        signal: AbortSignal.any([scope.signal, AbortSignal.timeout(CALL_LIMIT_MS)]),
      })
      const body: unknown = await response.json()
      scope.signal.throwIfAborted()
      // Catches what the signal misses: the same user signing in anew doesn't abort the scope, but
      // the stored token then differs.
      if (!(await auth.isCurrent())) throw accountChanged()
      if (!response.ok) throw cloudHttpError(response.status)
      return { data: schema.parse(body), userId: auth.userId }
    } catch (error) {
      if (error instanceof CloudAuthError) throw error
      const reason: unknown = scope.signal.reason
      // An aborted fetch may reject with an error of its own, so the scope's reason is looked at
      // first. The time limit isn't part of the scope's signal and therefore ends as
      // cloudUnreachable, as does an answer that fails its schema.
      throw reason instanceof CloudAuthError ? reason : cloudUnreachable(error)
    } finally {
      scope.dispose()
    }
  }
}
