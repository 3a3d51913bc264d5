import { Button } from '../controls/button.tsx'
import { toast } from '../controls/toast.tsx'
import {
  isBrowserLogoutOpen,
  isBrowserLogoutPending,
  isSigningOut,
  signOut,
  useLoginSession,
} from '../shell/index.ts'

const NOT_OPENED = 'Signed out on this device. Could not open the browser to finish signing out.'

/** Why signing in failed, and the way out of a sign-out that the browser has not finished. */
export function SignInMessage({ error }: { error: string | undefined }) {
  const isLogoutPending = useLoginSession(isBrowserLogoutPending)
  const isLogoutOpen = useLoginSession(isBrowserLogoutOpen)
  const isBusy = useLoginSession(isSigningOut)
  const message = error ?? (isLogoutPending && !isLogoutOpen && !isBusy ? NOT_OPENED : undefined)

  const retry = () =>
    signOut().catch(() => toast.error('Corvana could not clear the saved session file. Please try again.'))
  return (
    // Opens slowly: what stands above is centred with it and would jump.
    <div
      className="grid w-80 max-w-full transition-[grid-template-rows] duration-240 ease-out"
      style={{ gridTemplateRows: message ? '1fr' : '0fr' }}
    >
      <div className="flex min-h-0 flex-col items-center gap-2 overflow-hidden">
        {message && (
          <p className="pt-2 text-balance text-destructive" role="alert">
            {message}
          </p>
        )}
        {message && isLogoutPending && (
          <Button className="mb-1" disabled={isBusy} size="sm" variant="outline" onClick={retry}>
            Retry
          </Button>
        )}
      </div>
    </div>
  )
}
