/** The user may have asked the system for less movement. */
export function prefersMotion(): boolean {
  if (typeof window === 'undefined') return false
  return !window.matchMedia?.('(prefers-reduced-motion: reduce)').matches
}
