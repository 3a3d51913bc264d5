import type { BrowserWindow } from 'electron'

/**
 * What other parts of the shell do at moments of the main window's life. Browser views, the Office editor and the
 * overlay windows join here, so that the window itself knows none of them.
 */
export interface MainWindowPart {
  /** The window exists; its page has not begun to load. */
  created?(window: BrowserWindow): void
  /** The page can hear messages: after the first load and after every reload. */
  pageLoaded?(window: BrowserWindow): void
  /** The page is there: time to make ahead what its user may open next. */
  makeAhead?(window: BrowserWindow): void
  /** The page shows its error screen, which nothing native may cover. */
  errorScreenShown?(window: BrowserWindow): void
  /** The page really goes: its window has closed, or it is loaded anew after a crash. Not when the user stays. */
  pageGone?(): void
}

const parts: MainWindowPart[] = []

export function attachToMainWindow(part: MainWindowPart): void {
  parts.push(part)
}

/** Tests load many pages, each for a moment: they would wait for what nobody opens. */
const makesAhead = process.env.CORVANA_E2E_ON_DEMAND !== '1'

export const mainWindowParts: Required<Omit<MainWindowPart, 'makeAhead'>> = {
  created: window => {
    for (const part of parts) part.created?.(window)
  },
  pageLoaded: window => {
    for (const part of parts) part.pageLoaded?.(window)
    if (makesAhead) for (const part of parts) part.makeAhead?.(window)
  },
  errorScreenShown: window => {
    for (const part of parts) part.errorScreenShown?.(window)
  },
  pageGone: () => {
    for (const part of parts) part.pageGone?.()
  },
}
