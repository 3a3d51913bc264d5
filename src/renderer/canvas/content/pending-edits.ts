/** So much is lost at most when the application is killed. */
const MAX_DELAY_MS = 5000
const QUIET_MS = 350

/** What was edited in a shape's surface and isn't in the shape yet. Each write can be undone, so they are few. */
export class PendingEdits {
  readonly #write: () => void
  #timer: ReturnType<typeof setTimeout> | undefined
  #since = 0
  #quiet = QUIET_MS

  constructor(write: () => void) {
    this.#write = write
  }

  get isPending(): boolean {
    return this.#timer !== undefined
  }

  /** `isHeld`: it is enough to write when the editing ends, or when much time has gone by. */
  add({ isHeld = false } = {}): void {
    const now = Date.now()
    if (!this.isPending) this.#since = now
    clearTimeout(this.#timer)
    const rest = this.#since + MAX_DELAY_MS - now
    this.#timer = setTimeout(this.flush, Math.max(0, isHeld ? rest : Math.min(rest, this.#quiet)))
  }

  readonly flush = (): void => {
    if (!this.isPending) return
    this.discard()
    const start = performance.now()
    this.#write()
    // What takes long waits for a longer pause: it must not fall between two letters.
    this.#quiet = Math.max(QUIET_MS, (performance.now() - start) * 20)
  }

  discard(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}
