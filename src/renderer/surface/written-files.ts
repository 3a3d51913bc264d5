import type { StoredText } from './stored-text.ts'
import { type ComparedTexts, distancesTo } from './text-distance.ts'

/** The text that comes out when two have changed one. */
export type MergeTexts = (base: string, mine: string, theirs: string) => string

/** Who comes back after such a pause may have had the file changed by others, who have read what he had written. */
const PAUSE_MS = 10_000
/** So much is kept at most, in characters. All texts of a file are about as long. */
const MAX_LENGTH = 5_000_000

/**
 * Programs change a file that is edited here: they read it, take their time, and write all of it back. What was saved here
 * meanwhile they don't know, so they haven't taken it out. What they write is therefore a change of the text that they
 * have read. Nobody tells which one that was, but it shows: of all that stood in the file lately, theirs differs least from
 * it. What both sides have made of it can then be merged, and nothing of either is lost.
 *
 * Only what the user has changed may lie between those texts. Else a program that goes on with a change of its own would be
 * taken for one that had read the text before that: a paragraph that it had cut out, and puts elsewhere now, would count as
 * cut out by the user. So what others have written holds for all older texts, too. It is no difference when they are
 * compared, and the one that is answered has it. None is merged but that one, and only when it is older than their change.
 */
export class ReplacedTexts {
  #texts: readonly StoredText[] = []
  #savedAt = Number.NEGATIVE_INFINITY
  /** The last one that was not written here, however long ago. */
  ofOthers = ''
  readonly #compared: ComparedTexts = { parts: new Map() }
  readonly #merge: MergeTexts

  constructor(merge: MergeTexts) {
    this.#merge = merge
  }

  /** To be called after a save, with what it has replaced. */
  add(stored: StoredText): void {
    const length = (stored.pieces ?? [stored.text ?? '']).reduce((sum, piece) => sum + piece.length, 0)
    this.#texts = [stored, ...this.texts].slice(0, 1 + MAX_LENGTH / (length + 1))
    this.#savedAt = performance.now()
  }

  /** Those that somebody may still have read last who writes now. */
  get texts(): readonly StoredText[] {
    return performance.now() - this.#savedAt < PAUSE_MS ? this.#texts : []
  }

  /**
   * What somebody had read who has written this text in place of the newest one. Of an agent of ours that is known (`read`).
   *
   * Who brings back what stood there before anything was written here, as `git checkout` does, wants that in place of all
   * that came since. While the user is at work there that can't be meant: then it was a program that found nothing to change.
   */
  baseOf(text: string, newest: StoredText, isUserThere: boolean, read?: string): string {
    if (read === undefined && text === this.ofOthers && !isUserThere) {
      // What comes next, with `git stash pop` perhaps, was made from this one.
      this.#texts = []
      return newest.text ?? ''
    }
    const texts = [newest, ...this.texts]
    this.#texts = texts
    if (read !== undefined) return read
    const distances = distancesTo(text, texts, this.#compared)
    const place = distances.indexOf(Math.min(...distances))
    return texts
      .slice(0, place)
      .reduceRight(
        (old, { madeFrom, text: theirs = '' }) =>
          madeFrom === undefined ? old : this.#merge(madeFrom, old, theirs),
        texts[place]!.text ?? '',
      )
  }
}
