import { FILE_ORIGIN } from './addresses.ts'
import { openTarget } from './browser.ts'
import type { DevToolsSession } from './devtools-pipe.ts'

/*
 * A page asks at once where a file lies that the user has handed it. Only the browser's DevTools know, and they can't
 * look into a page that waits for its answer. But a copy of the file knows its place, too: so the page hands one over to
 * an empty page of the host's, which can be asked.
 */

/** A page of its own that nobody asks any more costs memory for nothing. */
const REST_MS = 60_000

interface Receiver {
  session: DevToolsSession
  targetId: string
  /** Resolves when the page has gone, which then answers nothing any more. */
  gone: Promise<undefined>
}

let opening: Promise<Receiver> | undefined
let isListening = false
let rest: NodeJS.Timeout | undefined

/** Nothing when the receiver couldn't have the file yet: the page has to hand it over once more. */
export async function pathOfCopy(id: string, channel: string): Promise<string | undefined> {
  const isEarly = !isListening
  clearTimeout(rest)
  opening ??= open(channel)
  const { gone, session, targetId } = await opening
  try {
    if (isEarly) return undefined
    const expression = `take(${JSON.stringify(id)})`
    const taken = await Promise.race([
      session.send('Runtime.evaluate', { awaitPromise: true, expression }),
      gone,
    ])
    if (!taken) return undefined
    const { objectId } = taken.result
    const { path } = await session.send('DOM.getFileInfo', { objectId })
    session.tell('Runtime.releaseObject', { objectId })
    return path
  } finally {
    clearTimeout(rest)
    rest = setTimeout(() => session.pipe.root.tell('Target.closeTarget', { targetId }), REST_MS).unref()
  }
}

async function open(channel: string): Promise<Receiver> {
  try {
    const { session, targetId } = await openTarget({ height: 1, width: 1 })
    const gone = new Promise<undefined>(resolve => {
      session.on('detached', () => {
        opening = undefined
        isListening = false
        resolve(undefined)
      })
    })
    // Isolated from other pages, it has a process of its own: in that of the page that waits it would stand still as well.
    const responseHeaders = [
      { name: 'content-type', value: 'text/html' },
      { name: 'cross-origin-opener-policy', value: 'same-origin' },
      { name: 'cross-origin-embedder-policy', value: 'require-corp' },
    ]
    session.on('Fetch.requestPaused', ({ requestId }) =>
      session.tell('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders }),
    )
    await Promise.all([session.send('Fetch.enable'), session.send('Runtime.runIfWaitingForDebugger')])
    await session.send('Page.navigate', { url: FILE_ORIGIN })
    const expression = `(${receiveFiles})(${JSON.stringify(channel)})`
    await session.send('Runtime.evaluate', { awaitPromise: true, expression })
    isListening = true
    return { gone, session, targetId }
  } catch (error) {
    opening = undefined
    throw error
  }
}

/** Runs in the receiver, as text. Resolves when it hears what pages hand over. */
function receiveFiles(name: string): Promise<void> {
  const files = new Map<string, File>()
  const awaited = new Map<string, (file: File) => void>()
  const take = (id: string) => {
    const file = files.get(id)
    files.delete(id)
    return file ?? new Promise<File>(resolve => awaited.set(id, resolve))
  }
  Object.assign(globalThis, { take })
  return new Promise(resolve => {
    const channel = new BroadcastChannel(name)
    channel.onmessage = ({ data: [id, file] }) => {
      if (!file) return resolve()
      const taker = awaited.get(id)
      awaited.delete(id)
      if (taker) taker(file)
      else files.set(id, file)
    }
    // What comes back to it, others will reach as well.
    new BroadcastChannel(name).postMessage([])
  })
}
