import type { Keyboard, Page } from 'playwright-core'
import type { Application } from './application.ts'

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

  async function listener(): Promise<Keyboard> {
    const isElsewhere = await application.main(({ BrowserWindow, webContents }) => {
      const main = BrowserWindow.getAllWindows().find(window => !window.getParentWindow())
      const focused = webContents.getFocusedWebContents()
      return focused !== null && focused !== main?.webContents
    })
    if (isElsewhere) {
      for (const other of await application.pages())
        if (other !== page && (await hasKeyboard(application, other).catch(() => false)))
          return other.keyboard
    }
    return own
  }

  page.keyboard = {
    down: async key => {
      const keyboard = await listener()
      held.set(key, keyboard)
      await keyboard.down(key)
    },
    insertText: async text => (await listener()).insertText(text),
    press: async (key, options) => (await listener()).press(key, options),
    type: async (text, options) => {
      for (const key of text) await (await listener()).type(key, options)
    },
    up: async key => (held.get(key) ?? own).up(key),
  }
}

/** By the browser's name for the page: several may show the same address. */
async function hasKeyboard(application: Application, page: Page): Promise<boolean> {
  const session = await page.context().newCDPSession(page)
  const { targetInfo } = await session.send('Target.getTargetInfo')
  await session.detach()
  return application.main(({ pageOf }, target) => pageOf(target)?.isFocused() === true, targetInfo.targetId)
}
