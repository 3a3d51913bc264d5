import { BrandLogo } from '../controls/brand-logo.tsx'
import { STARTUP_SCREEN } from './startup-screen.ts'

/** Covers the whole window while the application gets ready. */
export function BrandLoadingScreen({ label }: { label: string }) {
  return (
    <div ref={takeStyle(STARTUP_SCREEN.screen)} role="status" aria-label={label}>
      <div ref={takeStyle(STARTUP_SCREEN.logo)} aria-hidden="true">
        <BrandLogo />
      </div>
      {label}
    </div>
  )
}

const takeStyle = (text: string) => (element: HTMLElement | null) => {
  if (element) element.style.cssText = text
}
