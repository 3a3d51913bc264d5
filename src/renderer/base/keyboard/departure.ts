import { DECIDING_KEYS } from '../../controls/stray-presses.ts'

/** What a person needs to see that something else is shown, and to mean that. */
const NOTICE_MS = 1_000

/**
 * Something has gone, and something else stands in its place. Nobody means that yet: a key that was meant for the former
 * would hit it.
 */
export class Departure {
  #since = -Infinity
  /** What had the keyboard when somebody else cut off a word. Undefined where nobody was writing. */
  #cutOffIn: Element | null | undefined

  /** `writer`: where the keyboard is, and when the last letter was typed. None where the user has closed it himself. */
  begin(now: number, writer?: { at: Element | null; letterAt: number }): void {
    this.#since = now
    this.#cutOffIn = writer && now - writer.letterAt < NOTICE_MS ? writer.at : undefined
  }

  /** He has turned to what is shown. */
  end(): void {
    this.#since = -Infinity
    this.#cutOffIn = undefined
  }

  /** How long he still has to see it. */
  unnoticedFor(now: number): number {
    return Math.max(0, this.#since + NOTICE_MS - now)
  }

  /**
   * Whether a key that was typed was meant for what has gone. Who has closed it himself writes on in what comes, but Enter
   * would send what is half written there. A word that was cut off lasts until he pauses. `at` has the keyboard. `now` is no
   * time of the key's own: under Linux an input method gives each Enter that of the first one.
   */
  takes(key: string, at: Element | undefined, now: number): boolean {
    const isInWord = this.#cutOffIn !== undefined
    // The chat beside a group stays when one of its Tasks goes.
    const isOver = isInWord ? at === this.#cutOffIn : !DECIDING_KEYS.includes(key)
    if (isOver) this.end()
    if (this.unnoticedFor(now) === 0) return false
    if (isInWord) this.#since = now
    return true
  }
}
