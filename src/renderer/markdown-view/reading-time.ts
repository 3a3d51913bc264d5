import type { Root } from 'mdast'
import { createContext } from 'react'
import { flushSync } from 'react-dom'
import { besideTyping } from '../base/beside-typing.ts'

/** What is read in one go. To be drawn it takes about three times as long. */
const TURN_MS = 400
/** What is read of an answer besides, in the window's idle time. */
const LATER_MS = 5_000
/** What is shorter can't take much longer than that, whatever stands in it. */
const STEP = 10_000
/** When a short text has taken longer, the machine was busy with something else. */
const MAX_MS_PER_CHARACTER = 0.05

interface Part {
  /** What was read of it last, and how long that took. */
  text: string
  took: number
  /** The others had used up the time, or it takes too long by itself. */
  state: 'given up' | 'read' | 'waits'
}
const NEW: Part = { state: 'waits', text: '', took: 0 }

/**
 * What one answer may cost. A model that repeats itself, or somebody who means harm, writes texts that would hold the
 * window up for minutes. No list of marks names them all, but all of them take long to be read. An ordinary answer that is
 * long is read piece by piece: what one turn has no time for is shown as it was written, until the window is idle.
 */
export class ReadingTime {
  readonly #parts = new Map<unknown, Part>()
  /** Draw those again that wait. */
  readonly #waiting = new Map<unknown, () => void>()
  /** In this turn. */
  #spent = 0

  /** To be called before the answer is drawn, whole or as far as it has come. */
  beginTurn(): void {
    this.#spent = 0
  }

  /** Answers nothing once the time is used up. */
  read<Result>(part: unknown, text: string, read: (text: string) => Result): Result | undefined {
    const known = this.#parts.get(part) ?? NEW
    let { text: beginning, took } = text.startsWith(known.text) ? known : NEW
    const isAlone = this.#spent === 0
    let result: Result | undefined
    // A text that grows will take at least as long as before.
    this.#spent += took
    // Ever longer beginnings: what takes too long is given up before it takes much too long.
    while (result === undefined && this.#spent < TURN_MS) {
      beginning = text.slice(0, Math.max(beginning.length + STEP, beginning.length * 1.5))
      const start = performance.now()
      const tree = read(beginning)
      took = Math.min(performance.now() - start, beginning.length * MAX_MS_PER_CHARACTER)
      this.#spent += took
      if (beginning.length === text.length) result = tree
    }
    if (result !== undefined) this.#parts.set(part, { state: 'read', text, took })
    else if (isAlone) this.#parts.set(part, { state: 'given up', text, took: TURN_MS })
    else this.#parts.set(part, { state: 'waits', text: beginning, took })
    return result
  }

  /** Others have used up the time, so that this part isn't even tried. */
  isOver(part: unknown): boolean {
    if (this.#spent < TURN_MS) return false
    this.#parts.set(part, NEW)
    return true
  }

  /** Draws a part again in a turn of its own if it waits for one. The answered function ends that. */
  readLater(part: unknown, draw: () => void): (() => void) | undefined {
    if (this.#parts.get(part)?.state !== 'waits') return undefined
    if (this.#waiting.size === 0) void besideTyping(this.#readOn(), new AbortController().signal)
    this.#waiting.set(part, draw)
    return () => this.#waiting.delete(part)
  }

  *#readOn(): Generator<void, void> {
    let left = LATER_MS
    while (this.#waiting.size > 0) {
      // A conversation is opened at its end.
      for (const [part, draw] of [...this.#waiting].reverse()) {
        yield
        if (!this.#waiting.delete(part) || left < 0) continue
        this.beginTurn()
        flushSync(draw)
        left -= this.#spent
      }
    }
  }

  /** The same without a result, for what is read elsewhere. While a text grows, it is tried now and then. */
  isReadable(part: unknown, text: string, read: (text: string) => unknown): boolean {
    const known = this.#parts.get(part)
    if (known && text.length - known.text.length < STEP && text.startsWith(known.text))
      return known.state === 'read'
    try {
      return this.read(part, text, beginning => read(beginning) ?? true) !== undefined
    } catch {
      // Nested deeper than anything can be read.
      return false
    }
  }
}

/** The answer that something is drawn for. */
export const AnswerTime = createContext(new ReadingTime())

/** The part of an answer that is being drawn. Its parser is everybody's, and knows no more than a text. */
let current = { index: 0, time: new ReadingTime() }

export function beginPart(time: ReadingTime, index: number): void {
  current = { index, time }
}

type Read = (text: string, file: unknown) => Root

/** Has the parser stop in time. */
export function readInTime(this: { parser?: Read }): void {
  const read = this.parser!
  this.parser = (text, file) => {
    const { index, time } = current
    return time.read(index, text, beginning => read(beginning, file)) ?? asWritten(text)
  }
}

const asWritten = (value: string): Root => ({
  type: 'root',
  children: [
    { type: 'paragraph', data: { hProperties: { dataAsWritten: '' } }, children: [{ type: 'text', value }] },
  ],
})
