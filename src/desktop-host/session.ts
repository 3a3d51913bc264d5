import { EventEmitter } from 'node:events'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { declaredSchemes, declareSchemes, FILE_ORIGIN } from './addresses.ts'
import { afterBrowserEnded, beforeBrowserEnds, browser, browserDirectory, openTarget } from './browser.ts'
import type { DevToolsSession } from './devtools-pipe.ts'
import { receiveDownloads } from './downloads.ts'
import { KeptCookies } from './kept-cookies.ts'
import { KeptStorage } from './kept-storage.ts'
import { fileResponse, type SchemeHandler } from './served-request.ts'
import { platformObject, refuseTheRest } from './unavailable.ts'
import type { WebContents } from './web-contents.ts'

type PermissionHandler = (
  page: WebContents,
  permission: string,
  answer: (isPermitted: boolean) => void,
  details: { isMainFrame: boolean; requestingUrl: string },
) => void

/**
 * Cookies and storage of a group of pages. Named ones live in memory; only the cookies of a lasting one outlive the run.
 * The application's own pages also find what they had stored before a crash.
 */
export class Session extends EventEmitter {
  /** The application's schemes are answered in its own session and in no other. */
  readonly handlers: Map<string, SchemeHandler> | undefined
  #context: Promise<string | undefined> | undefined
  #cookies: KeptCookies | undefined
  #storage: Promise<KeptStorage> | undefined

  constructor(readonly partition: string | undefined) {
    super()
    this.handlers = partition === undefined ? new Map() : undefined
  }

  browserContext(): Promise<string | undefined> {
    this.#context ??= this.#openContext(this.partition)
    return this.#context
  }
  async #openContext(partition: string | undefined): Promise<string | undefined> {
    const pipe = await browser()
    const isNamed = partition !== undefined
    const { browserContextId } = isNamed
      ? await pipe.root.send('Target.createBrowserContext', { disposeOnDetach: true })
      : {}
    await receiveDownloads(pipe, browserContextId, path.join(browserDirectory(), 'Downloads in progress'))
    if (!isNamed) return undefined
    // Sites may copy, as after a click in any browser. What was copied elsewhere they don't get.
    pipe.root.tell('Browser.grantPermissions', { browserContextId, permissions: ['clipboardSanitizedWrite'] })
    if (!partition.startsWith('persist:')) return browserContextId
    const name = encodeURIComponent(partition.slice('persist:'.length))
    const file = path.join(browserDirectory(), 'Partitions', name, 'cookies.json')
    const cookies = new KeptCookies(file, pipe, browserContextId)
    await cookies.restore()
    beforeBrowserEnds(() => cookies.save())
    this.#cookies = cookies
    return browserContextId
  }
  /** A page of this session has loaded, and may have signed somebody in. */
  pageLoaded(): void {
    this.#cookies?.saveSoon()
  }

  /** For a page of the application that is about to load. */
  async keepStorageOf(page: DevToolsSession): Promise<void> {
    this.#storage ??= this.#openStorage()
    const storage = await this.#storage
    storage.follow(page)
  }
  async #openStorage(): Promise<KeptStorage> {
    const storage = new KeptStorage(path.join(browserDirectory(), 'page-storage.jsonl'))
    afterBrowserEnded(() => storage.end())
    if (storage.hasChanges) await this.#withPage(page => restoreStorage(page, storage.restoreScript()))
    return storage
  }

  get protocol() {
    return protocolOf(this)
  }

  async fetch(input: string | URL | Request, init?: RequestInit): Promise<Response> {
    const request = new Request(input, init)
    const pipe = await browser()
    const { cookies } = await pipe.root.send('Storage.getCookies', {
      browserContextId: await this.browserContext(),
    })
    const { hostname, pathname, protocol } = new URL(request.url)
    const sent = (cookies as { name: string; value: string; domain: string; path: string; secure: boolean }[])
      .filter(({ domain, path, secure }) => {
        const sameHost = domain.startsWith('.') ? `.${hostname}`.endsWith(domain) : hostname === domain
        return sameHost && pathname.startsWith(path) && (!secure || protocol === 'https:')
      })
      .map(({ name, value }) => `${name}=${value}`)
    if (sent.length > 0) request.headers.set('cookie', sent.join('; '))
    return netFetch(request)
  }

  /** Everything that the pages of this session have stored. */
  async clearStorageData(): Promise<void> {
    await this.#withPage(async session => {
      await session.send('Storage.clearDataForOrigin', { origin: '*', storageTypes: 'all' })
      await session.send('Network.clearBrowserCookies')
    })
    await this.#cookies?.save()
  }
  /** Every change is kept at once already. */
  flushStorageData(): void {}
  /** Nor for this: names and passwords that sites have asked for live as long as the browser. */
  async clearAuthCache(): Promise<void> {}
  clearCache = (): Promise<void> => this.#withPage(session => session.send('Network.clearBrowserCache'))
  /** Only a page of the session reaches what the session has stored. */
  async #withPage(run: (session: DevToolsSession) => Promise<unknown>): Promise<void> {
    const browserContextId = await this.browserContext()
    const { session, targetId } = await openTarget({ browserContextId, height: 1, width: 1 })
    await session.send('Runtime.runIfWaitingForDebugger')
    await run(session).finally(() => session.pipe.root.tell('Target.closeTarget', { targetId }))
  }

  // The browser answers by itself most of what pages want to be permitted.
  #permit: PermissionHandler | undefined
  setPermissionRequestHandler(handler: PermissionHandler | null): void {
    this.#permit = handler ?? undefined
  }
  /** What the application says to it. */
  permits = (page: WebContents, permission: string): Promise<boolean> =>
    new Promise(resolve => {
      const details = { isMainFrame: true, requestingUrl: page.getURL() }
      if (this.#permit) this.#permit(page, permission, resolve, details)
      else resolve(true)
    })
  setPermissionCheckHandler(): void {}
  setDevicePermissionHandler(): void {}
}
refuseTheRest(Session)

