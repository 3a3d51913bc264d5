/*
 * Collects usage events in memory and posts them in batches to an HTTP endpoint. The tracking
 * methods end in `track`, which adds the shared properties, queues the event and either flushes at
 * once or sets a timer. One flush runs at a time and empties the queue batch by batch; a batch
 * that fails twice is dropped. Nothing is queued before `configure` has named the device, while
 * collection is off, or while the service lacks an address, a token or permission.
 */
import { randomUUID } from 'node:crypto'
import { errorKindOf } from '../../shared/error-kind.ts'

export const ANALYTICS_FLUSH_DELAY_MS = 10_000
export const ANALYTICS_FLUSH_AT = 40
/**
 * More than `ANALYTICS_FLUSH_AT`, since the queue can grow past forty while an earlier batch is on
 * its way.
 */
export const ANALYTICS_BATCH_SIZE = 50
export const ANALYTICS_QUEUE_LIMIT = 500
export const ANALYTICS_REQUEST_TIMEOUT_MS = 5_000
/** The least time between two events of one key. */
export const ANALYTICS_THROTTLE_MS: Readonly<Record<string, number>> = {
  'Content Edited': 300_000,
  'Surface Used': 60_000,
}
const ANALYTICS_THROTTLE_TABLE_LIMIT = 2_000
/**
 * Must stay longer than the longest interval in `ANALYTICS_THROTTLE_MS`, now 300,000 ms; otherwise
 * clearing by age could let an event count again too early.
 */
const ANALYTICS_THROTTLE_ENTRY_TTL_MS = 600_000
const ANALYTICS_ACTIVITY_WINDOW_MS = 1_800_000
const ANALYTICS_TEXT_LIMIT = 200

type Properties = Record<string, unknown>

interface AnalyticsEventRecord {
  event: string
  properties: Properties
}

export interface AnalyticsService {
  /** Where batches go. Without address or token nothing is collected. */
  endpoint: string
  token: string
  /** Only what people use is measured, never a run of somebody who develops. */
  isAllowed: () => boolean
  fetch?: typeof fetch
}

export interface AnalyticsState {
  collectionEnabled: boolean
  installId?: string
  transportReady: boolean
}

/**
 * Counts what is used, for everybody together. No caller ever waits for it, learns of a failure, or hands it a text,
 * path or name of the user's.
 */
export class ProductAnalytics {
  readonly #service: AnalyticsService
  #isEnabled = true
  /**
   * Empty until `configure`, and as long as it is empty `track` drops events.
   */
  #deviceId = ''
  #installId = ''
  #userId: string | undefined
  #common: Properties = {}
  #projectId: string | undefined
  #queue: AnalyticsEventRecord[] = []
  #timer: NodeJS.Timeout | undefined
  /**
   * The flush under way, shared by all who call `flush` meanwhile, so that two never take from the
   * queue at once.
   */
  #flushing: Promise<void> | undefined
  /**
   * Belongs to the batch on its way; `setCollectionEnabled` aborts it.
   */
  #sending: AbortController | undefined
  readonly #oncePerSession = new Set<string>()
  readonly #throttled = new Map<string, number>()
  #activeUntil: number | undefined

  constructor(service: AnalyticsService) {
    this.#service = service
  }

