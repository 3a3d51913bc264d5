import { isMac } from '../controls/is-mac.ts'
import { keptText } from './kept-value.ts'

export const STORAGE_KEYS = { language: 'lang', theme: 'theme' } as const

/** The screens carry their texts themselves; the language only tells the browser how to read and hyphenate them. */
export function applyStoredLanguage(): void {
  const language = keptText(STORAGE_KEYS.language, stored => stored, '').read()
  if (language) document.documentElement.lang = language
}

/** The main process keeps the chosen theme and sets it for all windows at once, which pages see as the system's. */
export function followColorScheme(): void {
  const dark = window.matchMedia('(prefers-color-scheme: dark)')
  const apply = () => document.documentElement.classList.toggle('dark', dark.matches)
  dark.addEventListener('change', apply)
  apply()
}

/** Style sheets can't ask for the system, and scroll bars differ. */
export function markPlatform(): void {
  document.documentElement.toggleAttribute('data-mac', isMac)
}

/** For what is drawn in colours that no style sheet changes. */
export function followPageTheme(changed: () => void): () => void {
  const observer = new MutationObserver(changed)
  observer.observe(document.documentElement, { attributeFilter: ['class'] })
  return () => observer.disconnect()
}
