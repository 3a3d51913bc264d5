/*
 * Offers the browser sign-in, the way on as a guest, and the message when signing in fails. Both
 * ways are given returnToWorkspace: the hook takes it as its callback, the guest button calls it
 * after entering guest mode.
 */
import { ArrowRightIcon, GlobeIcon } from 'lucide-react'
import { useBrowserSignIn } from '../account/browser-sign-in.ts'
import { BrandLogo } from '../controls/brand-logo.tsx'
import { Button } from '../controls/button.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { returnToWorkspace } from '../workspace/workspace-route.ts'
import { ContinueAsGuestButton } from './CoverActions.tsx'
import { CoverAurora } from './CoverAurora.tsx'
import { SignInMessage } from './SignInMessage.tsx'

/** The page of the route `/login`. */
export function SignInPanel() {
  // `busy` disables the button as well as showing the spinner, so a second click can't start again
  // meanwhile.
  const { busy, error, start } = useBrowserSignIn(returnToWorkspace)
  // The inner box is `relative` for two reasons: it paints above the absolutely placed aurora, and
  // SignInMessage hangs from its lower edge.
  return (
    <main className="relative flex h-full items-center justify-center overflow-hidden px-6">
      <CoverAurora />
      <div className="relative flex w-80 max-w-full flex-col items-center text-center">
        <div className="w-12" data-logo-shape="corvana-mark">
          <BrandLogo aria-hidden />
        </div>
        <h1 className="mt-5 font-semibold text-2xl">Sign in to Corvana</h1>
        <p className="mt-2 mb-6 text-balance text-muted-foreground">
          Continue in your browser. Email and connected providers are handled securely by Corvana.
        </p>
        <Button className="mb-2 w-full" disabled={busy} size="lg" onClick={start}>
          {busy ? <Spinner aria-hidden /> : <GlobeIcon />}
          Continue in browser
          <ArrowRightIcon />
        </Button>
        <ContinueAsGuestButton onContinue={returnToWorkspace} />
        <SignInMessage error={error} />
      </div>
    </main>
  )
}
