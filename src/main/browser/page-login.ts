import type { AuthenticationResponseDetails, AuthInfo } from 'electron'
import type { BrowserLoginQuestion } from '../../shared/browser-records.ts'

export interface Login {
  username: string
  password: string
}

type Answer = (username?: string, password?: string) => void

/** What stood before the host in the last address that had it. The site gets it when it asks. */
let given: (Login & { host: string }) | undefined

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    // A per cent sign of its own.
    return text
  }
}

/** Keeps the name and password in an address until its site asks for them; the address itself goes on without. */
export function keepLogin(address: string): void {
  const url = URL.parse(address)
  if (!url || !(url.username || url.password)) return
  given = { host: url.host, password: decoded(url.password), username: decoded(url.username) }
}

function takeLogin(host: string): Login | undefined {
  if (given?.host !== host) return undefined
  const login = given
  given = undefined
  return login
}

/** The question for a name and a password that a site has put to one page. */
export class PageLogin {
  question: BrowserLoginQuestion | undefined
  #answers: Answer[] = []
  #isDeclined = false

  ask(
    { firstAuthAttempt, isRequestForNavigation, url }: AuthenticationResponseDetails,
    { isProxy, ...site }: AuthInfo,
    answer: Answer,
  ) {
    const host = isProxy ? `${site.host}:${site.port}` : new URL(url).host
    const login = isProxy ? undefined : takeLogin(host)
    if (login) return answer(login.username, login.password)
    // A page may ask for its data again and again, and would be hidden by the question each time.
    if (this.#isDeclined && !isRequestForNavigation) return answer()
    // What is entered for one site must not reach another.
    if (this.question && this.question.host !== host) return answer()
    this.question = { host, isRepeated: !firstAuthAttempt, isSecure: !isProxy && url.startsWith('https:') }
    this.#answers.push(answer)
  }

  /** Without a login the page shows what the site has for strangers. */
  answer(login?: Login): void {
    const answers = this.#answers
    this.#answers = []
    this.question = undefined
    this.#isDeclined = login === undefined
    for (const answer of answers) {
      if (login) answer(login.username, login.password)
      else answer()
    }
  }

  /** Another page begins, or none. */
  leave(): void {
    this.answer()
    this.#isDeclined = false
  }
}
