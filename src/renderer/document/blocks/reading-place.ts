import { flushSync } from 'react-dom'
import { blockElement } from '../headings/scroll-to-block.ts'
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
    const placeOfLine = scroller.scrollTop > 0 ? lineReadIn(scroller) : undefined
    const before = placeOfLine?.() ?? 0
    const all = waiting.get(scroller)!
    waiting.delete(scroller)
    flushSync(() => {
      for (const one of all) one()
    })
    if (!placeOfLine) return
    // Told after the browser has done its part, and before anything is painted.
    const laidOut = new ResizeObserver(() => {
      laidOut.disconnect()
      const moved = (placeOfLine() ?? before) - before
      // A document on a canvas may be drawn smaller than it is.
      const scale = scroller.getBoundingClientRect().height / scroller.offsetHeight
      if (Math.abs(moved) >= 1 && scale > 0) scroller.scrollTop += moved / scale
    })
    laidOut.observe(scroller)
  })
}

/** Tells where the first line in view stands that isn't a picture: as the browser chooses it. */
function lineReadIn(scroller: HTMLElement): (() => number | undefined) | undefined {
  const { bottom, left, top, width } = scroller.getBoundingClientRect()
  for (let y = top + 1; y < bottom; y += STEP) {
    const line = document
      .elementFromPoint(left + width / 2, y)
      ?.closest('.bn-block-content, .document-far-block')
    if (!line || !scroller.contains(line) || line.matches('[data-file-block]')) continue
    const id = line.closest<HTMLElement>('.bn-block-outer')?.dataset.id ?? ''
    // Its block may have been drawn anew.
    return () => (line.isConnected ? line : blockElement(scroller, id))?.getBoundingClientRect().top
  }
  return undefined
}
