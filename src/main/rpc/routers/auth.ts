/*
 * Signs the user in and out through the browser and tells pages the state of the account. Each
 * direction has two halves: `startLogin` opens the site and `finishLogin` completes the login,
 * while `signOut` may open the browser and `finishLogout` takes the completed sign-out.
 */
import { z } from 'zod'
import { SIGN_IN_INTENTS } from '../../../shared/cloud-account.ts'
import { buildSignOutStartUrl, takeCompletedSignOut } from '../../account/browser-sign-out.ts'
import { cloudAuthClient } from '../../account/cloud-account.ts'
import { cloudAddress } from '../../account/cloud-addresses.ts'
import { createLoginChallenge, forgetLoginChallenge } from '../../account/login-challenge.ts'
import { openBrowserWithReturn } from '../../account/open-browser.ts'
import { UserError } from '../../base/user-error.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

export const authRouter = {
  // A page that is gone needs no answer, and the application's end doesn't wait for one.
  getState: rpcProcedureBuilder.handler(({ signal }) => cloudAuthClient().getState(signal)),

  startLogin: rpcProcedureBuilder
    .input(z.object({ intent: z.enum(SIGN_IN_INTENTS) }))
    .handler(async ({ input }) => {
      const address = new URL(`${cloudAddress('webSite')}/auth/desktop`)
      // The challenge has to exist before the address is opened, since the address carries it.
      const challenge = createLoginChallenge()
      address.searchParams.set('challenge', challenge)
      // Only 'sign-up' adds the hint, so the address ends in `challenge=…&screen_hint=signup`; any
      // other intent leaves it out.
      if (input.intent === 'sign-up') address.searchParams.set('screen_hint', 'signup')
      try {
        await openBrowserWithReturn(address.href)
      } catch (error) {
        // No browser was opened for this challenge, so it must not stay behind as a login under
        // way.
        forgetLoginChallenge(challenge)
        throw new UserError('Could not open sign-in.', { cause: error })
      }
    }),

  finishLogin: rpcProcedureBuilder.handler(() => cloudAuthClient().finishLogin()),

  signOut: rpcProcedureBuilder.handler(async (): Promise<{ browserOpened: boolean }> => {
    const logoutUrl = await cloudAuthClient().signOut()
    // Null means that there is no page to visit, so the browser is left alone.
    if (logoutUrl === null) return { browserOpened: false }
    try {
      await openBrowserWithReturn(buildSignOutStartUrl(logoutUrl))
      return { browserOpened: true }
    } catch (error) {
      // `signOut()` has already succeeded here, so a browser that won't open changes the answer
      // but doesn't fail the call.
      console.warn('The browser could not be opened to sign out there, too:', error)
      return { browserOpened: false }
    }
  }),

  finishLogout: rpcProcedureBuilder.handler(() => takeCompletedSignOut()),
}
