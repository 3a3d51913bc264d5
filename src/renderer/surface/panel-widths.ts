/**
 * How the sidebar, the main area and the chat share the window. Widths are CSS pixels; the main area keeps its
 * minimum, and a gutter separates the panes.
 */

const MAIN_MIN = 400
const GUTTER = 12
const CHAT = { min: 350, max: 640 }
export const SIDEBAR = { min: 220, max: 400, default: 250, collapseThreshold: 200 }

interface Bounds {
  min: number
  max: number
}

export function chatWidthBounds(window: { sidebarWidth: number; viewportWidth: number }): Bounds {
  const free = Math.max(0, window.viewportWidth - window.sidebarWidth - GUTTER) - MAIN_MIN
  const max = Math.min(CHAT.max, Math.floor(window.viewportWidth / 3), free)
  return { min: CHAT.min, max: Math.max(CHAT.min, max) }
}

export function sidebarWidthBounds(window: { chatWidth: number; viewportWidth: number }): Bounds {
  const free = window.viewportWidth - window.chatWidth - GUTTER - MAIN_MIN
  return { min: SIDEBAR.min, max: Math.max(SIDEBAR.min, Math.min(SIDEBAR.max, free)) }
}

interface Panels {
  chatOpen: boolean
  chatWidth: number
  sidebarOpen: boolean
  sidebarWidth: number
  viewportWidth: number
}

/** Which panel has to go when the window becomes too narrow: the chat before the sidebar. */
export function chatAutoCollapse(panels: Panels): 'collapse-chat' | 'collapse-sidebar' | undefined {
  const sidebar = panels.sidebarOpen ? panels.sidebarWidth : 0
  const needed = MAIN_MIN + sidebar + GUTTER
  if (panels.chatOpen && panels.viewportWidth < needed + panels.chatWidth) return 'collapse-chat'
  return panels.sidebarOpen && panels.viewportWidth < needed ? 'collapse-sidebar' : undefined
}

/** Which of the panels that had to go fit in again. */
export function chatAutoRestore(
  panels: Panels & { chatAutomaticallyCollapsed: boolean; sidebarAutomaticallyCollapsed: boolean },
): { restoreChat: boolean; restoreSidebar: boolean } {
  const { chatOpen, chatWidth, sidebarOpen, sidebarWidth, viewportWidth } = panels
  const restoreSidebar =
    panels.sidebarAutomaticallyCollapsed &&
    viewportWidth >= sidebarWidth + MAIN_MIN + (chatOpen ? chatWidth : 0) + GUTTER
  const sidebar = sidebarOpen || restoreSidebar ? sidebarWidth : 0
  const restoreChat =
    panels.chatAutomaticallyCollapsed && viewportWidth >= MAIN_MIN + sidebar + chatWidth + GUTTER
  return { restoreChat, restoreSidebar }
}

/**
 * The width that a drag leads to, 0 for a collapsed panel. A panel holds at its minimum first; only a drag that
 * goes on well below it collapses the panel.
 */
export function computeResizedPanelWidth(drag: {
  collapseThreshold?: number
  delta: number
  hasReachedMinimum?: boolean
  maxWidth: number
  minWidth: number
  startWidth: number
}): number {
  const { collapseThreshold = 0, delta, hasReachedMinimum = false, maxWidth, minWidth, startWidth } = drag
  const width = startWidth + delta
  if (width >= minWidth) return Math.min(maxWidth, width)
  if (startWidth === 0) return delta > 0 ? minWidth : 0
  return hasReachedMinimum && width < minWidth - collapseThreshold ? 0 : minWidth
}

/** The width that the sidebar takes on the screen now. */
export function readVisibleSidebarWidth(): number {
  const sidebar = document.querySelector<HTMLElement>('[data-slot="workspace-sidebar"][aria-hidden="false"]')
  return Math.max(0, Number(sidebar?.dataset.panelWidth) || 0)
}
