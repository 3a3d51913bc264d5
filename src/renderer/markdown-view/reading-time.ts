import type { Root } from 'mdast'
import { createContext } from 'react'

/** An answer takes about three times as long to be drawn as to be read. */
const LIMIT_MS = 400
/** What is shorter can't take much longer than that, whatever stands in it. */
const STEP = 10_000
/** When a short text has taken longer, the machine was busy with something else. */
const MAX_MS_PER_CHARACTER = 0.05

/**
 * What one answer may cost. A model that repeats itself, or somebody who means harm, writes texts that would hold the
 * window up for minutes. No list of marks names them all, but all of them take long to be read.
 */
export class ReadingTime {
  readonly #parts = new Map<unknown, { text: string; took: number }>()
  #spent = 0

  /** Answers nothing once the time is used up: what is left is shown as it was written. */
  read<Result>(part: unknown, text: string, read: (text: string) => Result): Result | undefined {
    const known = this.#parts.get(part)
    // A text that grows is read again each time, and only the last of that counts.
    this.#spent -= known?.took ?? 0
    const before = known && text.startsWith(known.text) ? known : { text: '', took: 0 }
    let { took } = before
    let sum = took
    let end = before.text.length
    let result: Result | undefined
    // Ever longer beginnings: what takes too long is given up before it takes much too long.
    while (result === undefined && this.#spent + sum < LIMIT_MS) {
      end += STEP
      const start = performance.now()
      const beginning = text.slice(0, end)
      const tree = read(beginning)
      took = Math.min(performance.now() - start, beginning.length * MAX_MS_PER_CHARACTER)
      sum += took
      if (end >= text.length) result = tree
    }
    if (result === undefined) took = sum
    this.#parts.set(part, { text, took })
    this.#spent += took
    return result
  }

  /** Others have used up the time, so that this part isn't even tried. */
  isOver(part: unknown): boolean {
    return this.#spent - (this.#parts.get(part)?.took ?? 0) >= LIMIT_MS
  }

  /** The same without a result, for what is read elsewhere. While a text grows, it is tried now and then. */
  isReadable(part: unknown, text: string, read: (text: string) => unknown): boolean {
    const known = this.#parts.get(part) ?? { text: '', took: 0 }
    const isKnown = text.length - known.text.length < STEP && text.startsWith(known.text)
    if (isKnown) return known.took < LIMIT_MS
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
