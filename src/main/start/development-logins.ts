/*
 * Manages the login handler used while developing, by way of two hooks: one runs before the
 * browser is opened, the other once a quit is accepted. The first creates the handler when it is
 * needed and activates it, the second disposes of it. Both share the promise of that handler.
 */
import type { DevelopmentLoginHandler } from '../account/development-login-handler.ts'
import { setBeforeBrowserOpenHook } from '../account/open-browser.ts'
import { finishBeforeExit } from '../base/unfinished-work.ts'
import { onQuitAccepted } from '../windows/quit.ts'
import { DEEP_LINK_SCHEME } from './deep-links.ts'

/** The system gives links to installed applications alone. While developing, a small stand-in passes them on to us. */
export function followDevelopmentLogins(follow: (link: string) => void): void {
  let handler: Promise<DevelopmentLoginHandler> | undefined

  async function create(): Promise<DevelopmentLoginHandler> {
    try {
      if (process.platform === 'linux') {
        const { createDesktopEntryLoginHandler } = await import('../account/desktop-entry-login-handler.ts')
        return await createDesktopEntryLoginHandler(DEEP_LINK_SCHEME)
      }
      const { createDevelopmentLoginHandler } = await import('../account/development-login-handler.ts')
      return await createDevelopmentLoginHandler(DEEP_LINK_SCHEME, follow)
    } catch (error) {
      // The next sign-in tries anew.
      handler = undefined
      // Thrown on, so that the sign-in that waited for the handler learns of the failure.
      throw error
    }
  }

  setBeforeBrowserOpenHook(async () => {
    // The promise itself is stored, so a second sign-in during creation waits for the same handler
    // instead of making another.
    handler ??= create()
    await (await handler).activate()
  })
  onQuitAccepted(() => {
    // Cleared before the disposal starts, so that a later sign-in wouldn't activate a handler that
    // is being removed.
    const created = handler
    handler = undefined
    if (!created) return
    const disposing = created.then(({ dispose }) => dispose())
    finishBeforeExit(disposing).catch(error => console.warn('The login handler could not be removed:', error))
  })
}
