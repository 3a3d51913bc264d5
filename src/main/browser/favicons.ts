import { normalizeFaviconUrl, parseTabUrl } from '../../shared/tasks/browser-address.ts'

const MOST_ORIGINS = 64

/** The last icon of each site, the one seen longest ago first: a site's next page often names its icon late. */
const byOrigin = new Map<string, string>()

function originOf(pageUrl: string): string | undefined {
  const url = parseTabUrl(pageUrl)
  return url === null ? undefined : new URL(url).origin
}

function remember(origin: string, icon: string): void {
  byOrigin.delete(origin)
  byOrigin.set(origin, icon)
  if (byOrigin.size > MOST_ORIGINS) byOrigin.delete(byOrigin.keys().next().value!)
}

/** The icon of one Task's page. */
export class PageFavicon {
  #origin: string | undefined
  url = ''

  /** What the Task's record has kept from the last run. A page that has told its own icon knows better. */
  hydrate(pageUrl: string, icon: unknown): void {
    const origin = originOf(pageUrl)
    const url = normalizeFaviconUrl(icon)
    if (this.url || origin === undefined || url === null) return
    remember(origin, url)
    this.#origin = origin
    this.url = url
  }

  /** The page is at this address now. */
  follow(pageUrl: string): void {
    this.#origin = originOf(pageUrl)
    this.url = (this.#origin !== undefined && byOrigin.get(this.#origin)) || ''
  }

  /** The page names its icons. */
  observe(pageUrl: string, icons: readonly string[]): void {
    const origin = originOf(pageUrl)
    const icon = icons.map(normalizeFaviconUrl).find(url => url !== null)
    if (origin !== undefined && icon) remember(origin, icon)
  }
}
