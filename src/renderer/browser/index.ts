/** Web pages as Tasks. The pages lie over this one, in views of the main process. */
export { followWebPages } from './web-pages.ts'

export const loadBrowserSurface = async () => (await import('./BrowserSurface.tsx')).BrowserSurface
