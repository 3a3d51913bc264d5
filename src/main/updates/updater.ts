/*
 * Leads an update through its states: a check reads the feed, a newer release becomes 'available',
 * the platform's mechanism loads it, and a restart installs it. The feed decides whether there is
 * something new, while the mechanism reports by events how loading and installing go. What such an
 * event means depends on the state at that moment, so the state has to change before the mechanism
 * is called. Each change of state goes through one method, which also tells the subscribers. In a
 * preview, timers stand in for feed and mechanism.
 */
import type { UpdaterStatus } from '../../shared/updater-status.ts'
import { classifyUpdateError, isRetryableUpdateError, redactUpdateErrorPaths } from './update-errors.ts'
import {
  type FeedPlace,
  feedAddress,
  fetchLatestRelease,
  UPDATE_DOWNLOAD_RETRY_DELAYS_MS,
  type UpdateFeedRecord,
} from './update-feed.ts'
import { compareUpdateVersions, isUpdateVersion } from './versions.ts'

const FIRST_CHECK_MS = 30_000
const CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000
const PREVIEW_CHECK_MS = 700
const PREVIEW_DOWNLOAD_MS = 20_000

/** What downloads and installs: the platform's own mechanism, as far as it is needed. */
export interface UpdateMechanism {
  checkForUpdates(): void
  on(event: string, listener: (...args: unknown[]) => void): unknown
  quitAndInstall(): void
  setFeedURL(options: { serverType: 'default' | 'json'; url: string }): void
}

export type MoveOutcome = 'already-installed' | 'busy' | 'cancelled' | 'failed' | 'moved' | 'unavailable'

export interface UpdaterOptions {
  arch: string
  platform: string
  currentVersion: string
  channel?: UpdaterStatus['channel']
  feedBaseUrl?: string
  autoUpdater?: UpdateMechanism
  /** Shows the whole road without a feed, to those who develop. */
  preview?: { version: string }
  fetchLatest?: (place: FeedPlace) => Promise<UpdateFeedRecord>
  moveToApplications?: () => Promise<'already-installed' | 'cancelled' | 'moved'>
  telemetry?: { track(event: string, properties: Record<string, unknown>): void }
}

type Stage = NonNullable<UpdaterStatus['error']>['stage']

/** Decides when to look for a newer release, when to load it and when to install it, and tells how it stands. */
export class Updater {
  readonly #options: UpdaterOptions
  #status: UpdaterStatus
  readonly #listeners = new Set<(status: UpdaterStatus) => void>()
  /**
   * Stays true until the check has settled, whatever the state says meanwhile.
   */
  #isChecking = false
  #isMoving = false
  /**
   * Keeps one release from being loaded twice; a new check, a finished download and a failure
   * reset it.
   */
  #hasBegunDownload = false
  /**
   * Set only while a repeated download is waiting for its turn.
   */
  #retry: NodeJS.Timeout | undefined
  #retries = 0
  /**
   * The feed's last answer, kept because the mechanism's own event tells less about the release.
   */
  #latest: UpdateFeedRecord | undefined
  readonly #timers = new Set<NodeJS.Timeout>()

  constructor(options: UpdaterOptions) {
    this.#options = options
    const { arch, autoUpdater, channel = null, currentVersion, feedBaseUrl, platform, preview } = options
    // Channel, feed and mechanism are needed together; a preview needs none of them.
    const supported = preview !== undefined || Boolean(channel && feedBaseUrl && autoUpdater)
    this.#status = { channel, currentVersion, state: supported ? 'idle' : 'disabled', supported }
    if (!autoUpdater || !feedBaseUrl) return
    // Listens before the feed is set, so that an error reported from then on is heard.
    this.#listen(autoUpdater)
    const isMac = platform === 'darwin'
    // On macOS the mechanism reads a JSON file of releases; elsewhere it gets the folder's address
    // and finds the files itself.
    autoUpdater.setFeedURL({
      serverType: isMac ? 'json' : 'default',
      url: feedAddress({ arch, baseUrl: feedBaseUrl, platform }, isMac ? '/RELEASES.json' : ''),
    })
  }

