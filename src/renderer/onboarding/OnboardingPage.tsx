/*
 * Decides whether the flow is shown. An entry named in the address shows it at once; 'auto' asks
 * over ipc first, and then either shows the flow or returns to the workspace. A status text stands
 * there meanwhile.
 */
import { useSearch } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { ipc } from '../base/ipc.ts'
import { returnToWorkspace } from '../workspace/workspace-route.ts'
import { OnboardingFlow } from './OnboardingFlow.tsx'
import { parseOnboardingEntry } from './onboarding-steps.ts'

/** The page of the route `/onboarding`. */
export function OnboardingPage() {
  const entry = parseOnboardingEntry(useSearch({ strict: false }).entry)
  const [isWanted, setWanted] = useState(entry !== 'auto')

  useEffect(() => {
    if (isWanted) return undefined
    let isMounted = true
    ipc.client.onboarding
      .getState()
      .catch(error => {
        console.warn('Failed to validate onboarding entry.', error)
        // A failed check counts as nothing to show, so that an error leads to the workspace and
        // not to an endless wait.
        return { shouldShow: false }
      })
      .then(({ shouldShow }) => {
        // The answer can come after the page was left, and must not navigate then.
        if (!isMounted) return
        if (shouldShow) setWanted(true)
        else void returnToWorkspace()
      })
    return () => {
      isMounted = false
    }
  }, [isWanted])

  // Another entry begins anew.
  if (isWanted) return <OnboardingFlow key={entry} entry={entry} />
  return (
    <div
      role="status"
      // Only someone who really has to wait gets to read it.
      className="flex h-full animate-fade-in items-center justify-center text-muted-foreground [animation-delay:300ms] [animation-fill-mode:both]"
    >
      Preparing your welcome…
    </div>
  )
}
