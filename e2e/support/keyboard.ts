import type { Keyboard, Page } from 'playwright-core'
import type { Application, MainFunction } from './application.ts'
import { keyboardFaults, watchKeyboard } from './keyboard-watch.ts'

const followed = new WeakSet<Page>()

/**
 * From now on the keys of the main window's page go where a person's would: to that page, to a web page in it or to a
 * small window over it, whichever has the keyboard. Each key asks anew, for the one before may have moved it.
 */
export function followKeyboard(application: Application, page: Page): void {
  if (followed.has(page)) return
  followed.add(page)
  const own = page.keyboard
  const held = new Map<string, Keyboard>()

  async function listener(key: string): Promise<Keyboard> {
    const { fault, isOwn } = await application.main(findKeyboard)
    if (fault) keyboardFaults.push(`"${key}" was typed while ${fault}.`)
    if (isOwn) return own
    for (const other of await application.pages())
      if (other !== page && (await hasKeyboard(application, other).catch(() => false))) return other.keyboard
    return own
  }

  page.keyboard = {
    down: async key => {
      const keyboard = await listener(key)
      held.set(key, keyboard)
      await keyboard.down(key)
    },
    insertText: async text => (await listener(text)).insertText(text),
    press: async (key, options) => (await listener(key)).press(key, options),
    type: async (text, options) => {
      for (const key of text) await (await listener(key)).type(key, options)
    },
    up: async key => (held.get(key) ?? own).up(key),
  }
  // A page that hangs answers nobody, and one that closes has no keys.
  watchKeyboard(page).catch(() => {})
}

/** By the browser's name for the page: several may show the same address. */
async function hasKeyboard(application: Application, page: Page): Promise<boolean> {
  const session = await page.context().newCDPSession(page)
  const { targetInfo } = await session.send('Target.getTargetInfo')
  await session.detach()
  return application.main(
    ({ webContents }, id) => webContents.fromDevToolsTargetId(id)?.isFocused() === true,
    targetInfo.targetId,
  )
}

/** Runs in the main process. Of all pages in the window in front one has the keyboard, and its user sees it. */
const findKeyboard: MainFunction<undefined, { fault?: string; isOwn: boolean }> = ({
  BrowserWindow,
  webContents,
}) => {
  const front = BrowserWindow.getFocusedWindow()
  const focused = webContents.getFocusedWebContents()
  // Another program is in front, or this machine has no desktop that would tell.
  if (!front) return { isOwn: true }
  if (!focused) return { fault: 'no page had the keyboard', isOwn: true }
  if (focused === front.webContents) return { isOwn: !front.getParentWindow() }
  const views = front.contentView.children as Electron.WebContentsView[]
  const address = focused.getURL()
  if (!views.some(view => view.webContents === focused && view.getVisible()))
    return { fault: `${address} had the keyboard, which nobody sees`, isOwn: false }
  const isEmpty = address === '' || address === 'about:blank'
  return { fault: isEmpty ? 'a page had the keyboard that has not come yet' : undefined, isOwn: false }
}
