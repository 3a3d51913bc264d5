/*
 * Lays a tab search over the main window and relays between the two pages. The main window sends
 * what the search shows; queries, the selection and the news of closing go back to it. Nothing of
 * the search itself is kept here.
 */
import type { BrowserWindow } from 'electron'
import { z } from 'zod'
import { IPC_CHANNELS } from '../../../shared/ipc-channels.ts'
import {
  globalTabSearchPayloadSchema,
  globalTabSearchSelectionSchema,
} from '../../../shared/window-records.ts'
import { answerRequest, pushToWindow, receiveMessage } from '../window-messages.ts'
import { coverMainWindow, FLOATING, mainWindow, OverlayWindow } from './overlay-window.ts'
import { PageSignal } from './page-answers.ts'

const contentReady = new PageSignal()

export const globalTabSearch: OverlayWindow = new OverlayWindow({
  view: 'native-global-tab-search',
  look: () => ({ ...FLOATING, hasShadow: false }),
  created: (window: BrowserWindow) => {
    window.on('blur', close)
    coverMainWindow(window)
  },
  cancel: () => close(),
  // The page of the next window has to report its content ready anew.
  gone: () => contentReady.reset(),
})

function close(): void {
  // Hiding may take the focus and so call this again through 'blur'. By then isVisible() is
  // already false, and the main window hears of the close once.
  if (!globalTabSearch.isVisible()) return
  globalTabSearch.hide()
  pushToWindow(mainWindow(), IPC_CHANNELS.GLOBAL_TAB_SEARCH_CLOSE)
}

export function registerGlobalTabSearchMessages(): void {
  const fromSearch = globalTabSearch.current
  receiveMessage(IPC_CHANNELS.GLOBAL_TAB_SEARCH_CONTENT_READY, { from: fromSearch }, () =>
    contentReady.give(),
  )
  answerRequest(
    IPC_CHANNELS.GLOBAL_TAB_SEARCH_OPEN,
    { from: mainWindow, payload: globalTabSearchPayloadSchema },
    async payload => {
      const window = await globalTabSearch.ready()
      // The window may have gone while its page was getting ready.
      if (!window || !(await contentReady.given()) || window.isDestroyed()) return
      // Pushed while the window is still hidden, so it doesn't appear with the previous payload's
      // order to show.
      globalTabSearch.push(IPC_CHANNELS.GLOBAL_TAB_SEARCH_OPEN, payload)
      globalTabSearch.show()
    },
  )
  answerRequest(
    IPC_CHANNELS.GLOBAL_TAB_SEARCH_UPDATE,
    { from: mainWindow, payload: globalTabSearchPayloadSchema },
    payload => globalTabSearch.push(IPC_CHANNELS.GLOBAL_TAB_SEARCH_UPDATE, payload),
  )
  answerRequest(
    IPC_CHANNELS.GLOBAL_TAB_SEARCH_QUERY,
    { from: fromSearch, payload: z.string().max(512) },
    query => {
      // A query that arrives after closing is dropped.
      if (globalTabSearch.isVisible()) {
        pushToWindow(mainWindow(), IPC_CHANNELS.GLOBAL_TAB_SEARCH_QUERY, query)
      }
    },
  )
  answerRequest(
    IPC_CHANNELS.GLOBAL_TAB_SEARCH_SELECT,
    { from: fromSearch, payload: globalTabSearchSelectionSchema },
    selection => {
      // The selection goes out first, so the main window has it before the message that the search
      // closed.
      pushToWindow(mainWindow(), IPC_CHANNELS.GLOBAL_TAB_SEARCH_SELECT, selection)
      close()
    },
  )
  answerRequest(IPC_CHANNELS.GLOBAL_TAB_SEARCH_CLOSE, { from: fromSearch }, close)
}
