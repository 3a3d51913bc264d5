import { rmSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { DevToolsPipe, type DevToolsSession, type Fields } from './devtools-pipe.ts'
import { findBrowser } from './find-browser.ts'

/** How long the browser stays for what has to be asked of it at the end. */
const LAST_STEPS_MS = 5000

const HEADLESS = [
  '--headless',
  // Without a sandbox a process of its own for the network only costs a start. The one that draws has to stay: in the
  // browser's, its graphics driver would change the environment while others read it, which ends the browser now and then.
  '--enable-features=NetworkServiceInProcess2',
  '--no-startup-window',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-component-update',
  '--disable-background-networking',
  '--disable-sync',
  '--log-level=3',
  // Electron tells a page when the far end of a port closes; Chromium keeps that behind a switch. The other one is asked
  // for by the application's own windows.
  '--enable-blink-features=MessagePortCloseEvent,BlockingFocusWithoutUserActivation',
  '--disable-site-isolation-trials',
  `--disable-features=${[
    // Frames stay in their page's process, so that one session sees and serves all of them.
    'IsolateOrigins',
    'site-per-process',
    'IsolateSandboxedIframes',
    // The host answers addresses below localhost itself.
    'LocalNetworkAccessChecks',
    // A page that comes back has run its preload, as it does on Electron.
    'BackForwardCache',
    // A page that waits for the host would say that a debugger has stopped it.
    'ShowHudDisplayForPausedPages',
  ].join()}`,
]

export interface AttachedTarget {
  targetId: string
  session: DevToolsSession
}

let opening: Promise<DevToolsPipe> | undefined
let directory: string | undefined
let ending = false

/** Sessions of targets that nobody has taken yet. */
const arrived = new Map<string, DevToolsSession>()
const awaited = new Map<string, (session: DevToolsSession) => void>()
/** Targets that the host is asking for at the moment; until it knows their names, a new one may be among them. */
const creating = new Set<Promise<unknown>>()
/** Windows that pages have asked for, in order; the targets follow. */
const wanted: Fields[] = []
let openedListener: ((wanted: Fields, target: AttachedTarget) => void) | undefined

/** Starts the browser; the windows wait for it, so that the application's own start goes on meanwhile. */
export function startBrowser(userDataDir: string, flags: string[]): void {
  directory = userDataDir
  const pipe = new DevToolsPipe(findBrowser(), userDataDir, [...HEADLESS, ...flags])
  opening = openPipe(pipe)
  // Whoever opens a window hears of it; without windows there is nobody to tell.
  opening.catch(() => {})
  void pipe.exited.then(() => {
    if (ending) return
    console.error('The browser ended; the application ends with it.')
    process.exit(1)
  })
}

async function openPipe(pipe: DevToolsPipe): Promise<DevToolsPipe> {
  pipe.root.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }) => {
    // A further session to a page that is there already, for its debugger.
    if (!waitingForDebugger) return
    const session = pipe.session(sessionId)
    const { targetId, openerId } = targetInfo
    listenForWishes(targetId, session)
    const taker = awaited.get(targetId)
    awaited.delete(targetId)
    if (taker) taker(session)
    else {
      arrived.set(targetId, session)
      void assign(targetId, openerId, session)
    }
  })
  pipe.root.on('Target.detachedFromTarget', ({ sessionId }) => {
    pipe.session(sessionId).receive('detached', {})
    pipe.forget(sessionId)
  })
  await pipe.root.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }, { exclude: true }],
  })
  // Electron gives the application's own pages what they ask for.
  pipe.root.tell('Browser.grantPermissions', {
    origin: 'http://app.localhost',
    permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite', 'localFonts'],
  })
  return pipe
}

function listenForWishes(openerId: string, session: DevToolsSession): void {
  session.on('Page.windowOpen', wish => wanted.push({ ...wish, openerId }))
  // A click with Control or the middle button asks in another way.
  session.on('Page.frameRequestedNavigation', wish => {
    if (/^new(Tab|Window)$/.test(wish.disposition)) wanted.push({ ...wish, openerId })
  })
}

/** Whose is a target that has appeared: the host's own, a page's, or a driver's that is attached beside us. */
async function assign(
  targetId: string,
  openerId: string | undefined,
  session: DevToolsSession,
): Promise<void> {
  await Promise.allSettled(creating)
  if (!arrived.has(targetId)) return
  arrived.delete(targetId)
  const index = wanted.findIndex(wish => openerId === undefined || wish.openerId === openerId)
  const [wish] = index < 0 ? [] : wanted.splice(index, 1)
  if (wish && openedListener) openedListener(wish, { targetId, session })
  else session.tell('Runtime.runIfWaitingForDebugger')
}

export function onOpenedTarget(listener: (wanted: Fields, target: AttachedTarget) => void): void {
  openedListener = listener
}

export function browser(): Promise<DevToolsPipe> {
  if (!opening) throw new Error('Windows can be opened once the application is ready.')
  return opening
}

/** An empty page of its own; what it will show is loaded after the host has set it up. */
export async function openTarget(options: {
  width: number
  height: number
  browserContextId?: string
}): Promise<AttachedTarget> {
  const { root } = await browser()
  const taken = root
    .send('Target.createTarget', { url: 'about:blank', newWindow: true, ...options })
    .then(async ({ targetId }) => {
      const session = arrived.get(targetId)
      arrived.delete(targetId)
      return {
        targetId,
        session: session ?? new Promise<DevToolsSession>(resolve => awaited.set(targetId, resolve)),
      }
    })
  creating.add(taken)
  try {
    const { targetId, session } = await taken
    return { targetId, session: await session }
  } finally {
    creating.delete(taken)
  }
}

/** Where the browser keeps its data. */
export const browserDirectory = (): string => directory ?? ''

const lastSteps: (() => Promise<void>)[] = []
export function beforeBrowserEnds(step: () => Promise<void>): void {
  lastSteps.push(step)
}

/** Runs when the browser has written everything that it keeps. */
export function afterBrowserEnded(step: () => void): void {
  finalSteps.push(step)
}
const finalSteps: (() => void)[] = []

export async function endBrowser(): Promise<void> {
  ending = true
  const pipe = await opening?.catch(() => undefined)
  if (!pipe) return
  await Promise.race([
    Promise.all(lastSteps.map(step => step())),
    sleep(LAST_STEPS_MS, undefined, { ref: false }),
  ])
  pipe.root.tell('Browser.close')
  const patience = setTimeout(() => pipe.process.kill('SIGKILL'), 3000)
  await pipe.exited
  clearTimeout(patience)
  if (pipe.process.exitCode === 0) for (const step of finalSteps) step()
  if (directory) rmSync(path.join(directory, 'DevToolsActivePort'), { force: true })
}
