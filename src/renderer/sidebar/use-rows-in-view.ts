import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { scrollerOf } from '../controls/scroller-of.ts'

/** Rows are drawn in blocks, so that most turns of the wheel draw nothing new. */
const BLOCK = 24

/**
 * Which rows of a long list can be seen: only these are drawn. The list may stand anywhere in what scrolls. `pitchPx`
 * is the distance from one row to the next.
 */
export function useRowsInView(pitchPx: number) {
  const list = useRef<HTMLDivElement>(null)
  const [range, setRange] = useState({ end: 2 * BLOCK, start: 0 })

  const measure = useCallback(() => {
    const scroller = list.current && scrollerOf(list.current)
    if (!list.current || !scroller) return
    const view = scroller.getBoundingClientRect()
    const { top } = list.current.getBoundingClientRect()
    const block = Math.floor((view.top - top) / pitchPx / BLOCK)
    const blocks = Math.ceil(view.height / pitchPx / BLOCK) + 3
    const start = Math.max(0, (block - 1) * BLOCK)
    const end = Math.max(0, (block - 1 + blocks) * BLOCK)
    setRange(last => (last.start === start && last.end === end ? last : { end, start }))
  }, [pitchPx])

  useLayoutEffect(() => {
    const scroller = list.current && scrollerOf(list.current)
    if (!scroller) return undefined
    measure()
    scroller.addEventListener('scroll', measure, { passive: true })
    // What stands above the list moves it when it grows.
    const observer = new ResizeObserver(measure)
    for (const element of [scroller, ...scroller.children]) observer.observe(element)
    return () => {
      scroller.removeEventListener('scroll', measure)
      observer.disconnect()
    }
  }, [measure])

  /** Scrolls no further than it takes to see the row, which is drawn a moment later. */
  const scrollTo = (index: number) => {
    const scroller = list.current && scrollerOf(list.current)
    if (!list.current || !scroller) return
    const view = scroller.getBoundingClientRect()
    const top = list.current.getBoundingClientRect().top + index * pitchPx
    if (top < view.top) scroller.scrollBy(0, top - view.top)
    else if (top + pitchPx > view.bottom) scroller.scrollBy(0, top + pitchPx - view.bottom)
    measure()
  }
  return { list, range, scrollTo }
}
