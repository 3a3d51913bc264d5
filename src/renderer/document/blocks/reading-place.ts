import { flushSync } from 'react-dom'
import { scrollContainerOf } from './near-view.ts'

/** How far apart the places are at which a line is looked for, in pixels. */
const STEP = 12

const waiting = new Map<HTMLElement, (() => void)[]>()

/**
 * Makes a change that gives a block another height, such as a picture that comes, and keeps the line that one reads where it
 * is. The browser mostly does that itself, though not when something has scrolled just before: then we do.
 */
export function changeInPlace(element: Element, change: () => void): void {
  const scroller = scrollContainerOf(element)
  // A window that nobody sees draws no frames.
  if (!scroller || document.hidden) {
    change()
    return
  }
  const changes = waiting.get(scroller)
  if (changes) {
    changes.push(change)
    return
  }
  waiting.set(scroller, [change])
  // From here to the layout nobody scrolls.
  requestAnimationFrame(() => {
    const line = scroller.scrollTop > 0 ? lineReadIn(scroller) : undefined
    const before = line?.getBoundingClientRect().top ?? 0
    const all = waiting.get(scroller)!
    waiting.delete(scroller)
    flushSync(() => {
      for (const one of all) one()
    })
    if (!line) return
    // Told after the browser has done its part, and before anything is painted.
    const laidOut = new ResizeObserver(() => {
      laidOut.disconnect()
      const moved = line.isConnected ? line.getBoundingClientRect().top - before : 0
      // A document on a canvas may be drawn smaller than it is.
      const scale = scroller.getBoundingClientRect().height / scroller.offsetHeight
      if (Math.abs(moved) >= 1 && scale > 0) scroller.scrollTop += moved / scale
    })
    laidOut.observe(scroller)
  })
}

/** The first in view that isn't a picture: as the browser chooses it. */
function lineReadIn(scroller: HTMLElement): Element | undefined {
  const { bottom, left, top, width } = scroller.getBoundingClientRect()
  for (let y = top + 1; y < bottom; y += STEP) {
    const line = document.elementFromPoint(left + width / 2, y)?.closest('.bn-block-content')
    if (line && scroller.contains(line) && !line.matches('[data-file-block]')) return line
  }
  return undefined
}
