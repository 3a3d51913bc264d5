import { afterAll, vi } from 'vitest'

/*
 * Runs before each file. Files share a process that has the packages loaded and a document standing, which takes
 * longer than most files do. Our own modules are loaded anew for each, and what the file before has put into the
 * document, or in place of the platform, goes.
 */
vi.useRealTimers()
vi.unstubAllGlobals()
vi.unstubAllEnvs()
vi.resetModules()
if (typeof document !== 'undefined') {
  document.head.replaceChildren()
  document.body.replaceChildren()
  localStorage.clear()
  sessionStorage.clear()
  for (const target of [window, document]) afterAll(followListeners(target))
}

/** What a test has begun to load must not arrive after the last one: it would count as an error outside any test. */
afterAll(() => vi.dynamicImportSettled())

/** Our modules would hear of the next file's events. Packages are loaded once, and listen for good. */
function followListeners(target: Window | Document): () => void {
  const { addEventListener } = target
  const ours = new AbortController()
  target.addEventListener = (
    type: string,
    listener: EventListener,
    options?: boolean | AddEventListenerOptions,
  ) => {
    addEventListener.call(target, type, listener, options)
    const caller = new Error().stack?.split('\n')[2]
    if (caller?.includes('/node_modules/')) return
    ours.signal.addEventListener('abort', () => target.removeEventListener(type, listener, options))
  }
  return () => {
    target.addEventListener = addEventListener
    ours.abort()
  }
}
