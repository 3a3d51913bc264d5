import './onboarding.css'

/** A coloured light that rises once behind the page and is gone. */
export function CoverAurora() {
  return (
    <div aria-hidden className="pointer-events-none absolute inset-0 overflow-hidden">
      <div className="onboarding-aurora onboarding-aurora-glow" />
      <div className="onboarding-aurora onboarding-aurora-ring" />
    </div>
  )
}
