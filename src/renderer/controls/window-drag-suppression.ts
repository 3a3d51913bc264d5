import { useCallback } from 'react'

export const WINDOW_DRAG_SUPPRESSED_ATTRIBUTE = 'data-window-drag-suppressed'

const elements = new Set<symbol>()

function update(): void {
  document.documentElement.toggleAttribute(WINDOW_DRAG_SUPPRESSED_ATTRIBUTE, elements.size > 0)
  if (elements.size > 0) document.documentElement.setAttribute(WINDOW_DRAG_SUPPRESSED_ATTRIBUTE, 'true')
}

/**
 * The window is moved by strips of the page. What floats over such a strip, or is typed into in it, would move the
 * window instead of taking the press: while an element holds this ref, the strips are off.
 */
export function useWindowDragSuppression(): (element: Element | null) => (() => void) | undefined {
  return useCallback(element => {
    if (!element) return undefined
    const token = Symbol()
    elements.add(token)
    update()
    return () => {
      elements.delete(token)
      update()
    }
  }, [])
}
