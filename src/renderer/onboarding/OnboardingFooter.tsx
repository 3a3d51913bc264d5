import { ArrowLeftIcon, ArrowRightIcon } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import type { OnboardingNavigation } from './onboarding-steps.ts'

interface OnboardingFooterProps {
  isBusy: boolean
  /** Something has to be chosen before going on. */
  isIncomplete: boolean
  navigation: OnboardingNavigation
}

/** The ways back and on. */
export function OnboardingFooter({ isBusy, isIncomplete, navigation }: OnboardingFooterProps) {
  const { back, continue: next } = navigation
  const hasBack = back !== undefined
  const nextButton = useRef<HTMLButtonElement>(null)
  // "Back" goes with the step that it leaves, and would take the keyboard along.
  useEffect(() => {
    if (!hasBack) nextButton.current?.focus()
  }, [hasBack])
  return (
    <footer className="flex shrink-0 justify-center">
      <div
        className={cn(
          'transition-all duration-460 ease-[cubic-bezier(0.22,1,0.36,1)]',
          hasBack ? 'mr-3 w-24' : 'invisible w-0 -translate-x-3 opacity-0',
        )}
      >
        <Button className="w-24" disabled={isBusy} size="lg" variant="outline" onClick={back}>
          <ArrowLeftIcon />
          Back
        </Button>
      </div>
      <Button ref={nextButton} className="w-48" disabled={isBusy || isIncomplete} size="lg" onClick={next}>
        Continue
        <ArrowRightIcon />
      </Button>
    </footer>
  )
}
