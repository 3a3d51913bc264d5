/** What other surfaces use of design systems. Nothing here loads the controls before they are needed. */

export const loadDesignSystemSurface = () =>
  import('./DesignSystemSurface.tsx').then(({ DesignSystemSurface }) => DesignSystemSurface)

export const loadComponentTreeRenderer = () =>
  import('./tree/ComponentTreeRenderer.tsx').then(({ ComponentTreeRenderer }) => ComponentTreeRenderer)

export { REGISTRY_THEME_TOKENS, REGISTRY_THEME_VARIABLES } from './registry-data.ts'
export type { ComponentTreeRendererProps } from './tree/ComponentTreeRenderer.tsx'
export type { ComponentInteractionState } from './tree/interaction.ts'