  getStatus(): UpdaterStatus {
    // A copy, so that no caller can change the updater's state through it.
    return structuredClone(this.#status)
  }

  subscribe(listener: (status: UpdaterStatus) => void): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  start(): void {
    if (!this.#status.supported || this.#options.preview) return
    // Nobody waits for a scheduled check, so a rejection is swallowed here rather than left
    // unhandled.
    const check = () => void this.checkForUpdate('scheduled').catch(() => undefined)
    // The first check comes after 30 seconds and later ones every four hours. Neither timer keeps
    // the process alive.
    this.#timers.add(setTimeout(check, FIRST_CHECK_MS).unref())
    this.#timers.add(setInterval(check, CHECK_INTERVAL_MS).unref())
  }

  stop(): void {
    clearTimeout(this.#retry)
    // A timer is ended in the same way, whether it repeats or not.
    for (const timer of this.#timers) clearTimeout(timer)
    this.#timers.clear()
  }

  async checkForUpdate(trigger: 'manual' | 'scheduled' = 'manual'): Promise<UpdaterStatus> {
    const { channel, state, supported } = this.#status
    // An update that is loading, waiting or installing must not be thrown back to 'checking' by
    // the next scheduled check. After 'available', 'up-to-date' or 'error' a new check may begin.
    const isBusy = ['checking', 'downloading', 'downloaded', 'installing'].includes(state)
    if (!supported || this.#isChecking || this.#isMoving || isBusy) return this.getStatus()
    const { arch, feedBaseUrl, fetchLatest = fetchLatestRelease, platform, preview } = this.#options
    if (preview) {
      this.#change({ error: undefined, state: 'checking' })
      // No feed is asked: the given version turns up after 700 ms, and loading it takes another 20
      // seconds.
      this.#later(PREVIEW_CHECK_MS, () => {
        const update = { notes: null, releaseDate: new Date().toISOString(), version: preview.version }
        this.#change({ state: 'available', update })
      })
      return this.getStatus()
    }
    if (!feedBaseUrl) return this.getStatus()
    this.#isChecking = true
    this.#hasBegunDownload = false
    this.#change({ error: undefined, state: 'checking' })
    this.#track('Update Check Started', { channel, trigger })
    try {
      const latest = await fetchLatest({ arch, baseUrl: feedBaseUrl, platform })
      this.#latest = latest
      // Only a greater version counts. With 1.2.0 running, 1.3.0 is offered, while 1.2.0 and 1.1.9
      // end as 'up-to-date' and clear what an earlier check had found.
      if (compareUpdateVersions(latest.version, this.#status.currentVersion) > 0) {
        this.#change({ state: 'available', update: releaseOf(latest) })
        this.#track('Update Available', { channel, to_version: latest.version })
        // A check by hand stops at 'available' and leaves the download to the user.
        if (trigger === 'scheduled') this.downloadUpdate()
      } else {
        this.#change({ state: 'up-to-date', update: undefined })
      }
    } catch (error) {
      this.#fail('check', error)
    } finally {
      this.#isChecking = false
    }
    return this.getStatus()
  }

  downloadUpdate(): UpdaterStatus {
    const { autoUpdater, preview } = this.#options
    // Only a release that a check has found can be loaded; a call in another state just returns
    // how things stand.
    if (this.#status.state !== 'available') return this.getStatus()
    if (preview) {
      this.#change({ state: 'downloading' })
      this.#later(PREVIEW_DOWNLOAD_MS, () => this.#change({ state: 'downloaded' }))
    } else if (autoUpdater && !this.#hasBegunDownload) {
      this.#retries = 0
      this.#hasBegunDownload = true
      // Must come before the mechanism starts, because an error that it reports in the state
      // 'available' would count as a failed check and wouldn't be tried again.
      this.#change({ error: undefined, state: 'downloading' })
      this.#beginDownload(autoUpdater)
    }
    return this.getStatus()
  }

  installUpdate(): UpdaterStatus {
    const { autoUpdater, preview } = this.#options
    const { channel, currentVersion, state, update } = this.#status
    if (state !== 'downloaded') return this.getStatus()
    if (preview) {
      // Nothing restarts in a preview; back in 'idle', the whole road can be walked again.
      this.#change({ state: 'idle', update: undefined })
    } else if (autoUpdater) {
      const versions = { from_version: currentVersion, to_version: update?.version }
      this.#track('Update Install Restarted', { channel, ...versions })
      // Set before quitting, so that an error event during the restart is put down to the install
      // and a refusal can be told apart.
      this.#change({ state: 'installing' })
      try {
        autoUpdater.quitAndInstall()
      } catch (error) {
        this.#fail('install', error)
      }
    }
    return this.getStatus()
  }

  /** Something that the user wants to keep open has stopped the restart. The update still waits for it. */
  installationRefused(): void {
    if (this.#status.state === 'installing') this.#change({ state: 'downloaded' })
  }

  async moveToApplications(): Promise<MoveOutcome> {
    const { moveToApplications, platform } = this.#options
    const { error, state, supported } = this.#status
    if (this.#isMoving) return 'busy'
    // Moving is offered only after an update has failed because the application runs from a
    // read-only volume.
    const isOffered = supported && state === 'error' && error?.reason === 'read-only-location'
    if (!moveToApplications || platform !== 'darwin' || !isOffered) return 'unavailable'
    this.#isMoving = true
    try {
      const outcome = await moveToApplications()
      // The application is about to reopen from its new place.
      if (outcome !== 'moved') this.#isMoving = false
      return outcome
    } catch (failure) {
      this.#isMoving = false
      console.error('[updater] Unable to move app to Applications', failure)
      return 'failed'
    }
  }

  #listen(mechanism: UpdateMechanism): void {
    // The feed promised a newer release, so hearing "nothing there" while loading is a failure and
    // not good news.
    mechanism.on('update-not-available', () => {
      if (this.#status.state === 'downloading')
        this.#fail('download', new Error('The update package was not found'))
      else if (this.#status.state === 'checking') this.#change({ state: 'up-to-date' })
    })
    mechanism.on('update-downloaded', (_event, _notes, releaseName) => this.#downloaded(releaseName))
    // An error in the state 'downloaded' is ignored, because the update is already there and can
    // still be installed.
    mechanism.on('error', error => {
      const { state } = this.#status
      if (state === 'installing') this.#fail('install', error)
      else if (state === 'downloading') this.#downloadFailed(error)
      else if (state !== 'downloaded') this.#fail('check', error)
    })
  }

  #downloaded(releaseName: unknown): void {
    clearTimeout(this.#retry)
    this.#retry = undefined
    this.#hasBegunDownload = false
    const latest = this.#latest
    // The feed's version goes first; the name from the event only helps out when no feed has been
    // read.
    const version = latest?.version ?? (typeof releaseName === 'string' ? releaseName : undefined)
    const { channel, currentVersion } = this.#status
    const isComparable = version && isUpdateVersion(version) && isUpdateVersion(currentVersion)
    // Loading a version that isn't newer must not lead to a restart. Where a version is missing or
    // can't be compared, the download is accepted as it is.
    if (isComparable && compareUpdateVersions(version, currentVersion) <= 0) {
      this.#change({ state: 'up-to-date', update: undefined })
      return
    }
    this.#change({ state: 'downloaded', update: version ? releaseOf({ ...latest, version }) : undefined })
    this.#track('Update Downloaded', { channel, to_version: version })
  }

  #beginDownload(mechanism: UpdateMechanism): void {
    try {
      mechanism.checkForUpdates()
    } catch (error) {
      // The mechanism may also throw instead of sending an event; both ways end in the same
      // handling.
      this.#downloadFailed(error)
    }
  }

  #downloadFailed(error: unknown): void {
    // One broken download can be reported more than once. While a retry waits, further passing
    // errors must not use up another attempt; a lasting error goes on and ends the download.
    if (this.#retry && isRetryableUpdateError(error)) return
    // `#retries` picks the delay: 0 gives 1 s, 1 gives 3 s, and 2 lies past the end, so the
    // failure becomes final.
    const delay = isRetryableUpdateError(error) ? UPDATE_DOWNLOAD_RETRY_DELAYS_MS[this.#retries] : undefined
    const { autoUpdater } = this.#options
    if (delay === undefined || !autoUpdater) {
      this.#fail('download', error)
      return
    }
    this.#retries += 1
    this.#retry = setTimeout(() => {
      // Cleared before the new attempt; otherwise its errors would be taken for repeats and
      // ignored.
      this.#retry = undefined
      // The state may have changed during the wait, and then nothing is loaded any more.
      if (this.#status.state === 'downloading') this.#beginDownload(autoUpdater)
    }, delay).unref()
  }

  #fail(stage: Stage, error: unknown): void {
    const message = error instanceof Error ? error.message : String(error)
    // Ends a waiting retry, so that no download starts again behind the error shown.
    clearTimeout(this.#retry)
    this.#retry = undefined
    this.#hasBegunDownload = false
    console.error(`[updater] ${stage} failed: ${message}`)
    const reason = classifyUpdateError(error)
    // The status keeps the full message for the user, whereas telemetry gets it with the paths
    // taken out.
    this.#change({ error: { message, ...(reason && { reason }), stage }, state: 'error' })
    this.#track('Update Failed', {
      channel: this.#status.channel,
      error_code: error instanceof Error ? error.name : 'Error',
      error_message: redactUpdateErrorPaths(message),
      stage,
    })
  }

  #change(change: Partial<UpdaterStatus>): void {
    // A key given as `undefined` overwrites the old value, which is how callers clear `error` and
    // `update`; a key left out keeps it.
    this.#status = structuredClone({ ...this.#status, ...change })
    // Goes over a copy of the set, so a listener may subscribe or unsubscribe while it is told.
    // Each gets a status of its own.
    for (const listener of [...this.#listeners]) listener(this.getStatus())
  }

  #track(event: string, properties: Record<string, unknown>): void {
    try {
      this.#options.telemetry?.track(event, properties)
    } catch {
      // An update doesn't wait for its being counted.
    }
  }

  #later(delay: number, step: () => void): void {
    const timer = setTimeout(() => {
      // A timer that has run leaves the set, which then holds only what `stop` still has to end.
      this.#timers.delete(timer)
      step()
    }, delay).unref()
    this.#timers.add(timer)
  }
}

const releaseOf = ({ notes, pubDate, version }: Partial<UpdateFeedRecord> & { version: string }) => ({
  notes: notes ?? null,
  releaseDate: pubDate ?? null,
  version,
})

let instance: Updater | undefined

/** The one that start-up registers; until then, and where that fails, one that never updates. */
export function updaterInstance(): Updater {
  // Without channel, feed and mechanism this one is 'disabled', so its checks return at once.
  instance ??= new Updater({ arch: 'unknown', currentVersion: '0.0.0', platform: 'unknown' })
  return instance
}

/**
 * Subscribers stay with the updater they chose, so this has to run before anyone subscribes
 * through `updaterInstance`.
 */
export function registerUpdater(updater: Updater): void {
  instance = updater
}
