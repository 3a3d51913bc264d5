import type { CSSProperties } from 'react'
import {
  normalizeDesignSystemDocument,
  type TokenValues,
} from '../../shared/design-system/design-system-document.ts'
import { parseOklch } from '../../shared/design-system/oklch.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { REGISTRY_THEME_TOKENS } from './registry-data.ts'

export const DESIGN_SYSTEM_TOKENS_EVENT = 'corvana:design-system-tokens-change'

/** Of a Task's stored data, whatever that is. */
export function readRegistryTokens(stored: unknown): TokenValues {
  return normalizeDesignSystemDocument(stored).registryTokens ?? REGISTRY_THEME_TOKENS
}

/** Everything below an element with this style takes the tokens. */
export function tokensToStyle(tokens: TokenValues): CSSProperties {
  const variables = Object.fromEntries(Object.entries(tokens).map(([name, value]) => [`--${name}`, value]))
  const background = parseOklch(tokens.background ?? '')
  // Scroll bars and the browser's own fields don't know the tokens, only light and dark.
  return { ...variables, ...(background && { colorScheme: background.lightness < 0.5 ? 'dark' : 'light' }) }
}

/** Tells every interface that is drawn with this design system. */
export function emitDesignSystemTokens(projectId: string, tabId: string, tokenValues: TokenValues): void {
  sendWindowEvent(DESIGN_SYSTEM_TOKENS_EVENT, { projectId, tabId, tokenValues })
}
