import { randomUUID } from 'node:crypto'
import { parseHttpUrl } from '../../shared/tasks/browser-address.ts'

/** Names what a Task's page shows at the moment, so that what was read from one page is never taken for the next one's. */
export class PageReadIdentity {
  #bound: { url: string; identity: string } | undefined

  /** Nothing for a page that nobody may read. */
  of(pageUrl: string): string | undefined {
    const url = parseHttpUrl(pageUrl)
    if (url !== (this.#bound?.url ?? null)) this.#bind(url)
    return this.#bound?.identity
  }

  /** Every navigation makes earlier reads stale, also one to the same address. */
  advance(pageUrl: string): void {
    this.#bind(parseHttpUrl(pageUrl))
  }

  #bind(url: string | null): void {
    this.#bound = url === null ? undefined : { url, identity: randomUUID() }
  }
}
