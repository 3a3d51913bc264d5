/** What other surfaces use of design systems. Nothing here loads the controls before they are needed. */

export const loadDesignSystemSurface = () =>
  import('./DesignSystemSurface.tsx').then(({ DesignSystemSurface }) => DesignSystemSurface)

export const loadComponentTreeRenderer = () =>
  import('./tree/ComponentTreeRenderer.tsx').then(({ ComponentTreeRenderer }) => ComponentTreeRenderer)

/** What the catalogue shows of a control, by its name there. */
export const loadPreviews = () =>
  import('./previews/RegistryItemPreview.tsx').then(({ previewOf }) => previewOf)

export { REGISTRY_THEME_TOKENS, REGISTRY_THEME_VARIABLES } from './registry-data.ts'
export type { ComponentTreeRendererProps } from './tree/ComponentTreeRenderer.tsx'
export type { ComponentInteractionState } from './tree/interaction.ts'
