/** What the other surfaces use of design systems. */
export { REGISTRY_THEME_TOKENS, REGISTRY_THEME_VARIABLES } from './registry-data.ts'
