import { useEffect, useState } from 'react'
import { useBrowserSignIn } from '../account/browser-sign-in.ts'
import { enterGuestMode, isSignedIn } from '../account/login-session.ts'
import { Button } from '../controls/button.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { SignInMessage } from './SignInMessage.tsx'

/** The two ways on from the cover, with an account or without; one is enough for who is signed in already. */
export function CoverActions({ onContinue }: { onContinue: () => unknown }) {
  const { busy, error, start } = useBrowserSignIn(onContinue)
  // As it was when the cover opened: who signs in on it is on the way out.
  const [hasAccount] = useState(isSignedIn)
  const [isInBrowser, setInBrowser] = useState(false)
  useEffect(() => {
    const comeBack = () => setInBrowser(false)
    window.addEventListener('focus', comeBack)
    return () => window.removeEventListener('focus', comeBack)
  }, [])

  if (hasAccount) {
    return (
      <Button className="w-44" size="lg" onClick={onContinue}>
        Continue
      </Button>
    )
  }
  return (
    <div className="relative flex flex-col items-center gap-2">
      <Button
        className="w-44"
        disabled={busy}
        size="lg"
        onClick={event => {
          setInBrowser(true)
          start(event)
        }}
      >
        {isInBrowser && !error && <Spinner aria-hidden />}
        Sign in
      </Button>
      <ContinueAsGuestButton onContinue={onContinue} />
      <SignInMessage error={error} />
    </div>
  )
}

export function ContinueAsGuestButton({ onContinue }: { onContinue: () => unknown }) {
  return (
    <Button
      className="text-muted-foreground"
      size="lg"
      variant="ghost"
      onClick={() => {
        enterGuestMode()
        onContinue()
      }}
    >
      Continue without signing in
    </Button>
  )
}
