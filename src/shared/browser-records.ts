/** What the main process and the page tell each other about the web page of a browser Task. */

export interface BrowserBounds {
  x: number
  y: number
  width: number
  height: number
}

export interface BrowserLoadError {
  code: number
  description: string
  url: string
  /** Present only while an automatic retry is waiting. */
  retryAttempt?: number
  retryAt?: number
  retryLimit?: number
}

/** Stands in a load error where the network's failures have their names. */
export const PAGE_CRASHED = 'PAGE_CRASHED'
/** The address leads to no page: to a file, or to nothing at all. */
export const PAGE_MISSING = 'PAGE_MISSING'
/** The page has closed itself, as sign-in pages do when they are done. */
export const PAGE_CLOSED = 'PAGE_CLOSED'

/** What became of a file that a page has handed over. `refused` is one that nobody has asked the page for. */
export interface BrowserDownload {
  name: string
  state: 'failed' | 'refused' | 'saved'
}

export interface BrowserUpdate {
  tabId: string
  url: string
  title: string
  faviconUrl: string
  isLoading: boolean
  loadError: BrowserLoadError | null
  canGoBack: boolean
  canGoForward: boolean
  isAudible: boolean
  isMuted: boolean
  /** Changes with every navigation, so that what was read from a page is never taken for the next one's. */
  pageReadIdentity?: string
}

export interface BrowserOpenTab {
  background: boolean
  groupWithSource?: boolean
  /** Milliseconds since the epoch. */
  openedAt: number
  sourceProjectId?: string
  sourceTabId?: string
  tabId: string
  url: string
}

/** A page that the user has visited. */
export interface BrowserHistoryEntry {
  title: string
  url: string
  visitCount: number
  /** ISO 8601, of the last visit. */
  visitedAt: string
}

export interface PageContext {
  visibleText?: string
  headings: string[]
  interactiveElements: { label?: string; role?: string; href?: string }[]
}

export interface PageContextRead {
  context: PageContext
  pageLocation: string
  pageTitle?: string
}

export interface BrowserSelectionForChat {
  tabId: string
  text: string
  anchor?: { prefix?: string; suffix?: string }
  element?: { accessibleName?: string; heading?: string; href?: string; role?: string; tagName?: string }
  pageTitle: string
  pageUrl: string
  pageReadIdentity: string
}

export interface BrowserFindQuery {
  query: string
  findNext: boolean
  forward: boolean
}

export interface BrowserFindResult {
  activeMatchOrdinal: number
  matches: number
}

export type BrowserOverlayShow = { mode: 'find'; requestId: number } | { mode: 'zoom'; zoomPercent: number }
