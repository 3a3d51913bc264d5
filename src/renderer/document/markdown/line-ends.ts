/*
 * Gives edited text, which has bare "\n" throughout, the line ends of the text that it came from.
 * The constructor notes the first line end as the usual one, and `restore` puts it back.
 */
import { findParts } from './merge-changes.ts'

/** Git and older programs leave texts with the line ends of Windows, and some with both kinds. */
export class LineEnds {
  readonly #lines: readonly { key: string; lineEnd: string }[] = []
  readonly #usual: string

  constructor(text: string) {
    const [first = '\n'] = /\r?\n/.exec(text) ?? []
    this.#usual = first
    const isMixed = first === '\n' ? text.includes('\r\n') : /(?<!\r)\n/.test(text)
    if (isMixed) {
      this.#lines = text
        .split('\n')
        .map(line => ({ key: line.replace(/\r$/, ''), lineEnd: line.endsWith('\r') ? '\r\n' : '\n' }))
    }
  }

  restore(text: string): string {
    // No lines are kept where all ends were alike. Otherwise a line that `findParts` matches gets
    // its old end back, and a new one the usual.
    if (this.#lines.length === 0) return this.#usual === '\n' ? text : text.replaceAll('\n', this.#usual)
    const lines = text.split('\n').map(key => ({ key }))
    const lineEnds = lines.map(() => this.#usual)
    for (const [index, place] of findParts(this.#lines, lines).entries()) {
      if (place !== undefined) lineEnds[place] = this.#lines[index]!.lineEnd
    }
    return lines.map(({ key }, index) => key + (index < lines.length - 1 ? lineEnds[index] : '')).join('')
  }
}
