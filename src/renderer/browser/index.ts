/** Web pages as Tasks. The pages lie over this one, in views of the main process. */
export { followWebPages } from './web-pages.ts'

export const loadPopupLogin = async () => (await import('./PopupLoginWindow.tsx')).PopupLoginWindow

export const loadBrowserSurface = async () => (await import('./BrowserSurface.tsx')).BrowserSurface