  configure(identity: { appVersion: string; deviceId?: string; installId: string; platform: string }): void {
    this.#deviceId = identity.deviceId || identity.installId
    this.#installId = identity.installId
    // The old common values are spread over the defaults, so drivers set before this call survive
    // it; the install id and platform come last and are replaced.
    this.#common = {
      app_version: identity.appVersion,
      configured_drivers: [],
      ...this.#common,
      install_id: identity.installId,
      platform: identity.platform,
    }
  }

  /** Off also means that what waits is forgotten, and what is on its way is cut off. */
  setCollectionEnabled(isEnabled: boolean): void {
    this.#isEnabled = isEnabled
    if (isEnabled) return
    this.#queue = []
    // The batch on its way has already left the queue, so emptying the queue doesn't stop it.
    this.#sending?.abort()
    clearTimeout(this.#timer)
    this.#timer = undefined
  }

  identify(userId: string): void {
    this.#userId = userId
  }
  resetIdentity(deviceId: string = randomUUID()): void {
    this.#userId = undefined
    this.#deviceId = deviceId
  }
  setInstallId(id: string): void {
    this.#deviceId = id
    this.#installId = id
    this.#common = { ...this.#common, install_id: id }
  }
  setConfiguredDrivers(driverIds: readonly string[]): void {
    this.#common = { ...this.#common, configured_drivers: [...new Set(driverIds)] }
  }
  setCurrentProjectId(projectId: string | undefined): void {
    const previous = this.#projectId
    this.#projectId = projectId
    // Only a change straight from one project to another counts: A to B does, but A to none and
    // then to B doesn't. The new id is already set, so the event carries the project switched to.
    if (previous && projectId && previous !== projectId) this.track('Workspace Switched')
  }

  track(event: string, properties: Properties = {}): void {
    if (!this.#isReady) return
    // The shared values are taken now, not when sending, so an event keeps the user, device and
    // time it happened with even if somebody signs out before the flush. A property given by the
    // caller wins over a shared one of the same name.
    this.#queue.push({ event, properties: { ...this.#shared(), ...reportable(properties) } })
    // When the service can't keep up, the oldest events go first.
    this.#queue = this.#queue.slice(-ANALYTICS_QUEUE_LIMIT)
    if (this.#queue.length >= ANALYTICS_FLUSH_AT) void this.flush()
    else this.#flushLater()
  }

  trackThrottled(key: string, event: string, properties?: Properties): void {
    const interval = ANALYTICS_THROTTLE_MS[event]
    if (interval !== undefined) {
      // Checked before the time is noted, or an event that is dropped would hold back a later one
      // that could be sent.
      if (!this.#isReady) return
      const now = Date.now()
      const entry = `${event}\0${key}`
      const last = this.#throttled.get(entry)
      // Measured from the last event that counted, not the last call, so constant use still counts
      // once an interval.
      if (last !== undefined && now - last < interval) return
      this.#throttled.set(entry, now)
      this.#forgetThrottled(now)
    }
    this.track(event, properties)
  }

  trackOncePerSession(key: string, event: string, properties?: Properties): void {
    // While not ready the key isn't remembered, so the event can still count later in the session.
    if (!this.#isReady || this.#oncePerSession.has(key)) return
    this.#oncePerSession.add(key)
    this.track(event, properties)
  }

  /** After half an hour without any, the next activity begins a new session. */
  noteActivity(source: 'background_return' | 'launch' = 'background_return'): void {
    if (!this.#isReady) return
    const now = Date.now()
    const goesOn = this.#activeUntil !== undefined && now <= this.#activeUntil
    // Every activity moves the end on, so a session has no greatest length, only a longest pause.
    this.#activeUntil = now + ANALYTICS_ACTIVITY_WINDOW_MS
    if (!goesOn) this.track('App Session Started', { resumed_from: source })
  }

  trackWorkspaceSaveFailed(error: unknown): void {
    const kind = errorKindOf(error)
    // The kind is part of the key: each kind of failure counts once a session, however often
    // saving is tried again.
    this.trackOncePerSession(`workspace-save-failed:${kind}`, 'Workspace Save Failed', { error_kind: kind })
  }
  trackWorkspaceRestoreFailed(stage: string, error: unknown): void {
    this.track('Workspace Restore Failed', { error_kind: errorKindOf(error), stage })
  }
  trackWorkspaceOpenFailed(error: unknown, durationMs: number): void {
    this.track('Workspace Open Failed', { duration_ms: durationMs, error_kind: errorKindOf(error) })
  }
  trackMainProcessError(kind: string, error: unknown): void {
    const errorKind = errorKindOf(error)
    this.trackOncePerSession(`main-process-error:${kind}:${errorKind}`, 'Main Process Error', {
      error_kind: errorKind,
      kind,
    })
  }

  /** Sends what waits; resolves when that is done or given up. */
  flush(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    // A call during a flush gets the same promise. The loop in `#sendAll` looks at the queue again
    // after each batch, so it normally takes up what was added meanwhile.
    this.#flushing ??= this.#sendAll().finally(() => {
      this.#flushing = undefined
      // For events that came after the loop's last look at the queue: a flush that merely joined
      // has cleared their timer, so it is set again here.
      if (this.#queue.length > 0) this.#flushLater()
    })
    return this.#flushing
  }

  getState(): AnalyticsState {
    return {
      collectionEnabled: this.#isEnabled,
      ...(this.#installId && { installId: this.#installId }),
      transportReady: this.#hasTransport,
    }
  }

  /**
   * Asks `isAllowed` each time, so permission given after construction takes effect.
   */
  get #hasTransport(): boolean {
    const { endpoint, isAllowed, token } = this.#service
    return token !== '' && endpoint !== '' && isAllowed()
  }
  get #isReady(): boolean {
    return this.#isEnabled && this.#deviceId !== '' && this.#hasTransport
  }

  /**
   * Built once for each event, so a second try sends the same `$insert_id` and time. The offset is
   * in minutes east of UTC: JavaScript gives -120 for UTC+2, which becomes 120.
   */
  #shared(): Properties {
    return {
      $device_id: this.#deviceId,
      $insert_id: randomUUID(),
      ...(this.#userId && { $user_id: this.#userId }),
      is_signed_in: this.#userId !== undefined,
      time: Math.floor(Date.now() / 1000),
      token: this.#service.token,
      ...this.#common,
      ...(this.#projectId && { project_id: this.#projectId }),
      utc_offset: -new Date().getTimezoneOffset(),
    }
  }

  #forgetThrottled(now: number): void {
    // Costs nothing until the table is over its limit. Then all entries past their age go first,
    // and if that isn't enough, the ones at the front.
    if (this.#throttled.size <= ANALYTICS_THROTTLE_TABLE_LIMIT) return
    for (const [key, at] of this.#throttled) {
      if (now - at > ANALYTICS_THROTTLE_ENTRY_TTL_MS) this.#throttled.delete(key)
    }
    // A map lists its keys in the order they were first added, and setting one again doesn't move
    // it. A key removed here may count again before its interval is over.
    for (const key of this.#throttled.keys()) {
      if (this.#throttled.size <= ANALYTICS_THROTTLE_TABLE_LIMIT) break
      this.#throttled.delete(key)
    }
  }

  #flushLater(): void {
    // Nobody keeps the application alive for this.
    this.#timer ??= setTimeout(() => void this.flush(), ANALYTICS_FLUSH_DELAY_MS).unref()
  }

  async #sendAll(): Promise<void> {
    // Asked again before each batch, since collection may have been switched off during the last
    // one.
    while (this.#isEnabled && this.#queue.length > 0) {
      await this.#sendBatch(this.#queue.splice(0, ANALYTICS_BATCH_SIZE))
    }
  }

  /** Tried twice; a batch that nobody takes then is dropped. */
  async #sendBatch(batch: AnalyticsEventRecord[]): Promise<void> {
    // One controller for both tries, so switching off also prevents the second.
    const sending = new AbortController()
    this.#sending = sending
    for (let tries = 0; tries < 2 && !sending.signal.aborted; tries += 1) {
      try {
        // Each try has its own time limit of five seconds, so a service that never answers holds
        // up a batch for about ten.
        await this.#post(batch, sending.signal)
        break
      } catch {
        // What was lost was only a count.
      }
    }
    this.#sending = undefined
  }

  async #post(batch: AnalyticsEventRecord[], signal: AbortSignal): Promise<void> {
    const response = await (this.#service.fetch ?? fetch)(this.#service.endpoint, {
      body: JSON.stringify(batch),
      headers: { 'content-type': 'application/json' },
      method: 'POST',
      signal: AbortSignal.any([signal, AbortSignal.timeout(ANALYTICS_REQUEST_TIMEOUT_MS)]),
    })
    // Every way to fail, be it the network, the time limit, the HTTP status or the body, ends as
    // an exception, which `#sendBatch` counts as a failed try.
    if (!response.ok) throw new Error(`The analytics service responded ${response.status}`)
    const answer: unknown = await response.json()
    const isTaken = typeof answer === 'object' && answer !== null && Reflect.get(answer, 'status') === 1
    if (!isTaken) throw new Error('The analytics service did not acknowledge the batch')
  }
}

/**
 * Shortens strings alone; numbers, booleans and null pass unchanged.
 */
const cut = (value: unknown): unknown =>
  typeof value === 'string' ? value.slice(0, ANALYTICS_TEXT_LIMIT) : value

/**
 * Leaves out undefined values, which would otherwise replace a shared property of the same name in
 * `track`. Strings are cut one by one in arrays too, so the limit holds for each entry and not for
 * the list.
 */
function reportable(properties: Properties): Properties {
  return Object.fromEntries(
    Object.entries(properties)
      .filter(([, value]) => value !== undefined)
      .map(([key, value]) => [key, Array.isArray(value) ? value.map(cut) : cut(value)]),
  )
}