/** Only a document of the same origin reaches the storage of the application's pages. */
async function restoreStorage(page: DevToolsSession, script: string): Promise<void> {
  page.on('Fetch.requestPaused', ({ requestId }) =>
    page.tell('Fetch.fulfillRequest', { requestId, responseCode: 200 }),
  )
  await page.send('Fetch.enable')
  await page.send('Page.navigate', { url: FILE_ORIGIN })
  const { exceptionDetails } = await page.send('Runtime.evaluate', { expression: script })
  if (exceptionDetails) console.warn('What pages had stored could not be restored:', exceptionDetails)
}

const defaultSession = new Session(undefined)
const partitions = new Map<string, Session>()

export function sessionFor(partition: string | undefined): Session {
  if (!partition) return defaultSession
  let session = partitions.get(partition)
  if (!session) {
    session = new Session(partition)
    partitions.set(partition, session)
  }
  return session
}

export const session = platformObject('session', {
  defaultSession,
  fromPartition: (partition: string) => sessionFor(partition),
})

function protocolOf({ handlers, partition }: Session) {
  const all = () => {
    if (!handlers) throw new Error(`Schemes of the session ${partition} are not available on this host`)
    return handlers
  }
  return platformObject('protocol', {
    registerSchemesAsPrivileged: declareSchemes,
    handle(scheme: string, handler: SchemeHandler) {
      if (!declaredSchemes().includes(scheme)) declareSchemes([{ scheme }])
      if (all().has(scheme)) throw new Error(`The scheme ${scheme} is handled already`)
      all().set(scheme, handler)
    },
    unhandle: (scheme: string) => void all().delete(scheme),
    isProtocolHandled: (scheme: string) => all().has(scheme),
  })
}

export const protocol = protocolOf(defaultSession)

async function netFetch(input: string | URL | Request, init?: RequestInit): Promise<Response> {
  const { protocol } = new URL(input instanceof Request ? input.url : input)
  const handler = defaultSession.handlers?.get(protocol.slice(0, -1))
  // Not as a request of our own, whose signal Node forgets once nobody holds it.
  if (protocol !== 'file:' && !handler) return fetch(input, init)
  const request = new Request(input, init)
  if (handler) return handler(request)
  return fileResponse(fileURLToPath(request.url.replace(/[?#].*$/s, '')), request.headers.get('range'))
}

export const net = platformObject('net', {
  fetch: netFetch,
  isOnline: () => true,
  online: true,
})
