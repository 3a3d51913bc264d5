import { trackWebSearchPerformed } from '../base/analytics.ts'
import { parseTypedAddress } from '../new-task/index.ts'
import { DEFAULT_BROWSER_HOME_URL, searchUrlsForQuery } from '../tasks/web-search-sources.ts'

const SEARCH_SOURCE = ['google']

/** Where the text of the address field leads. */
export function addressForText(text: string): string {
  const address = parseTypedAddress(text)
  if (address !== null) return address
  const [search] = searchUrlsForQuery(text, SEARCH_SOURCE)
  if (!search) return DEFAULT_BROWSER_HOME_URL
  trackWebSearchPerformed(SEARCH_SOURCE)
  return search.url
}
