/** What a message from another page may take. */
export const MESSAGE_MS = 100

/** A small window that was asked for, or lies over this one: it gets all that the user types, also before it is there. */
export class Loan {
  #lent: { giveBack: () => void; isOpen: boolean } | undefined
  #lastKeys: Promise<void> | undefined
  #lastKeysCame: (() => void) | undefined
  /** They came from a small window, and wait. */
  readonly #cameBack = new WeakSet<object>()

  get isLent(): boolean {
    return this.#lent !== undefined
  }

  get isOpen(): boolean {
    return this.#lent?.isOpen === true
  }

  /** The answered function says that the window is there, or that it never comes. It answers whether somebody still waits. */
  begin(giveBack: () => void): (isOpen: boolean) => boolean {
    const lent = { giveBack, isOpen: false }
    this.#lent = lent
    return isOpen => {
      lent.isOpen = isOpen
      return this.#lent === lent
    }
  }

  /** Answers how the keyboard goes back to where it was. Nothing when the user has turned to something else already. */
  end(): (() => void) | undefined {
    const giveBack = this.#lent?.giveBack
    this.#lent = undefined
    return giveBack
  }

  /**
   * The user has turned to something else, by what he chose in the window perhaps. What he typed there while it closed is
   * still on its way then, and comes before what he types now. A window that was taken away sends nothing.
   */
  leave(): Promise<void> | undefined {
    if (this.#lent) {
      const came = new Promise<void>(resolve => {
        this.#lastKeysCame = resolve
        setTimeout(resolve, MESSAGE_MS)
      }).then(() => {
        if (this.#lastKeys === came) this.#lastKeys = undefined
      })
      this.#lastKeys = came
    }
    this.#lent = undefined
    return this.#lastKeys
  }

  lastKeysCame(): void {
    this.#lastKeysCame?.()
  }

  /** A busy page hears of them after what was typed since, but they stand before that. */
  insert<Key>(cameBack: readonly (Key & object)[], waiting: readonly Key[]): Key[] {
    const before = waiting.findLastIndex(key => this.#cameBack.has(key as object)) + 1
    for (const key of cameBack) this.#cameBack.add(key)
    return [...waiting.slice(0, before), ...cameBack, ...waiting.slice(before)]
  }
}
