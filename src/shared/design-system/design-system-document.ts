/** What a design-system Task stores. */

import { isRecord } from '../unknown-values.ts'
export interface DesignSystemDocument {
  globalStyle: DesignSystemGlobalStyle
  /** From a name such as `primary` to what a style sheet says there. Without them the theme's own hold. */
  registryTokens?: TokenValues
  schemaVersion: 2
}

export type TokenValues = Readonly<Record<string, string>>

const createGlobalStyle = () => ({
  effects: { shadowStrength: 0.18 },
  motion: { duration: 0.2, enabled: true },
  palette: {
    accent: 'oklch(0.9 0.05 146.04)',
    background: 'oklch(0.97 0.01 80.72)',
    foreground: 'oklch(0.3 0.04 30.2)',
    primary: 'oklch(0.52 0.13 144.17)',
  },
  shape: { borderWidth: 1, radius: 8 },
  spacing: { unit: 4 },
  typography: { bodySize: 14, headingWeight: 600, scale: 1 },
})

export type DesignSystemGlobalStyle = ReturnType<typeof createGlobalStyle>

const KNOWN_GLOBAL_STYLE = createGlobalStyle()

export function defaultDesignSystemDocument(): DesignSystemDocument {
  return { globalStyle: createGlobalStyle(), schemaVersion: 2 }
}

/** What it can't read counts as a new design system. */
export function normalizeDesignSystemDocument(value: unknown): DesignSystemDocument {
  if (!isRecord(value) || value.schemaVersion !== 2 || !isDesignSystemGlobalStyle(value.globalStyle)) {
    return defaultDesignSystemDocument()
  }
  const { globalStyle, registryTokens } = value
  return { globalStyle, ...(isTokenValues(registryTokens) && { registryTokens }), schemaVersion: 2 }
}

/** Further fields are allowed and kept. */
export function isDesignSystemGlobalStyle(value: unknown): value is DesignSystemGlobalStyle {
  if (!isRecord(value)) return false
  return Object.entries(KNOWN_GLOBAL_STYLE).every(([name, defaults]) => {
    const group = value[name]
    return isRecord(group) && Object.entries(defaults).every(([field, known]) => isLike(group[field], known))
  })
}

function isLike(value: unknown, known: unknown): boolean {
  return typeof known === 'number' ? Number.isFinite(value) : typeof value === typeof known
}

function isTokenValues(value: unknown): value is TokenValues {
  return isRecord(value) && Object.values(value).every(token => typeof token === 'string')
}
