import type { Rectangle } from 'electron'

interface Size {
  width: number
  height: number
}

/** Where a page lies, and how large the window's content was then. */
export interface PagePlace {
  bounds: Rectangle
  content: Size
}

export const isEmpty = ({ width, height }: Size): boolean => width < 1 || height < 1

/** The window changes its size before its own page can say where the web page belongs: the margins stay until then. */
export function placeInWindow({ bounds, content }: PagePlace, now: Size): PagePlace {
  const width = Math.max(0, bounds.width + now.width - content.width)
  const height = Math.max(0, bounds.height + now.height - content.height)
  return { bounds: { ...bounds, width, height }, content: now }
}

export const FIND_BAR: Size = { width: 360, height: 52 }
export const ZOOM_BADGE: Size = { width: 64, height: 48 }
const CORNER_INSET = 8

/** On the screen, over the page's upper right corner. */
export function cornerOver(window: Rectangle, page: Rectangle, { width, height }: Size): Rectangle {
  return {
    x: Math.round(window.x + page.x + page.width - width - CORNER_INSET),
    y: Math.round(window.y + page.y + CORNER_INSET),
    width,
    height,
  }
}
