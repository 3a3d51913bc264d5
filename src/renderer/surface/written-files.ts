import type { StoredText } from './stored-text.ts'
import { distancesTo } from './text-distance.ts'

/** Who comes back after such a pause may have had the file changed by others, who have read what he had written. */
const PAUSE_MS = 10_000
/** So much is kept at most, in characters. All texts of a file are about as long. */
const MAX_LENGTH = 5_000_000

/**
 * Programs change a file that is edited here: they read it, take their time, and write all of it back. What was saved here
 * meanwhile they don't know, so they haven't taken it out. What they write is therefore a change of the text that they
 * have read. Nobody tells which one that was, but it shows: of all that stood in the file lately, theirs differs least from
 * it. What both sides have made of it can then be merged, and nothing of either is lost.
 */
export class ReplacedTexts {
  #texts: readonly StoredText[] = []
  #savedAt = Number.NEGATIVE_INFINITY
  /** The last one that was not written here, however long ago. */
  ofOthers = ''

  /** To be called after a save, with what it has replaced. */
  add(stored: StoredText): void {
    const length = (stored.pieces ?? [stored.text ?? '']).reduce((sum, piece) => sum + piece.length, 0)
    this.#texts = [stored, ...this.#known].slice(0, 1 + MAX_LENGTH / (length + 1))
    this.#savedAt = performance.now()
  }

  get #known(): readonly StoredText[] {
    return performance.now() - this.#savedAt < PAUSE_MS ? this.#texts : []
  }

  /**
   * What somebody had read who has written this text in place of the newest one.
   *
   * Who brings back what stood there before anything was written here, as `git checkout` does, wants that in place of all
   * that came since. While the user is at work there that can't be meant: then it was a program that found nothing to change.
   */
  baseOf(text: string, newest: StoredText, isUserThere: boolean): string {
    if (text === this.ofOthers && !isUserThere) {
      // What comes next, with `git stash pop` perhaps, was made from this one.
      this.#texts = []
      return newest.text ?? ''
    }
    this.#texts = [newest, ...this.#known]
    const texts = this.#texts.map(stored => stored.text ?? '')
    const distances = distancesTo(text, texts)
    return texts[distances.indexOf(Math.min(...distances))]!
  }
}
