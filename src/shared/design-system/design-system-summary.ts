import { normalizeDesignSystemDocument } from './design-system-document.ts'

/** What agents read of a design system that is context of a card. */
export function summarizeDesignSystemData(data: unknown): string {
  const { globalStyle, registryTokens = {} } = normalizeDesignSystemDocument(data)
  const { effects, motion, palette, shape, spacing, typography } = globalStyle
  const tokens = Object.entries(registryTokens).map(([name, value]) => `--${name}: ${value}`)
  return [
    'Design system global styles',
    `Palette: ${pairs(palette)}`,
    `Shape: ${pairs(shape)}`,
    `Spacing: unit: ${spacing.unit}`,
    `Typography: ${pairs(typography)}`,
    `Motion: ${pairs(motion)}`,
    `Shadow strength: ${effects.shadowStrength}`,
    'Component tokens:',
    ...(tokens.length > 0
      ? tokens
      : ['No component tokens saved; the preview uses the component library defaults.']),
  ].join('\n')
}

const pairs = (group: object) =>
  Object.entries(group)
    .map(([name, value]) => `${name}: ${value}`)
    .join('; ')
