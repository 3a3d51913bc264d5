import { randomUUID } from 'node:crypto'
import { parseHttpUrl } from '../../shared/tasks/browser-address.ts'

function withoutCredentials(url: string): string | undefined {
  const address = parseHttpUrl(url)
  if (address === null) return undefined
  const parsed = new URL(address)
  parsed.username = ''
  parsed.password = ''
  return parsed.href
}

/** Names what a Task's page shows at the moment, so that what was read from one page is never taken for the next one's. */
export class PageReadIdentity {
  #bound: { url: string; identity: string } | undefined

  /** Nothing for a page that nobody may read. */
  of(pageUrl: string): string | undefined {
    const url = withoutCredentials(pageUrl)
    if (url !== this.#bound?.url) this.#bind(url)
    return this.#bound?.identity
  }

  /** Every navigation makes earlier reads stale, also one to the same address. */
  advance(pageUrl: string): void {
    this.#bind(withoutCredentials(pageUrl))
  }

  #bind(url: string | undefined): void {
    this.#bound = url === undefined ? undefined : { url, identity: randomUUID() }
  }
}
