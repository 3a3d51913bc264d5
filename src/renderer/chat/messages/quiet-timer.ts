/**
 * Runs a task once things have been quiet for a while, and during steady change at regular times: a reply that streams
 * for minutes would never be saved otherwise.
 */
export class QuietTimer {
  #quiet: ReturnType<typeof setTimeout> | undefined
  #longest: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly run: () => void,
    private readonly limits: { quietMs: number; longestMs: number },
  ) {}

  /** Something has changed. */
  touch(): void {
    clearTimeout(this.#quiet)
    this.#quiet = setTimeout(this.finish, this.limits.quietMs)
    this.#longest ??= setTimeout(this.finish, this.limits.longestMs)
  }

  cancel(): void {
    clearTimeout(this.#quiet)
    clearTimeout(this.#longest)
    this.#quiet = undefined
    this.#longest = undefined
  }

  /** Runs now what is still waiting. */
  readonly finish = (): void => {
    if (this.#quiet === undefined) return
    this.cancel()
    this.run()
  }
}
