// Both the page and Node have them; this folder's types know neither.
declare const performance: { now: () => number }
declare function setTimeout(callback: () => void, milliseconds: number): unknown
declare function clearTimeout(timer: unknown): void

const SAVE_DELAY_MS = 350
const MAX_SAVE_DELAY_MS = 2000

export interface SaveTimes {
  /** Edits closer together than this are saved as one. */
  delay?: number
  /** Someone who edits without a pause loses no more than this to a crash. */
  maxDelay?: number
  /** How often a failed save is tried again by itself, each time after twice as long. */
  retries?: number
}

export interface SaveSchedulerOptions<Content> extends SaveTimes {
  /** Asked for when a save starts, so that it holds everything up to then. */
  getContent: () => Content
  /** A rejection is a failed save: the changes stay unsaved until the next edit, flush or retry. */
  save: (content: Content) => Promise<unknown>
  /** Some failures are answers, which asking again wouldn't change. */
  canRetry?: (error: unknown) => boolean
  /** Tells after every save whether it failed and whether anything is left unsaved, so that the surface can show it. */
  onSettled?: (result: { error?: unknown; hasPendingChanges: boolean }) => void
}

export interface SaveScheduler {
  schedule: () => void
  /** Saves now. During a rename it waits for its end. */
  flush: () => Promise<void>
  dispose: () => Promise<void>
  hasPendingChanges: () => boolean
  /** Something else has taken the place of the unsaved changes. */
  discard: () => void
  /** Saves what there is under the old name, then holds further saves until as many calls of `resume`. */
  beginRename: () => Promise<void>
  resume: () => Promise<void>
  /** While blocked nothing is written at all. */
  setBlocked: (blocked: boolean) => void
}

/** Saves one open resource: soon after the last edit, one save at a time, in the order of the edits. */
export function createSaveScheduler<Content>({
  canRetry = () => true,
  delay = SAVE_DELAY_MS,
  getContent,
  maxDelay = MAX_SAVE_DELAY_MS,
  onSettled,
  retries = 0,
  save,
}: SaveSchedulerOptions<Content>): SaveScheduler {
  let timer: unknown
  /** When the oldest of the edits was made that the timer is to save. */
  let waitingSince: number | undefined
  let chain: Promise<void> = Promise.resolve()
  let isDirty = false
  let isBlocked = false
  let retryCount = 0
  /** A file can be renamed and its folder moved at the same time. */
  let renames = 0
  let afterRenames: (() => void)[] = []

  const stopWaiting = () => {
    clearTimeout(timer)
    waitingSince = undefined
  }

  const reportFailure = (error: unknown): never => {
    isDirty = true
    onSettled?.({ error, hasPendingChanges: true })
    // An edit that was made meanwhile has its own timer.
    if (retryCount < retries && waitingSince === undefined && canRetry(error)) {
      retryCount++
      clearTimeout(timer)
      timer = setTimeout(() => void start(), delay * 2 ** retryCount)
    }
    throw error
  }

  const start = (duringRename = false): Promise<void> => {
    stopWaiting()
    if (isBlocked || !isDirty) return chain
    if (renames > 0 && !duringRename) {
      const saved = new Promise<void>(resolve => afterRenames.push(resolve)).then(() => start())
      saved.catch(ignoreReported)
      return saved
    }
    // Taken now, not when the save before has ended. What can't be taken is a failed save like any other.
    const content = new Promise<Content>(resolve => resolve(getContent()))
    isDirty = false
    const previous = chain.catch(() => {
      // Its own caller, or `onSettled`, has been told; this save holds the newer content anyway.
    })
    chain = previous
      .then(() => content)
      .then(save)
      .then(() => {
        retryCount = 0
        onSettled?.({ hasPendingChanges: isDirty })
      }, reportFailure)
    content.catch(ignoreReported)
    chain.catch(ignoreReported)
    return chain
  }

  const startSoon = () => {
    clearTimeout(timer)
    if (isBlocked || renames > 0) return
    // The time of day may be set back.
    const now = performance.now()
    waitingSince ??= now
    const wait = Math.min(delay, waitingSince + maxDelay - now)
    timer = setTimeout(() => void start(), Math.max(0, wait))
  }

  return {
    schedule() {
      isDirty = true
      retryCount = 0
      startSoon()
    },
    flush: () => start(),
    dispose() {
      retryCount = retries
      // Whoever closes the surface has asked for unsaved changes before.
      return start().catch(ignoreReported)
    },
    hasPendingChanges: () => isDirty,
    discard() {
      stopWaiting()
      isDirty = false
      // Whoever flushes from now on doesn't care whether they could be saved.
      chain = chain.catch(ignoreReported)
    },
    beginRename() {
      renames++
      return start(true)
    },
    resume() {
      renames--
      if (renames > 0) return chain
      const waiting = afterRenames
      afterRenames = []
      for (const resolve of waiting) resolve()
      return start()
    },
    setBlocked(blocked) {
      if (blocked === isBlocked) return
      isBlocked = blocked
      stopWaiting()
      if (!blocked && isDirty) startSoon()
    },
  }
}

/** A save that nobody waits for must not become an unhandled rejection: `onSettled` reports it. */
function ignoreReported(): void {}
