/** The screens that stand before the workspace. Whoever is signed in never loads them. */
export { useBrowserSignIn } from '../account/browser-sign-in.ts'
export { type OnboardingEntry, parseOnboardingEntry } from './onboarding-steps.ts'

export const loadOnboardingPage = () => import('./OnboardingPage.tsx')
export const loadSignInPanel = () => import('./SignInPanel.tsx')
