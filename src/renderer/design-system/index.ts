/** What other surfaces use of design systems. Nothing here loads the controls before they are needed. */

export const loadDesignSystemSurface = () =>
  import('./DesignSystemSurface.tsx').then(({ DesignSystemSurface }) => DesignSystemSurface)

export const loadComponentTreeRenderer = () =>
  import('./tree/ComponentTreeRenderer.tsx').then(({ ComponentTreeRenderer }) => ComponentTreeRenderer)

export type { ComponentInteractionState } from './tree/interaction.ts'
