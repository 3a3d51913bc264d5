interface Login {
  username: string
  password: string
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    // A per cent sign of its own.
    return text
  }
}

/** The name and password that stood in the address of one Task. The address is shown and kept without them. */
export class TypedLogin {
  #given: (Login & { origin: string }) | undefined

  /** The Task goes to this address. What was typed for another site is forgotten. */
  follow(address: string): void {
    const url = URL.parse(address)
    if (url && (url.username || url.password))
      this.#given = {
        origin: url.origin,
        password: decoded(url.password),
        username: decoded(url.username),
      }
    else if (url?.origin !== this.#given?.origin) this.#given = undefined
  }

  /** What the site is given that asks for it at this address. It gets it once: a wrong one is no better the next time. */
  take(address: string): Login | undefined {
    const login = this.#given
    if (!login || URL.parse(address)?.origin !== login.origin) return undefined
    this.#given = undefined
    return login
  }
}
