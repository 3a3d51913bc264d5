/*
 * Lays out a step as a labelled section with title, description and body. The body's height
 * follows the window and not its children, which keeps the centred column from shifting with the
 * content.
 */
import type { ReactNode } from 'react'
import { cn } from '../controls/cn.ts'
import type { OnboardingStep } from './onboarding-steps.ts'

interface StepFrameProps {
  bodyClassName?: string
  children: ReactNode
  description: string
  /**
   * Goes into a data attribute and has no part in the layout.
   */
  step: OnboardingStep
  title: string
}

/** Each step's title stands where the last one's stood, whatever is below it. */
export function StepFrame({ bodyClassName, children, description, step, title }: StepFrameProps) {
  // In a window 700px high, 36vh is 252px, which lies between 12rem and 18rem (192px and 288px at
  // a 16px root) and is used as it is.
  return (
    <section
      aria-label={title}
      className="flex h-full flex-col items-center justify-center gap-6 overflow-y-auto"
    >
      <header className="max-w-2xl text-center" data-onboarding-step-header>
        <h1 className="font-semibold text-2xl tracking-tight">{title}</h1>
        <p className="mt-2 text-balance text-muted-foreground">{description}</p>
      </header>
      <div
        className={cn('h-[clamp(12rem,36vh,18rem)] w-full shrink-0', bodyClassName)}
        data-onboarding-step-body={step}
      >
        {children}
      </div>
    </section>
  )
}
