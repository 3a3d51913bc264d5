/*
 * Draws the opening screen: the aurora, then the logo, the welcome words and the actions below
 * them. It holds no state, and hands onContinue on to CoverActions untouched.
 */
import { BrandLogo } from '../controls/brand-logo.tsx'
import { CoverActions } from './CoverActions.tsx'
import { CoverAurora } from './CoverAurora.tsx'

interface OnboardingCoverProps {
  /** Someone who has been here before is let through without ceremony. */
  isReturning: boolean
  onContinue: () => unknown
}

export function OnboardingCover({ isReturning, onContinue }: OnboardingCoverProps) {
  // `|| undefined` makes React leave data-returning out on a first visit. A plain false would be
  // written as "false", which a bare [data-returning] selector still matches.
  return (
    <main
      className="relative flex h-full flex-col items-center justify-center overflow-hidden px-6 text-center"
      data-returning={isReturning || undefined}
    >
      <CoverAurora />
      <div
        className="onboarding-cover-logo-drop flex size-[clamp(72px,10vmin,120px)] items-center justify-center"
        data-logo-shape="corvana-mark"
      >
        <BrandLogo aria-hidden className="w-full" />
      </div>
      <div className="onboarding-cover-welcome-copy mt-5">
        <h1 className="font-semibold text-3xl tracking-tight">Welcome to Corvana</h1>
        <p className="mt-2 text-base text-muted-foreground">A persistent homebase for your scattered work.</p>
      </div>
      <div className="onboarding-cover-welcome-action mt-8">
        <CoverActions onContinue={onContinue} />
      </div>
    </main>
  )
}
