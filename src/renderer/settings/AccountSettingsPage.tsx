/*
 * Shows one of three account rows, picked from the login session: a signed-in user gets "Sign
 * out", a missing user with a pending browser logout gets `SignOutPendingRow`, and a missing user
 * without one gets "Sign in". `leave` serves both the "Sign out" and the "Retry" button, and its
 * failure text goes below the row or into the pending row, depending on whether the user is still
 * there. `AccountRow` gives the rows one layout, and the credits panel follows in each case.
 */
import { UserIcon } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import type { CloudUser } from '../../shared/cloud-account.ts'
import { useBrowserSignIn } from '../account/browser-sign-in.ts'
import { CreditsAndPlansPanel } from '../account/CreditsAndPlansPanel.tsx'
import {
  getLoginUser,
  isBrowserLogoutOpen,
  isBrowserLogoutPending,
  isSigningOut,
  SIGN_OUT_FAILURES,
  signOut,
  useLoginSession,
} from '../account/login-session.ts'
import { Avatar, AvatarFallback, AvatarImage } from '../controls/avatar.tsx'
import { Button } from '../controls/button.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { SettingsHeader, SettingsSection } from './SettingsRow.tsx'

/** How long the browser may take for a sign-out before the user is asked to try again. It may still finish. */
const SIGN_OUT_PATIENCE_MS = 45_000

/**
 * It stands outside the component so that `useBrowserSignIn` is handed the same function on each
 * render.
 */
const stayHere = () => undefined

/** Who is signed in here, and the account's credits. */
export function AccountSettingsPage() {
  const user = useLoginSession(getLoginUser)
  const isPending = useLoginSession(isBrowserLogoutPending)
  const isBusy = useLoginSession(isSigningOut)
  const signIn = useBrowserSignIn(stayHere)
  const [failure, setFailure] = useState<string>()

  // The old failure is cleared first, so a retry doesn't run under the message of the attempt
  // before it. Errors end here: the click handlers don't wait for the promise, and a rejection
  // would go unhandled.
  async function leave() {
    setFailure(undefined)
    try {
      await signOut()
    } catch (error) {
      console.warn('Failed to sign out.', error)
      setFailure(SIGN_OUT_FAILURES.notCleared)
    }
  }

  return (
    <>
      <SettingsHeader title="Account" />
      <SettingsSection
        description="Your local Corvana sign-in status."
        heading="Corvana account"
        isHeadingHidden
      >
        {user && (
          <AccountRow
            avatar={<UserAvatar user={user} />}
            description={user.email}
            label={user.name ?? user.email}
          >
            <Button disabled={isBusy} variant="outline" onClick={leave}>
              Sign out
            </Button>
          </AccountRow>
        )}
        {!user && isPending && <SignOutPendingRow busy={isBusy} error={failure} onRetry={leave} />}
        {!user && !isPending && (
          <AccountRow
            avatar={<UserAvatar />}
            description="Local projects remain available without signing in."
            label="Sign in to your Corvana account"
          >
            <Button disabled={signIn.busy || isBusy} onClick={signIn.start}>
              Sign in
            </Button>
          </AccountRow>
        )}
        {user && failure && (
          <p className="px-4 py-2.5 text-destructive" role="alert">
            {failure}
          </p>
        )}
        {signIn.error && (
          <p className="px-4 py-2.5 text-destructive" role="alert">
            {signIn.error}
          </p>
        )}
      </SettingsSection>
      <CreditsAndPlansPanel />
    </>
  )
}

interface AccountRowProps {
  avatar: ReactNode
  children: ReactNode
  description: string
  label: string
}

function AccountRow({ avatar, children, description, label }: AccountRowProps) {
  return (
    <div className="flex min-h-16 items-center gap-3 px-4 py-2.5">
      {avatar}
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium" title={label}>
          {label}
        </p>
        <p className="truncate text-muted-foreground text-xs" title={description}>
          {description}
        </p>
      </div>
      {children}
    </div>
  )
}

function UserAvatar({ user }: { user?: CloudUser }) {
  // `||` rather than `??`, because a name of blanks trims to an empty string and must give way to
  // the email. The fallback letter is taken by spreading the text, which splits by code point and
  // doesn't cut an emoji in half: " ada " becomes "A". A user with neither name nor email gets
  // "C", and no user at all gets the icon.
  const name = user?.name?.trim() || user?.email
  return (
    <Avatar size="lg">
      {user?.image && <AvatarImage alt={name} src={user.image} />}
      <AvatarFallback aria-hidden>
        {user ? ([...(name ?? '')][0]?.toLocaleUpperCase() ?? 'C') : <UserIcon className="size-5" />}
      </AvatarFallback>
    </Avatar>
  )
}

/** Signed out here, while the browser is still signed in. */
function SignOutPendingRow({
  busy,
  error: failure,
  onRetry,
}: {
  busy: boolean
  error: string | undefined
  onRetry: () => void
}) {
  const isOpen = useLoginSession(isBrowserLogoutOpen)
  // The clock runs only while the browser logout is open and no sign-out call is under way.
  const isWaiting = isOpen && !busy
  const [isLate, setLate] = useState(false)
  // Each change of `isWaiting` clears the late mark and gives the browser the full 45 seconds
  // again. A retry that turns `busy` on and off therefore starts a new wait instead of inheriting
  // the old one. The cleanup stops the timer when the wait ends or the row goes away.
  useEffect(() => {
    setLate(false)
    if (!isWaiting) return undefined
    const timer = setTimeout(() => setLate(true), SIGN_OUT_PATIENCE_MS)
    return () => clearTimeout(timer)
  }, [isWaiting])

  // The first reason found wins, since `??=` fills in only what is still undefined: a failed call,
  // then a browser logout that isn't open, then one that takes too long. While `busy` is true the
  // second is skipped, because the call may still be about to open it. With no reason left the row
  // shows the spinner in place of "Retry".
  let error = failure
  if (!busy && !isOpen) error ??= SIGN_OUT_FAILURES.notOpened
  if (isLate) error ??= 'Browser sign-out hasn’t finished. Please try again.'
  return (
    <AccountRow
      avatar={<UserAvatar />}
      description={error ?? 'Complete sign-out in your browser. This page updates automatically.'}
      label={error ? 'Couldn’t finish signing out' : 'Signing out…'}
    >
      {error ? (
        <Button disabled={busy} variant="outline" onClick={onRetry}>
          Retry
        </Button>
      ) : (
        <Spinner aria-label="Waiting for browser sign-out" />
      )}
    </AccountRow>
  )
}
