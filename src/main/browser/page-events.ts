import { PAGE_CRASHED } from '../../shared/browser-records.ts'
import { projectServices } from '../project/project-services.ts'
import { ABORTED, type BrowserPage, pageAddress } from './browser-page.ts'
import { pageMoments } from './page-moments.ts'

const PINCH_LIMITS = [1, 5] as const

export function trackNavigation(): void {
  projectServices.analytics.track('Tool Action', { action_kind: 'navigate', tool: 'browser' })
}

/** Follows a page through its loads and keeps the Task informed. */
export function followPageEvents(page: BrowserPage): void {
  const { contents } = page

  /** The page may also end its loading without showing anything new, by a download or because somebody stopped it. */
  const settle = () =>
    setImmediate(() => {
      if (!page.isGone && page.load.isLoading && !contents.isLoadingMainFrame()) page.settle()
    })

  contents.on('did-start-navigation', ({ isMainFrame, isSameDocument, url }) => {
    if (!isMainFrame) return
    page.readIdentity.advance(contents.getURL())
    pageMoments.leaving(page, isSameDocument)
    if (pageAddress(url) === null) return
    if (isSameDocument || page.load.isLoading) page.moveTo(url)
    else page.begin(url)
  })
  contents.on('will-navigate', ({ defaultPrevented, isMainFrame, url }) => {
    if (!defaultPrevented && isMainFrame && pageAddress(url) !== null) trackNavigation()
  })
  contents.on('did-redirect-navigation', ({ isMainFrame, url }) => {
    if (isMainFrame && pageAddress(url) !== null) page.moveTo(url)
  })
  contents.on('did-navigate', (_event, url) => {
    const history = contents.navigationHistory
    // The empty page that a view may have been made with is no place to go back to.
    if (history.length() > 1 && history.getAllEntries()[0]?.url === 'about:blank') history.clear()
    page.login.follow(url)
    page.moveTo(url)
    // The platform is done with the navigation only after it has told of it.
    if (page.zoomFactor !== 1) setImmediate(() => page.applyZoom())
    if (pageAddress(url) !== null) pageMoments.arrived(page, page.url)
  })
  contents.on('did-navigate-in-page', (_event, url, isMainFrame) => {
    if (isMainFrame) page.moveTo(url)
  })

  contents.on('dom-ready', () => {
    void contents.setVisualZoomLevelLimits(...PINCH_LIMITS)
    if (!page.load.loadError) page.finish()
  })
  contents.on('did-finish-load', () => {
    page.tell()
    if (!page.load.loadError) pageMoments.loaded(page)
  })
  contents.on('did-stop-loading', settle)
  contents.on('did-fail-load', (_event, code, description, failedUrl, isMainFrame) => {
    if (!isMainFrame) return
    if (code === ABORTED) return settle()
    const url = pageAddress(failedUrl) ?? ''
    // One that another load has replaced concerns nobody.
    if (page.load.isLoading && (url === '' || url === page.load.url)) page.fail({ code, description, url })
  })
  contents.on('did-fail-provisional-load', (_event, code, _description, _url, isMainFrame) => {
    if (isMainFrame && code === ABORTED) settle()
  })
  contents.on('render-process-gone', (_event, { exitCode, reason }) => {
    if (reason === 'clean-exit' || page.isLeaving) return
    page.fail({ code: exitCode, description: PAGE_CRASHED, url: page.load.url })
  })

  contents.on('page-favicon-updated', (_event, icons) => {
    page.favicon.observe(contents.getURL(), icons)
    if (contents.isLoadingMainFrame()) return
    page.favicon.follow(contents.getURL())
    page.tell()
  })
  contents.on('page-title-updated', (_event, title) => {
    const url = contents.getURL()
    page.titledOrigin = URL.canParse(url) ? new URL(url).origin : undefined
    pageMoments.titled(page, title)
    page.tell()
  })
  contents.on('login', (event, { url }, { isProxy }, answer) => {
    const login = isProxy ? undefined : page.login.take(url)
    if (!login) return
    event.preventDefault()
    answer(login.username, login.password)
  })
  contents.on('audio-state-changed', () => page.tell())
}
