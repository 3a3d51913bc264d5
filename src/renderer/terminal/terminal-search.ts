import type { IMarker, Terminal } from '@xterm/xterm'

/** Where a match begins: in a line as it was written, which may fill several rows, and at which of its characters. */
interface Match {
  row: number
  index: number
}

/** Many lines as one text. Kept one by one, those of a long build cost ten times as much. */
interface Block {
  text: string
  /** The row in which each of its lines begins. */
  rows: number[]
}

export interface SearchResult {
  count: number
  /** Which one is shown, from 0. */
  index: number
}

const ROWS_IN_BLOCK = 1000
/** Stands out on a light ground and on a dark one; the letters on it keep their contrast. */
const FOUND = '#ff9f43'

/** Finds a text in all that a terminal still holds. The match that is shown is selected, so it can be copied too. */
export class TerminalSearch {
  readonly #terminal: Terminal
  #query = ''
  #blocks: Block[] | undefined
  /** In which block each match begins, and where in its text. */
  #matches: { at: number; block: Block }[] | undefined
  /** It moves with its line, whatever is written or resized meanwhile. */
  #shown: { index: number; start: IMarker } | undefined
  #marks: IMarker[] = []

  constructor(terminal: Terminal) {
    this.#terminal = terminal
    terminal.onWriteParsed(() => this.#forget())
    terminal.onResize(() => this.#forget())
  }

  /** Begins with the newest match that can be seen, and stays where the first letters have led. */
  find(query: string): SearchResult {
    this.#query = lowerCase(query)
    this.#matches = undefined
    const { buffer, rows } = this.#terminal
    const end = buffer.active.viewportY + rows
    return this.#show(this.#last(match => (this.#shown ? this.#distance(match) <= 0 : match.row < end)))
  }

  /** To the match after the one that is shown, or before it. */
  step(by: 1 | -1): SearchResult {
    const before = this.#last(match => this.#distance(match) < (by === 1 ? 1 : 0))
    return this.#show(by === 1 ? (before + 1) % (this.#search().length || 1) : before)
  }

  end(): void {
    this.#forget()
    this.#unmark()
    this.#shown = undefined
  }

  #forget(): void {
    this.#blocks = undefined
    this.#matches = undefined
  }

  #search() {
    this.#blocks ??= blocksOf(this.#terminal)
    this.#matches ??= this.#query ? this.#blocks.flatMap(block => placesIn(block, this.#query)) : []
    return this.#matches
  }

  /** The last match for which that is true, as it is for all before it. When there is none, the very last. */
  #last(isTrue: (match: Match) => boolean): number {
    const matches = this.#search()
    let [low, high] = [0, matches.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (isTrue(matchAt(matches[middle]!))) low = middle + 1
      else high = middle
    }
    return (low || matches.length) - 1
  }

  #distance({ index, row }: Match): number {
    return this.#shown ? row - this.#shown.start.line || index - this.#shown.index : 0
  }

  #markRow(row: number): IMarker {
    const { baseY, cursorY } = this.#terminal.buffer.active
    const marker = this.#terminal.registerMarker(row - baseY - cursorY)
    this.#marks.push(marker)
    return marker
  }

  #unmark(): void {
    for (const marker of this.#marks) marker.dispose()
    this.#marks = []
  }

  #show(index: number): SearchResult {
    const terminal = this.#terminal
    const { active } = terminal.buffer
    const found = this.#search()[index]
    if (!found) {
      this.#unmark()
      terminal.clearSelection()
      return { count: 0, index: 0 }
    }
    const match = matchAt(found)
    const from = cellOf(terminal, match)
    const to = cellOf(terminal, { index: match.index + this.#query.length, row: match.row })
    this.#unmark()
    this.#shown = { index: match.index, start: this.#markRow(match.row) }
    for (let y = from.y; y <= to.y; y++) {
      const x = y === from.y ? from.x : 0
      const width = (y === to.y ? to.x : terminal.cols) - x
      const marker = this.#markRow(y)
      // A selection is pale while the keyboard is elsewhere.
      if (width > 0) terminal.registerDecoration({ backgroundColor: FOUND, layer: 'top', marker, width, x })
    }
    terminal.select(from.x, from.y, (to.y - from.y) * terminal.cols + to.x - from.x)
    const isSeen = from.y >= active.viewportY && from.y < active.viewportY + terminal.rows
    if (!isSeen) terminal.scrollToLine(Math.max(0, from.y - Math.floor(terminal.rows / 2)))
    return { count: this.#search().length, index }
  }
}

/** Few letters become longer by it, and then every place behind them would be wrong. */
function lowerCase(text: string): string {
  const lower = text.toLowerCase()
  return lower.length === text.length ? lower : text
}

/** What fills several rows is one line. */
function blocksOf({ buffer: { active } }: Terminal): Block[] {
  const blocks: Block[] = []
  let text = ''
  let rows: number[] = []
  for (let row = 0; row < active.length; row++) {
    const line = active.getLine(row)!
    if (!line.isWrapped || rows.length === 0) {
      if (rows.length >= ROWS_IN_BLOCK) {
        blocks.push({ rows, text: lowerCase(text) })
        text = ''
        rows = []
      }
      if (rows.length > 0) text += '\n'
      rows.push(row)
    }
    text += line.translateToString(!active.getLine(row + 1)?.isWrapped)
  }
  return [...blocks, { rows, text: lowerCase(text) }]
}

function placesIn(block: Block, query: string): { at: number; block: Block }[] {
  const places = []
  for (let at = block.text.indexOf(query); at !== -1; at = block.text.indexOf(query, at + query.length))
    places.push({ at, block })
  return places
}

function matchAt({ at, block: { rows, text } }: { at: number; block: Block }): Match {
  const before = text.slice(0, at).split('\n')
  return { index: before.at(-1)!.length, row: rows[before.length - 1]! }
}

/** Where a character stands on the screen: wide letters take two cells, and some characters share one. */
function cellOf({ buffer: { active } }: Terminal, { index, row }: Match): { x: number; y: number } {
  let left = index
  let y = row
  for (; active.getLine(y + 1)?.isWrapped; y++) {
    const { length } = active.getLine(y)!.translateToString()
    if (left < length) break
    left -= length
  }
  const line = active.getLine(y)!
  let x = 0
  for (; x < line.length && left > 0; x++)
    left -= line.getCell(x)!.getChars().length || (line.getCell(x)!.getWidth() && 1)
  // Behind a wide letter.
  while (line.getCell(x)?.getWidth() === 0) x++
  return { x, y }
}
