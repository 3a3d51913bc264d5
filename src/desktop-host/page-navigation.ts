/*
 * Turns the DevTools events of one page into the navigation events that the application listens
 * for, and keeps the address, loading state and history that go with them. `listen` has to come
 * before any load, since a load ends only through the events that it passes on. Paused document
 * requests are put to the listeners, who may refuse them, before they are continued or answered by
 * a scheme handler. While `#ownLoads` is above zero, a new request of the main frame goes through
 * without that question.
 */
import type { EventEmitter } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import {
  ASK_ADDRESS,
  declaredSchemes,
  fromBrowserAddress,
  serveFolderOf,
  toBrowserAddress,
} from './addresses.ts'
import type { DevToolsSession, Fields } from './devtools-pipe.ts'
import { netErrorCode } from './net-errors.ts'
import { PreventableEvent } from './preventable-event.ts'
import { answerRequest, type SchemeHandler } from './served-request.ts'

/** Where a page is and where it goes: its loads, its history, and who may stop them. */
export class PageNavigation {
  url = ''
  loading = false
  /** What is shown came as the answer to a form. */
  answersForm = false
  /**
   * Noted when the main document's request passes, and moved to `answersForm` once a main document
   * is there.
   */
  #sendsForm = false
  /** False while the page is still the empty one that it was opened with. */
  #started: boolean
  /** Loads that the main process asked for. All others are the page's own will, which the application may refuse. */
  #ownLoads: number
  #showsError = false
  /**
   * The event of a frame that could not be reached is reported with this text, which came earlier
   * with the failed request.
   */
  #lastError = ''
  #reportedFailure = ''
  #history: { currentIndex: number; entries: Fields[] } = { currentIndex: 0, entries: [] }
  /**
   * Number of the newest reading; an older one sees that it has been overtaken and gives up.
   */
  #historyReading = 0
  #session: DevToolsSession | undefined
  #frameId = ''
  #askedForLogin = ''

  constructor(
    readonly page: EventEmitter,
    readonly handlers: Map<string, SchemeHandler> | undefined,
    readonly options: { alreadyLoading: boolean; lastWords: () => Promise<void> | undefined },
  ) {
    this.#started = options.alreadyLoading
    this.#ownLoads = options.alreadyLoading ? 1 : 0
  }

  /** The requests that come by the host before they leave. */
  patterns(): Fields[] {
    // Documents pause even without scheme handlers, because that is where a navigation can still
    // be refused.
    const patterns: Fields[] = [{ urlPattern: '*', resourceType: 'Document' }]
    if (!this.handlers) return patterns
    for (const scheme of declaredSchemes()) {
      patterns.push({ urlPattern: `${scheme}:*` }, { urlPattern: `http://*${scheme}.localhost/*` })
    }
    return [...patterns, { urlPattern: 'http://app.localhost/*' }]
  }

