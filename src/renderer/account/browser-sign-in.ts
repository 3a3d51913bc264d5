import { type MouseEvent, useCallback, useEffect, useRef, useState } from 'react'
import { errorMessage } from '../../shared/error-message.ts'
import {
  BrowserLogoutPendingError,
  finishLogin,
  isBrowserLogoutPending,
  startLogin,
  takeLoginCallbacks,
  useLoginSession,
} from './login-session.ts'

export interface BrowserSignIn {
  /** The browser is being opened, or its answer taken up. In between the screen is idle. */
  busy: boolean
  error: string | undefined
  /** For a button's click. */
  start(event: MouseEvent): void
}

/** Signing in through the system's browser, for every button that offers it. */
export function useBrowserSignIn(onSignedIn: () => unknown): BrowserSignIn {
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState<{ message: string; error: unknown }>()
  const isLogoutPending = useLoginSession(isBrowserLogoutPending)
  const latest = useRef(onSignedIn)
  useEffect(() => {
    latest.current = onSignedIn
  })

  const run = useCallback(async (work: () => Promise<void>, fallback: string) => {
    setBusy(true)
    setFailure(undefined)
    try {
      await work()
    } catch (error) {
      setFailure({ message: errorMessage(error, fallback), error })
    } finally {
      setBusy(false)
    }
  }, [])

  useEffect(() => {
    let isMounted = true
    let isCompleting = false
    let cameAgain = false
    const complete = async () => {
      cameAgain = true
      if (isCompleting) return
      isCompleting = true
      while (cameAgain) {
        cameAgain = false
        await run(async () => {
          // Whoever has gone on without it meanwhile isn't sent back to the next step.
          if ((await finishLogin()) && isMounted) await latest.current()
        }, 'Could not finish sign-in.')
      }
      isCompleting = false
    }
    // The browser may have answered before this screen was there.
    void complete()
    const stopTaking = takeLoginCallbacks(complete)
    return () => {
      isMounted = false
      stopTaking()
    }
  }, [run])

  const start = useCallback(
    ({ detail: count }: MouseEvent) => {
      // The second click of a double click would open the browser's page once more.
      if (count < 2) void run(() => startLogin('sign-in'), 'Could not open sign-in.')
    },
    [run],
  )
  // That reason is gone as soon as the browser has signed out.
  const isOutdated = failure?.error instanceof BrowserLogoutPendingError && !isLogoutPending
  return { busy, error: isOutdated ? undefined : failure?.message, start }
}
