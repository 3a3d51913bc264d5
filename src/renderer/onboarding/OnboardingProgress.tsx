/*
 * Draws one bar for each counted step, the current one wider and darker, and tells assistive
 * technology the same position as a progressbar.
 */
import { cn } from '../controls/cn.ts'
import { ONBOARDING_PROGRESS_STEPS } from './onboarding-steps.ts'

/**
 * Indexes begin at 0 but steps at 1, so a length of 2 gives [1, 2].
 */
const STEPS = Array.from({ length: ONBOARDING_PROGRESS_STEPS }, (_, index) => index + 1)

export function OnboardingProgress({ step }: { step: number }) {
  return (
    <div
      role="progressbar"
      aria-label="Onboarding progress"
      aria-valuemax={ONBOARDING_PROGRESS_STEPS}
      aria-valuemin={1}
      aria-valuenow={step}
      className="flex gap-1"
    >
      {STEPS.map(each => (
        <span
          key={each}
          className={cn(
            'h-1 rounded-pill transition-all duration-500 ease-[cubic-bezier(0.22,1,0.36,1)]',
            each === step ? 'w-8 bg-foreground/70' : 'w-4 bg-foreground/20',
          )}
          data-current={each === step}
          data-onboarding-step={each}
        />
      ))}
    </div>
  )
}
