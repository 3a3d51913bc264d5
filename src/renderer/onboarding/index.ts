export { type OnboardingEntry, parseOnboardingEntry } from './onboarding-steps.ts'

/**
 * Loads the page's code on the first call, not with this module.
 */
export const loadOnboardingPage = () => import('./OnboardingPage.tsx')
export const loadSignInPanel = () => import('./SignInPanel.tsx')
