import type { MultiTableDocument } from '../../shared/multi-table/index.ts'

const MAX_STEPS = 50

/** Tables that only got another title, from outside, with the title that they had. */
const RETITLED = new WeakMap<MultiTableDocument, string>()

/** For a table that follows the name of its Task: taking back an earlier edit must not bring the old name back. */
export function withoutStep(document: MultiTableDocument, former: MultiTableDocument): MultiTableDocument {
  RETITLED.set(document, former.title)
  return document
}

/**
 * What an editor has shown before. It records no operations: whatever changes the table, a user's edit or an agent's,
 * can be taken back.
 */
export class TableHistory {
  #shown: MultiTableDocument
  #undos: MultiTableDocument[] = []
  #redos: MultiTableDocument[] = []
  #step: string | undefined
  #nextStep: string | undefined

  constructor(shown: MultiTableDocument) {
    this.#shown = shown
  }

  /** The next change goes on with the last one if that had the same name, as when a title is being typed. */
  nameStep(name: string | undefined): void {
    this.#nextStep = name
  }

  /** What follows is a step of its own. */
  endStep(): void {
    this.#step = undefined
  }

  /** To be told of every table that is shown. */
  follow(document: MultiTableDocument): void {
    const step = this.#nextStep
    this.#nextStep = undefined
    if (document === this.#shown) return
    const formerTitle = RETITLED.get(document)
    if (formerTitle !== undefined) {
      const retitle = (other: MultiTableDocument) =>
        other.title === formerTitle ? { ...other, title: document.title } : other
      this.#undos = this.#undos.map(retitle)
      this.#redos = this.#redos.map(retitle)
      this.#shown = document
      return
    }
    const goesOn = step !== undefined && step === this.#step
    if (goesOn && document === this.#undos.at(-1)) {
      // The step was given up.
      this.#undos.pop()
      this.#step = undefined
      this.#shown = document
      return
    }
    if (!goesOn) this.#undos = [...this.#undos, this.#shown].slice(-MAX_STEPS)
    this.#redos = []
    this.#step = step
    this.#shown = document
  }

  /** The table to put back, or nothing. */
  undo(): MultiTableDocument | undefined {
    return this.#exchange(this.#undos, this.#redos)
  }

  redo(): MultiTableDocument | undefined {
    return this.#exchange(this.#redos, this.#undos)
  }

  /** Either list holds no more than the other one has given. */
  #exchange(from: MultiTableDocument[], to: MultiTableDocument[]): MultiTableDocument | undefined {
    const document = from.pop()
    if (!document) return undefined
    to.push(this.#shown)
    // Shown from here on: what comes next is a change to it.
    this.#shown = document
    this.#step = undefined
    return document
  }
}

/** Undo and redo as they are typed on any keyboard. */
export function historyShortcut(event: {
  ctrlKey: boolean
  key: string
  metaKey: boolean
  shiftKey: boolean
}): 'redo' | 'undo' | undefined {
  if (!event.ctrlKey && !event.metaKey) return undefined
  const key = event.key.toLowerCase()
  if (key === 'y') return 'redo'
  if (key !== 'z') return undefined
  return event.shiftKey ? 'redo' : 'undo'
}