  listen(session: DevToolsSession, frameId: string): void {
    // `ownNavigation`, the reading of the history and `clearHistory` use this session; before it
    // is set they have no browser to ask.
    this.#session = session
    this.#frameId = frameId
    const { page } = this
    const isMain = (id: string) => id === frameId
    session.on('Fetch.requestPaused', paused => {
      if (paused.request.url !== ASK_ADDRESS) this.#requestPaused(session, paused)
    })
    session.on('Fetch.authRequired', paused => this.#askForLogin(session, paused))
    session.on('Page.frameStartedNavigating', ({ frameId: id, url, navigationType }) => {
      if (!this.#started) return
      const address = fromBrowserAddress(url)
      const isSameDocument = /sameDocument/i.test(navigationType)
      const details = { url: address, isMainFrame: isMain(id), isSameDocument }
      page.emit('did-start-navigation', details, address, isSameDocument, isMain(id))
      // What the browser can't load itself never comes by as a request.
      if (/^(https?|file|about|data|blob|javascript):/i.test(url) || this.#ownLoads > 0) return
      // Reached for a scheme such as `mailto:`. Web addresses are asked about when their request
      // pauses, and would otherwise be asked about twice.
      this.#mayNavigate(address, isMain(id))
    })
    session.on('Page.frameStartedLoading', ({ frameId: id }) => {
      if (!isMain(id) || this.loading || !this.#started) return
      this.loading = true
      page.emit('did-start-loading')
    })
    session.on('Page.frameStoppedLoading', ({ frameId: id }) => {
      if (!isMain(id) || !this.#started) return
      this.loading = false
      page.emit('did-stop-loading')
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId || !this.#started) return
      this.answersForm = this.#sendsForm
      this.#sendsForm = false
      // The browser shows an error page for a failed load, and that page fires the same load
      // events. This flag keeps them from being reported as `dom-ready` and `did-finish-load`.
      this.#showsError = Boolean(frame.unreachableUrl)
      // The history holds addresses in the browser's form, so the expected one is passed on
      // untranslated.
      void this.#readHistory(frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? ''))
      if (frame.unreachableUrl) {
        this.url = fromBrowserAddress(frame.unreachableUrl)
        this.#failed(frame.loaderId, this.#lastError, this.url)
        return
      }
      this.url = fromBrowserAddress(frame.url) + (frame.urlFragment ?? '')
      page.emit('did-navigate', {}, this.url, 200, 'OK')
    })
    session.on('Page.navigatedWithinDocument', async ({ frameId: id, url }) => {
      const address = fromBrowserAddress(url)
      if (isMain(id)) this.url = address
      // Listeners ask at once whether there is a way back.
      await this.#readHistory(url)
      page.emit('did-navigate-in-page', {}, address, isMain(id), 0, 0)
    })
    session.on('Page.domContentEventFired', () => {
      if (this.#started && !this.#showsError) page.emit('dom-ready')
    })
    session.on('Page.loadEventFired', () => {
      if (this.#started && !this.#showsError) page.emit('did-finish-load')
    })
    session.on('Network.loadingFailed', ({ type, errorText }) => {
      if (type === 'Document') this.#lastError = errorText
    })
  }

  async load(session: DevToolsSession, address: string): Promise<void> {
    if (address.startsWith('file:')) serveFolderOf(fileURLToPath(new URL(address)))
    this.loading = true
    this.#started = true
    const { page } = this
    let settle = () => {}
    const finished = new Promise<void>(resolve => {
      settle = resolve
    })
    // Listened for before the command is sent, so that an end which comes before its answer isn't
    // missed. `destroyed` is among them because a closed page would never settle the wait.
    const ends = ['did-finish-load', 'did-fail-load', 'destroyed']
    for (const name of ends) page.on(name, settle)
    this.#ownLoads++
    try {
      const answer = await session
        .send('Page.navigate', { url: toBrowserAddress(address) })
        .catch(async error => {
          // The page has closed; that it has is only just on its way to us.
          if (/Session with given id not found/.test(error.message)) await finished
          throw error
        })
        .finally(() => this.#ownLoads--)
      // `#failed` emits the events and hands back the error, with which this method then rejects.
      if (answer.errorText) throw this.#failed(answer.loaderId, answer.errorText, address)
      // A new place in the same document loads nothing.
      if (answer.loaderId) await finished
    } finally {
      for (const name of ends) page.off(name, settle)
    }
  }

  /** Runs a command that makes the page navigate, until the new document is there. */
  async ownNavigation(command: (session: DevToolsSession) => Promise<unknown>): Promise<void> {
    if (!this.#session) return
    this.#started = true
    this.#ownLoads++
    const { page } = this
    // The first of these events takes the listener off all of them, so the later ones of the same
    // navigation don't lower the count again.
    const settle = () => {
      this.#ownLoads--
      for (const name of ends) page.off(name, settle)
    }
    const ends = ['did-navigate', 'did-navigate-in-page', 'did-fail-load', 'destroyed']
    for (const name of ends) page.on(name, settle)
    // Only the command's answer is awaited here; the count stays up until one of the events comes
    // or the command fails.
    await command(this.#session).catch(() => settle())
  }

  canGo(steps: number): boolean {
    const { currentIndex, entries } = this.#history
    // At index 0 of two entries, one step forward finds entry 1, while one step back looks up -1
    // and finds nothing.
    return entries[currentIndex + steps] !== undefined
  }
  go(steps: number): void {
    const entry = this.#history.entries[this.#history.currentIndex + steps]
    if (!entry) return
    void this.ownNavigation(session => session.send('Page.navigateToHistoryEntry', { entryId: entry.id }))
  }
  get historyIndex(): number {
    return this.#history.currentIndex
  }
  get historyEntries(): { url: string; title: string }[] {
    return this.#history.entries.map(({ url, title }) => ({ url: fromBrowserAddress(url), title }))
  }
  clearHistory(): void {
    this.#session?.tell('Page.resetNavigationHistory')
    // Our copy is cut down at once to the entry that is shown: index 2 of four entries becomes
    // index 0 of one.
    this.#history = {
      currentIndex: 0,
      entries: this.#history.entries.slice(this.#history.currentIndex).slice(0, 1),
    }
  }

  /** The page's process tells of a new address a moment before the browser has changed over to it. */
  async #readHistory(expected: string): Promise<void> {
    let answer: Fields | undefined
    const reading = ++this.#historyReading
    // Asks every 5 ms until the current entry has the expected address. After a second the last
    // answer is taken as it is, and if there was none the old history stays.
    for (const end = Date.now() + 1000; reading === this.#historyReading; ) {
      answer = await this.#session?.send('Page.getNavigationHistory').catch(() => undefined)
      if (answer?.entries[answer.currentIndex]?.url === expected || Date.now() > end) break
      await sleep(5)
    }
    if (!answer || reading !== this.#historyReading) return
    // The empty page that every target opens with is none of the application's.
    const blank = answer.entries[0]?.url === 'about:blank' ? 1 : 0
    this.#history = { currentIndex: answer.currentIndex - blank, entries: answer.entries.slice(blank) }
  }

  #failed(loaderId: string, errorText: string, address: string): Error {
    // `net::ERR_ABORTED` becomes `ERR_ABORTED`, and an empty text becomes `ERR_FAILED`.
    const description = errorText.replace(/^net::/, '') || 'ERR_FAILED'
    const code = netErrorCode(description)
    // The command's answer and the page's own event tell of the same failure.
    if (this.#reportedFailure !== loaderId) {
      this.#reportedFailure = loaderId
      this.page.emit('did-fail-provisional-load', {}, code, description, address, true, 0, 0)
      this.page.emit('did-fail-load', {}, code, description, address, true, 0, 0)
    }
    return Object.assign(new Error(`${description} (${code}) loading '${address}'`), {
      errno: code,
      code: description,
      url: address,
    })
  }

  #mayNavigate(url: string, isMainFrame: boolean): boolean {
    const names = isMainFrame ? ['will-frame-navigate', 'will-navigate'] : ['will-frame-navigate']
    // `every` stops at the first refusal: once `will-frame-navigate` is prevented, `will-navigate`
    // is not emitted.
    return names.every(name => {
      const event = Object.assign(new PreventableEvent(), { url, isMainFrame, isSameDocument: false })
      this.page.emit(name, event, url, false, isMainFrame)
      return !event.defaultPrevented
    })
  }

  /** As on Electron, nobody logs in unless the application answers. */
  #askForLogin(session: DevToolsSession, { authChallenge, request, requestId }: Fields): void {
    const { hostname: host, port } = new URL(authChallenge.origin)
    const { realm, scheme, source } = authChallenge
    const event = new PreventableEvent()
    const answer = (username?: string, password?: string) => {
      // Calling `answer` without a name cancels the login.
      const response = username === undefined ? 'CancelAuth' : 'ProvideCredentials'
      session.tell('Fetch.continueWithAuth', {
        requestId,
        authChallengeResponse: { response, username, password },
      })
    }
    const firstAuthAttempt = this.#askedForLogin !== requestId
    this.#askedForLogin = requestId
    const site = { host, isProxy: source === 'Proxy', port: Number(port), realm, scheme }
    const details = { firstAuthAttempt, isRequestForNavigation: true, url: request.url }
    this.page.emit('login', event, details, site, answer)
    // A listener that prevents the default takes over the duty to call `answer`, and may do so
    // later; the request waits until then.
    if (!event.defaultPrevented) answer()
  }

  #requestPaused(session: DevToolsSession, paused: Fields): void {
    const { requestId, request, frameId, resourceType, redirectedRequestId } = paused
    const address = fromBrowserAddress(request.url)
    const isMainFrame = frameId === this.#frameId
    if (resourceType === 'Document') {
      if (isMainFrame) {
        this.#started = true
        this.#sendsForm = request.method === 'POST'
      }
      let allowed = true
      // A redirect is put to the listeners even during the host's own loads, but as
      // `will-redirect`. Otherwise a subframe is always asked about, and the main frame only when
      // no own load is under way.
      if (redirectedRequestId) {
        const event = Object.assign(new PreventableEvent(), {
          url: address,
          isMainFrame,
          isSameDocument: false,
        })
        this.page.emit('will-redirect', event, address, false, isMainFrame)
        allowed = !event.defaultPrevented
        if (allowed) this.page.emit('did-redirect-navigation', event, address, false, isMainFrame)
      } else if (!isMainFrame || this.#ownLoads === 0) {
        allowed = this.#mayNavigate(address, isMainFrame)
      }
      if (!allowed) {
        session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        return
      }
    }
    // Taken from the application's form of the address, since a served scheme may reach the
    // browser under an `http` address.
    const scheme = address.slice(0, address.indexOf(':')).toLowerCase()
    const served = scheme === 'file' || declaredSchemes().includes(scheme)
    const go = () => {
      if (served && this.handlers) void answerRequest(session, paused, this.handlers)
      else session.tell('Fetch.continueRequest', { requestId })
    }
    // The document that stands there goes as soon as the next one answers.
    const lastWords = resourceType === 'Document' && isMainFrame ? this.options.lastWords() : undefined
    // Holds the request back until the old document's messages are in; all other requests go on at
    // once.
    if (lastWords) void lastWords.then(go)
    else go()
  }
}
