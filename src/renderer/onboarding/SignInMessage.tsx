import {
  isBrowserLogoutOpen,
  isBrowserLogoutPending,
  isSigningOut,
  SIGN_OUT_FAILURES,
  signOut,
  useLoginSession,
} from '../account/login-session.ts'
import { Button } from '../controls/button.tsx'
import { toast } from '../controls/toast.tsx'

/** Why signing in failed, and the way out of a sign-out that the browser has not finished. */
export function SignInMessage({ error }: { error: string | undefined }) {
  const isLogoutPending = useLoginSession(isBrowserLogoutPending)
  const isLogoutOpen = useLoginSession(isBrowserLogoutOpen)
  const isBusy = useLoginSession(isSigningOut)
  const message =
    error ?? (isLogoutPending && !isLogoutOpen && !isBusy ? SIGN_OUT_FAILURES.notOpened : undefined)

  const retry = () => signOut().catch(() => toast.error(SIGN_OUT_FAILURES.notCleared))
  if (!message) return null
  return (
    // It takes no room: what stands above would move away under the pointer.
    <div className="absolute top-full left-1/2 flex w-80 max-w-[calc(100vw-3rem)] -translate-x-1/2 animate-fade-in flex-col items-center gap-2 pt-4">
      <p className="text-balance text-center text-destructive" role="alert">
        {message}
      </p>
      {isLogoutPending && (
        <Button disabled={isBusy} size="sm" variant="outline" onClick={retry}>
          Retry
        </Button>
      )}
    </div>
  )
}
