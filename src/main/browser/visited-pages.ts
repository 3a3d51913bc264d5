import { userDataPath } from '../base/app-paths.ts'
import { finishBeforeExit } from '../base/unfinished-work.ts'
import { BrowserHistoryStore } from './browser-history.ts'
import type { BrowserPage } from './browser-page.ts'
import { browserSession } from './browser-session.ts'
import { followPages } from './page-moments.ts'

let store: BrowserHistoryStore | undefined

/** The one history, of the views that write it and of the page of Settings that shows it. */
export function browserHistory(): BrowserHistoryStore {
  store ??= new BrowserHistoryStore(userDataPath('browser-history.json'))
  return store
}

/** Some pages change their title all the time. */
const TITLE_PAUSE_MS = 5000

interface Titled {
  title: string
  url: string
}
const titles = new WeakMap<BrowserPage, { last?: Titled; timer?: NodeJS.Timeout }>()

/** No page waits for its place in the history, or fails for it. */
function note(change: Promise<void>): void {
  finishBeforeExit(change.catch(error => console.warn('The browser history could not be written:', error)))
}

function writeTitle(page: BrowserPage): void {
  const waiting = titles.get(page)
  if (!waiting?.last) return
  note(browserHistory().updateTitle(waiting.last))
  waiting.last = undefined
}

export function recordVisitedPages(): void {
  followPages({
    arrived: (page, url) => {
      writeTitle(page)
      // The next page's first title is worth writing at once again.
      clearTimeout(titles.get(page)?.timer)
      titles.delete(page)
      note(browserHistory().recordVisit({ title: '', url }))
    },
    titled: (page, title) => {
      const waiting = titles.get(page) ?? {}
      titles.set(page, waiting)
      waiting.last = { title, url: page.url }
      if (waiting.timer) return
      writeTitle(page)
      waiting.timer = setTimeout(() => {
        waiting.timer = undefined
        writeTitle(page)
      }, TITLE_PAUSE_MS)
      waiting.timer.unref()
    },
    ended: page => {
      clearTimeout(titles.get(page)?.timer)
      writeTitle(page)
      titles.delete(page)
    },
  })
}

/** Signs the user out of every site and forgets where he has been. */
export async function clearBrowsingData(): Promise<void> {
  const session = browserSession()
  await session.clearStorageData()
  await session.clearAuthCache()
  await session.clearCache()
  await browserHistory().clear()
}
