import type { Editor, TLShapeId } from 'tldraw'
import { ValueStore } from '../../base/value-store.ts'

/** An answer is drawn as often as one can read along. */
const DRAWN_EVERY_MS = 50

/** The first words take the longest, for nothing of what draws them has run yet: they come by themselves. */
const FIRST_LENGTH = 300

/** What an agent works on for one card. A card that was only stored as running isn't. */
export class FlowRun {
  readonly signal: AbortSignal
  /** As it grows. The shape is written once, at the end: undo would take it back by pieces. */
  readonly text = new ValueStore('')
  #newest = ''
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(signal: AbortSignal) {
    this.signal = signal
  }

  readonly grow = (text: string): void => {
    this.#newest = text
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined
      const isFirst = this.text.get() === ''
      this.text.set(isFirst ? this.#newest.slice(0, FIRST_LENGTH) : this.#newest)
      if (this.text.get() !== this.#newest) this.grow(this.#newest)
    }, DRAWN_EVERY_MS)
  }
}

/** The runs of one open canvas. They go on when their card is folded, deselected or deleted, and end with the canvas. */
export class FlowRuns {
  readonly running = new ValueStore<ReadonlyMap<TLShapeId, FlowRun>>(new Map())
  readonly #end = new AbortController()

  begin(id: TLShapeId): FlowRun {
    const run = new FlowRun(this.#end.signal)
    this.running.set(new Map(this.running.get()).set(id, run))
    return run
  }

  finish(id: TLShapeId): void {
    const running = new Map(this.running.get())
    running.delete(id)
    this.running.set(running)
  }

  isRunning(id: TLShapeId): boolean {
    return this.running.get().has(id)
  }

  end(): void {
    this.#end.abort()
  }
}

const runsOfCanvases = new WeakMap<Editor, FlowRuns>()

export function flowRunsOf(editor: Editor): FlowRuns {
  const known = runsOfCanvases.get(editor)
  if (known) return known
  const runs = new FlowRuns()
  runsOfCanvases.set(editor, runs)
  return runs
}

/** The canvas has closed, and nobody is left to read an answer. */
export function endFlowRuns(editor: Editor): void {
  runsOfCanvases.get(editor)?.end()
  runsOfCanvases.delete(editor)
}
