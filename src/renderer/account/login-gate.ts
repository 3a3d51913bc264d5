import { useEffect, useState } from 'react'
import { disposeAll } from '../../shared/disposers.ts'
import { errorMessage } from '../../shared/error-message.ts'
import { settlesWithin } from '../../shared/settles-within.ts'
import { ipc } from '../base/ipc.ts'
import { typingPause } from '../base/typing-pause.ts'
import { toast } from '../controls/toast.tsx'
import {
  finishBrowserLogout,
  finishLogin,
  followLoginCallbacks,
  getLoginUser,
  isBrowserLogoutOpen,
  isUndecided,
  refreshLoginState,
  subscribeLoginSession,
  useLoginSession,
} from './login-session.ts'

/** How long a slow cloud may keep the window waiting. Its answer still counts when it comes later. */
const PATIENCE_MS = 1_000
const LOGOUT_CHECK_MS = 1_000

/** Where someone is sent who has yet to say who they are: through the whole welcome, or to the sign-in alone. */
export type Entrance = 'auto' | 'sign-in'

/** Settles who uses the window before it shows anything, and watches over that afterwards. True once it is settled. */
export function useLoginSessionGate(showEntrance: (entrance: Entrance) => void): boolean {
  const [isReady, setReady] = useState(false)

  useEffect(() => {
    let isMounted = true
    const show = (entrance: Entrance) => {
      if (isMounted) showEntrance(entrance)
    }
    settleSession(show)
      .catch(error => console.error('Unable to refresh the Corvana login session.', error))
      .finally(() => {
        if (isMounted) setReady(true)
      })
    return () => {
      isMounted = false
    }
  }, [showEntrance])

  useEffect(() => {
    if (!isReady) return undefined
    const stops = [
      subscribeLoginSession(() => {
        if (isUndecided()) {
          typingPause()
            .then(() => chooseEntrance(showEntrance))
            .catch(error => console.error('Unable to show the sign-in.', error))
        }
      }),
      followLoginCallbacks(finishLoginInBackground),
    ]
    return () => disposeAll(stops)
  }, [isReady, showEntrance])

  const isLoggingOut = useLoginSession(isBrowserLogoutOpen)
  useEffect(() => {
    if (!isLoggingOut) return undefined
    // A failed check is made up for by the next one.
    const timer = setInterval(() => finishBrowserLogout().catch(() => undefined), LOGOUT_CHECK_MS)
    return () => clearInterval(timer)
  }, [isLoggingOut])

  return isReady
}

async function settleSession(show: (entrance: Entrance) => void): Promise<void> {
  const refreshed = refreshLoginState()
  if (await settlesWithin(refreshed, PATIENCE_MS)) await refreshed
  await chooseEntrance(show)
}

async function chooseEntrance(show: (entrance: Entrance) => void): Promise<void> {
  const { shouldShow } = await ipc.client.onboarding.getState()
  if (shouldShow) show('auto')
  else if (isUndecided()) show('sign-in')
}

async function finishLoginInBackground(): Promise<void> {
  try {
    if (!(await finishLogin())) return
    const { email, name } = getLoginUser() ?? {}
    toast.success(`Signed in as ${name ?? email}`)
  } catch (error) {
    toast.error(errorMessage(error, 'Could not finish sign-in.'))
  }
}
