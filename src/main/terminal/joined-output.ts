const JOIN_MS = 5

/**
 * Joins what a program prints in quick succession: a message to the page costs more than a screen of text. What comes
 * after a pause, such as the echo of a typed letter, goes at once.
 */
export class JoinedOutput {
  readonly #send: (data: string) => void
  #waiting = ''
  #timer: ReturnType<typeof setTimeout> | undefined
  #sentAt = 0

  constructor(send: (data: string) => void) {
    this.#send = send
  }

  add(data: string): void {
    this.#waiting += data
    if (this.#timer) return
    if (performance.now() - this.#sentAt > JOIN_MS) this.flush()
    else this.#timer = setTimeout(() => this.flush(), JOIN_MS)
  }

  flush(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    const data = this.#waiting
    this.#waiting = ''
    this.#sentAt = performance.now()
    if (data) this.#send(data)
  }
}
