/** What the user has asked for, until it is shown. All that he types meanwhile is for that. */
export class Turn {
  #change: Promise<unknown> | undefined
  #isInPlace = false

  get isUnderWay(): boolean {
    return this.#change !== undefined
  }

  /** He waits for it where he is. A list whose row goes knows better than this who has the keyboard then. */
  get isInPlace(): boolean {
    return this.isUnderWay && this.#isInPlace
  }

  /** `ended` hears whether it has come, unless he has asked for something else meanwhile. */
  begin(change: Promise<unknown>, isInPlace: boolean, ended: (hasCome: boolean) => void): void {
    this.#change = change
    this.#isInPlace = isInPlace
    const end = (hasCome: boolean) => {
      if (this.#change !== change) return
      this.end()
      ended(hasCome)
    }
    change.then(
      () => end(true),
      () => end(false),
    )
  }

  end(): void {
    this.#change = undefined
  }
}
