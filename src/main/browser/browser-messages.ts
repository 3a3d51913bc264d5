/*
 * Connects the messages about web pages to the pages themselves: each payload is checked against a
 * schema, then a short handler looks up the page by its tab and passes the request on. Creating
 * and navigating ask `pageFor`, while most other handlers ask `livePage` and do nothing when the
 * tab has no page, so a message that arrives late does no harm. The active project is the only
 * state held here; one message sets it and other modules read it through `activeProjectId`.
 */
import { z } from 'zod'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { IPC_CONTEXT } from '../windows/ipc-context.ts'
import { answerRequest, receiveMessage } from '../windows/window-messages.ts'
import { pageAddress } from './browser-page.ts'
import { endPage, goInHistory, hidePage, livePage, pageFor } from './browser-views.ts'
import { trackNavigation } from './page-events.ts'
import { registerOverlayMessages } from './page-overlay.ts'

/**
 * A function rather than a value, so that the window is looked up when it is needed and not when
 * this module loads.
 */
const mainWindow = () => IPC_CONTEXT.mainWindow

const tabId = z.string().min(1).max(200)
/**
 * `pageAddress` only decides here whether the address is accepted. The handlers get the text as it
 * was sent.
 */
const address = z.string().refine(url => pageAddress(url) !== null, 'Not an address of the web.')
const projectId = z.string().min(1).max(512)
const length = z.number().min(0)
/**
 * The position may be negative, for a page that is partly out of view, but the size may not.
 */
const bounds = z.object({ x: z.number(), y: z.number(), width: length, height: length })

/** The project whose Tasks the main window's page opens links in. */
let activeProject: string | undefined
/**
 * Undefined until the main window has named a project, and again when it names none.
 */
export const activeProjectId = (): string | undefined => activeProject

/** What the main window asks of the web pages. */
export function registerBrowserMessages(): void {
  registerOverlayMessages()
  answerRequest(
    IPC_CHANNELS.BROWSER_CREATE,
    {
      payload: z.object({
        tabId,
        url: address,
        faviconUrl: z.string().optional(),
        projectId: projectId.optional(),
      }),
    },
    ({ faviconUrl, projectId, tabId, url }) => {
      const page = pageFor(tabId, projectId)
      if (!page) return
      page.favicon.hydrate(url, faviconUrl)
      // Only a page that shows nothing yet is opened. Asking again for a tab that is already in
      // use therefore doesn't reload it or lose its place, but its state is still told below.
      const shown = page.contents.getURL()
      // What is on its way, or has failed, is the page's own matter.
      if ((shown === '' || shown === 'about:blank') && !page.load.isLoading && !page.load.loadError)
        page.open(url)
      page.tell({ force: true })
    },
  )
  answerRequest(
    IPC_CHANNELS.BROWSER_NAVIGATE,
    { payload: z.object({ tabId, url: address }) },
    ({ tabId, url }) => {
      const page = pageFor(tabId)
      if (!page) return
      // Counted only once there is a page to navigate.
      trackNavigation()
      // Unlike creating, this opens the address whatever the page shows or is loading.
      page.open(url, { force: true })
    },
  )
  receiveMessage(
    IPC_CHANNELS.BROWSER_FOCUS,
    { from: mainWindow, payload: z.object({ tabId, text: z.string() }) },
    ({ tabId, text }) => livePage(tabId)?.takeKeyboard(text),
  )
  receiveMessage(IPC_CHANNELS.WINDOW_KEYBOARD_TAKEN, { from: mainWindow }, () => {
    const window = mainWindow()
    // Acts only when the window has the focus but its own page has not, for instance because a web
    // page inside it holds the keyboard. A window in the background is left alone.
    if (window?.isFocused() && !window.webContents.isFocused()) window.webContents.focus()
  })
  for (const [channel, by] of [
    [IPC_CHANNELS.BROWSER_GO_BACK, -1],
    [IPC_CHANNELS.BROWSER_GO_FORWARD, 1],
  ] as const) {
    answerRequest(channel, { payload: tabId }, id => {
      const page = livePage(id)
      if (page) goInHistory(page, by)
    })
  }
  answerRequest(IPC_CHANNELS.BROWSER_RELOAD, { payload: tabId }, id => livePage(id)?.reload())
  // A tab without a page counts as closed: `close` is then never called, and `??` turns the
  // undefined into true. An answer of false from the page is kept.
  answerRequest(
    IPC_CHANNELS.BROWSER_CLOSE,
    { payload: tabId, refuse: () => true },
    async id => (await livePage(id)?.close()) ?? true,
  )
  answerRequest(IPC_CHANNELS.BROWSER_DESTROY, { payload: tabId }, endPage)
  // The picture is sent as a data URL, that is, as plain text. Without a page the answer is null.
  answerRequest(IPC_CHANNELS.BROWSER_CAPTURE, { payload: tabId, refuse: () => null }, async id => {
    const picture = await livePage(id)?.contents.capturePage()
    return picture ? picture.toDataURL() : null
  })
  answerRequest(
    IPC_CHANNELS.BROWSER_SET_AUDIO_MUTED,
    { from: mainWindow, payload: z.object({ muted: z.boolean(), tabId }) },
    ({ muted, tabId }) => {
      const page = livePage(tabId)
      page?.contents.setAudioMuted(muted)
      page?.tell()
    },
  )

  // Each value is rounded by itself: x 10.4 with width 100.4 becomes 10 and 100, so the right edge
  // lies at 110 where 110.8 was asked for.
  receiveMessage(IPC_CHANNELS.BROWSER_SET_BOUNDS, { payload: z.object({ bounds, tabId }) }, message => {
    const { height, width, x, y } = message.bounds
    // The platform takes whole pixels alone.
    livePage(message.tabId)?.putAt({
      x: Math.round(x),
      y: Math.round(y),
      width: Math.round(width),
      height: Math.round(height),
    })
  })
  receiveMessage(
    IPC_CHANNELS.BROWSER_SET_VISIBLE,
    { payload: z.object({ tabId, visible: z.boolean() }) },
    ({ tabId, visible }) => {
      const page = livePage(tabId)
      if (!page) return
      if (visible) page.show()
      else hidePage(page)
    },
  )
  // An unusable id, such as an empty one, becomes undefined instead of failing the check. The
  // message then clears the active project, where a refused one would leave the previous project
  // in place.
  receiveMessage(
    IPC_CHANNELS.BROWSER_SET_ACTIVE_PROJECT,
    { from: mainWindow, payload: z.object({ projectId: projectId.optional().catch(undefined) }) },
    named => {
      activeProject = named.projectId
    },
  )
}
