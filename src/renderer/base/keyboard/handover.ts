/** What a busy system may take for it. */
const GIVING_MS = 500

/** A web page or a small window has been given the keyboard, until this page has it back. */
export class Handover {
  #since: number | undefined

  begin(now: number): void {
    this.#since = now
  }

  /** Answers whether it was given away. */
  end(): boolean {
    const wasGiven = this.#since !== undefined
    this.#since = undefined
    return wasGiven
  }

  /** What is heard here meanwhile was pressed before it was there. */
  isOnItsWay(now: number): boolean {
    return this.#since !== undefined && now - this.#since < GIVING_MS
  }
}
