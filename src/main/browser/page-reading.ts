/*
 * Gets two things from web pages for the main window: a short summary, read on request, and the
 * latest selection, which an observer script reports by itself. Both are tied to the page's read
 * identity, so a result is dropped once the page shows something else. Observation begins when a
 * page has loaded and ends when it leaves for another document or is gone. Reports arrive through
 * a debugger binding and wait in `selections` until a chat request takes them out.
 */
import { z } from 'zod'
import type { BrowserSelectionForChat, PageContextRead } from '../../shared/browser-records.ts'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { settlesWithin } from '../../shared/settles-within.ts'
import { clampBrowserTitle, contextPageLocation } from '../../shared/tasks/browser-address.ts'
import { IPC_CONTEXT } from '../windows/ipc-context.ts'
import { answerRequest } from '../windows/window-messages.ts'
import type { BrowserPage } from './browser-page.ts'
import { livePage } from './browser-views.ts'
import { cleanPageContext, cleanPageSelection, type PageSelection } from './page-answers.ts'
import { followPages } from './page-moments.ts'
import { compactText } from './page-scripts/compact-text.ts'
import { observeSelection } from './page-scripts/observe-selection.ts'
import { readPage } from './page-scripts/read-page.ts'

/** What web pages tell the chat: a little of what the user sees, and what he has selected. */

const READER_WORLD = 1234
const READER_PATIENCE_MS = 1000
const OBSERVER_WORLD = 'corvana-browser-selection-observer'
const BINDING = '__corvanaBrowserSelectionObserver'
const SELECTION_LIFE_MS = 60_000

/**
 * The template turns both functions into source text, so `readPage` gets `compactText` as an
 * argument and can't use imports or constants from its module.
 */
const READER_SCRIPT = `(${readPage})(${compactText})`
const OBSERVER_SCRIPT = `(${observeSelection})(${compactText}, ${JSON.stringify(BINDING)})`

async function readContext(page: BrowserPage, expectedIdentity: string): Promise<PageContextRead | null> {
  const { contents } = page
  // Checked before and after the read, because the page can navigate while the script runs, and
  // the text would then belong to another page.
  const isExpected = () =>
    !page.isGone &&
    !contents.isLoadingMainFrame() &&
    page.readIdentity.of(contents.getURL()) === expectedIdentity
  if (!isExpected()) return null
  const pageLocation = contextPageLocation(contents.getURL())
  if (pageLocation === undefined) return null
  let answer: unknown
  const reading = contents
    .executeJavaScriptInIsolatedWorld(READER_WORLD, [{ code: READER_SCRIPT }])
    .then(read => {
      answer = read
    })
  // When the second is over first, `answer` is still undefined. A result that comes later is no
  // longer looked at.
  await settlesWithin(reading, READER_PATIENCE_MS)
  const context = cleanPageContext(answer)
  if (!context || !isExpected()) return null
  const pageTitle = clampBrowserTitle(contents.getTitle())
  return { context, pageLocation, ...(pageTitle && { pageTitle }) }
}

interface Selected extends PageSelection {
  capturedAt: number
  pageReadIdentity: string
}

const selections = new WeakMap<BrowserPage, Selected>()
/** Ends the observation of a page. */
const observed = new WeakMap<BrowserPage, () => void>()

function takeSelection(page: BrowserPage, payload: unknown): void {
  if (typeof payload !== 'string') return
  let answer: unknown
  try {
    answer = JSON.parse(payload)
  } catch {
    return
  }
  // The identity is taken when the report arrives, so `selectionForChat` can tell whether the page
  // has navigated since. A report without a usable selection deletes the earlier one; text that
  // isn't JSON leaves it alone.
  const pageReadIdentity = page.isGone ? undefined : page.readIdentity.of(page.contents.getURL())
  const selection = cleanPageSelection(answer)
  if (pageReadIdentity && selection)
    selections.set(page, { ...selection, capturedAt: Date.now(), pageReadIdentity })
  else selections.delete(page)
}

