// Both the page and Node have them; this folder's types know neither.
declare function setTimeout(callback: () => void, milliseconds: number): unknown
declare function clearTimeout(timer: unknown): void

/** Edits closer together than this are saved as one. */
const SAVE_DELAY_MS = 350
/** Someone who writes without a pause loses no more than this to a crash. */
const MAX_SAVE_DELAY_MS = 2000

export interface SaveSchedulerOptions<Content, Context> {
  /** Asked for when a save starts, so that it holds everything up to then. */
  getContent: () => Content
  /** Asked for with every edit; the save gets what the last one gave. */
  getContext?: () => Context
  /** A rejection is a failed save: the changes stay unsaved until the next edit or flush. */
  save: (content: Content, context: Context | undefined) => Promise<unknown>
  /** Tells after every save whether it failed and whether anything is left unsaved, so that the surface can show it. */
  onSettled?: (result: { error?: unknown; hasPendingChanges: boolean }) => void
}

export interface SaveScheduler {
  schedule: () => void
  flush: () => Promise<void>
  dispose: () => Promise<void>
  hasPendingChanges: () => boolean
  /** Saves what there is under the old name, then holds further saves until `resume`. */
  beginRename: () => Promise<void>
  resume: () => Promise<void>
  /** While blocked nothing is written at all. */
  setBlocked: (blocked: boolean) => void
}

/** Saves one open resource: soon after the last edit, one save at a time, in the order of the edits. */
export function createSaveScheduler<Content, Context = undefined>({
  getContent,
  getContext,
  save,
  onSettled,
}: SaveSchedulerOptions<Content, Context>): SaveScheduler {
  let timer: unknown
  /** When the oldest of the edits was made that the timer is to save. */
  let waitingSince: number | undefined
  let chain: Promise<void> = Promise.resolve()
  let context: Context | undefined
  let isDirty = false
  let isRenaming = false
  let isBlocked = false

  const stopWaiting = () => {
    clearTimeout(timer)
    waitingSince = undefined
  }

  const reportFailure = (error: unknown): never => {
    isDirty = true
    onSettled?.({ error, hasPendingChanges: true })
    throw error
  }

  const start = (duringRename = false): Promise<void> => {
    stopWaiting()
    if (isBlocked || !isDirty || (isRenaming && !duringRename)) return chain
    // Taken now, not when the save before has ended. What can't be taken is a failed save like any other.
    const content = new Promise<Content>(resolve => resolve(getContent()))
    const savedContext = context
    isDirty = false
    const previous = chain.catch(() => {
      // Its own caller, or `onSettled`, has been told; this save holds the newer content anyway.
    })
    chain = previous
      .then(() => content)
      .then(text => save(text, savedContext))
      .then(() => onSettled?.({ hasPendingChanges: isDirty }), reportFailure)
    for (const promise of [content, chain]) {
      promise.catch(() => {
        // A save that nobody waits for must not become an unhandled rejection: `onSettled` reports it.
      })
    }
    return chain
  }

  const startSoon = () => {
    clearTimeout(timer)
    if (isBlocked || isRenaming) return
    const now = Date.now()
    waitingSince ??= now
    const delay = Math.min(SAVE_DELAY_MS, waitingSince + MAX_SAVE_DELAY_MS - now)
    timer = setTimeout(() => void start(), Math.max(0, delay))
  }

  return {
    schedule() {
      isDirty = true
      context = getContext?.()
      startSoon()
    },
    flush: () => start(),
    dispose: () =>
      start().catch(() => {
        // Reported by `onSettled`; whoever closes the surface has asked for unsaved changes before.
      }),
    hasPendingChanges: () => isDirty,
    beginRename() {
      isRenaming = true
      return start(true)
    },
    resume() {
      isRenaming = false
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
