/** Waits for what a window's page answers to numbered requests, so that a late answer to an old one counts for nothing. */
export class PageAnswers<Answer> {
  private waiting = new Map<number, (answer: Answer | undefined) => void>()

  /** Nothing when the answer takes longer than the limit, or when nobody waits for it any more. */
  for(requestId: number, limitMs?: number): Promise<Answer | undefined> {
    return new Promise(resolve => {
      const timer = limitMs === undefined ? undefined : setTimeout(() => settle(undefined), limitMs)
      const settle = (answer: Answer | undefined) => {
        clearTimeout(timer)
        this.waiting.delete(requestId)
        resolve(answer)
      }
      this.waiting.set(requestId, settle)
    })
  }

  answer(requestId: number, answer: Answer): void {
    this.waiting.get(requestId)?.(answer)
  }

  release(): void {
    for (const settle of [...this.waiting.values()]) settle(undefined)
  }
}

/** Something that a page tells once a load, such as that it can take requests. */
export class PageSignal {
  private wasGiven = false
  private waiting = new Set<(given: boolean) => void>()

  /** False when the limit is over or the page is gone. */
  given(limitMs?: number): Promise<boolean> {
    if (this.wasGiven) return Promise.resolve(true)
    return new Promise(resolve => {
      const timer = limitMs === undefined ? undefined : setTimeout(() => settle(false), limitMs)
      const settle = (given: boolean) => {
        clearTimeout(timer)
        this.waiting.delete(settle)
        resolve(given)
      }
      this.waiting.add(settle)
    })
  }

  give(): void {
    this.wasGiven = true
    for (const settle of [...this.waiting]) settle(true)
  }

  /** The page is gone; the next one tells for itself. */
  reset(): void {
    this.wasGiven = false
    for (const settle of [...this.waiting]) settle(false)
  }
}
