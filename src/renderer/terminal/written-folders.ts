import type { IMarker, Terminal } from '@xterm/xterm'

/** In which folder the programs ran that have written the lines of a terminal: it is where the files lie that they name. */
export class WrittenFolders {
  readonly #terminal: Terminal
  #current: string | undefined
  /** From which line on each folder holds, oldest first. */
  #marks: { folder: string; start: IMarker }[] = []

  constructor(terminal: Terminal) {
    this.#terminal = terminal
    // Many shells tell it themselves, also where the system doesn't.
    terminal.parser.registerOscHandler(7, address => {
      const folder = folderOfAddress(address)
      if (folder !== undefined) this.enter(folder)
      return true
    })
    // Nothing is left of the lines, but their marks would stay.
    terminal.parser.registerEscHandler({ final: 'c' }, () => {
      this.#marks = []
      return false
    })
    terminal.buffer.onBufferChange(() => this.#mark())
  }

  /** What is written from now on comes from there. */
  enter(folder: string): void {
    this.#current = folder
    this.#mark()
  }

  /** Where a name in that row most likely starts from, and where else it might. */
  at(row: number): string[] {
    const { type } = this.#terminal.buffer.active
    // Of a line that is gone the mark says -1, so the last of those holds for the oldest lines.
    const written = type === 'normal' && this.#marks.findLast(({ start }) => start.line <= row)
    return [...(written ? [written.folder] : []), ...(this.#current === undefined ? [] : [this.#current])]
  }

  #mark(): void {
    // A program that fills the screen leaves nothing behind.
    if (this.#current === undefined || this.#terminal.buffer.active.type !== 'normal') return
    const last = this.#marks.at(-1)
    if (last?.folder === this.#current && !last.start.isDisposed) return
    const oldest = this.#marks.findLastIndex(({ start }) => start.isDisposed)
    const start = this.#terminal.registerMarker()
    this.#marks = [...this.#marks.slice(Math.max(oldest, 0)), { folder: this.#current, start }]
  }
}

function folderOfAddress(address: string): string | undefined {
  const url = URL.parse(address)
  if (url?.protocol !== 'file:') return undefined
  try {
    return decodeURIComponent(url.pathname)
  } catch {
    return url.pathname
  }
}