/** A page whose debugger somebody else holds is not observed. */
function observe(page: BrowserPage): void {
  const { debugger: devtools } = page.contents
  if (observed.has(page) || devtools.isAttached()) return
  const hear = (_event: unknown, method: string, params: { name?: string; payload?: unknown }) => {
    if (method === 'Runtime.bindingCalled' && params.name === BINDING) takeSelection(page, params.payload)
  }
  // Runs for our own ending and also when the debugger is detached from elsewhere, so no listener
  // or old selection stays behind.
  const forget = () => {
    devtools.off('message', hear)
    devtools.off('detach', forget)
    observed.delete(page)
    selections.delete(page)
  }
  const end = () => {
    // Comes before `detach`, so that the listeners are off by then and our own detaching doesn't
    // call `forget` again.
    forget()
    if (!page.isGone && devtools.isAttached()) devtools.detach()
  }
  try {
    devtools.attach('1.3')
  } catch {
    return
  }
  devtools.on('message', hear)
  devtools.on('detach', forget)
  observed.set(page, end)
  const commands: [string, object][] = [
    // Without it, frames that are added later would not be observed.
    ['Page.enable', {}],
    ['Runtime.enable', {}],
    ['Runtime.addBinding', { executionContextName: OBSERVER_WORLD, name: BINDING }],
    [
      'Page.addScriptToEvaluateOnNewDocument',
      { runImmediately: true, source: OBSERVER_SCRIPT, worldName: OBSERVER_WORLD },
    ],
  ]
  // The page may have been observed anew before a command fails. Its entry is then another `end`,
  // and the newer observation is left running.
  Promise.all(commands.map(([method, params]) => devtools.sendCommand(method, params))).catch(() => {
    if (observed.get(page) === end) end()
  })
}

function selectionForChat(page: BrowserPage): BrowserSelectionForChat | null {
  const selected = selections.get(page)
  // It is offered once.
  selections.delete(page)
  if (!selected || page.isGone) return null
  const { capturedAt, ...selection } = selected
  const pageUrl = page.url
  const age = Date.now() - capturedAt
  // The age is below zero when the system clock was set back. A selection 59 seconds old is
  // offered, one 61 seconds old is not.
  if (age < 0 || age > SELECTION_LIFE_MS) return null
  // A reload of the same address also gives a new identity, so comparing addresses would not be
  // enough.
  if (page.readIdentity.of(pageUrl) !== selection.pageReadIdentity) return null
  const pageTitle = clampBrowserTitle(page.contents.getTitle()) ?? ''
  return { ...selection, pageTitle, pageUrl, tabId: page.tabId }
}

export function installPageReading(): void {
  followPages({
    leaving: (page, isSameDocument) => {
      // A move within the document drops the selection but keeps the observer, whose script is
      // still there. For another document the observer ends too, and `loaded` starts a new one.
      selections.delete(page)
      if (!isSameDocument) observed.get(page)?.()
    },
    loaded: observe,
    ended: page => observed.get(page)?.(),
  })
}

export function registerPageReadingMessages(): void {
  const from = () => IPC_CONTEXT.mainWindow
  const tabId = z.string().min(1).max(200)
  answerRequest(
    IPC_CHANNELS.BROWSER_PAGE_CONTEXT,
    { from, payload: z.object({ expectedPageIdentity: z.uuidv4(), tabId }), refuse: () => null },
    async ({ expectedPageIdentity, tabId }) => {
      const page = livePage(tabId)
      return page ? readContext(page, expectedPageIdentity) : null
    },
  )
  answerRequest(
    IPC_CHANNELS.BROWSER_SELECTION_FOR_CHAT,
    { from, payload: tabId, refuse: () => null },
    tabId => {
      const page = livePage(tabId)
      return page ? selectionForChat(page) : null
    },
  )
}
