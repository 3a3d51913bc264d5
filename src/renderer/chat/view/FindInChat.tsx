/*
 * Searches the drawn messages for a text, marks the places with the CSS Custom Highlight API and
 * scrolls to one of them. A changed query searches at once and moves the view through goTo;
 * changes in the transcript search again after a delay and leave the view alone. Both put their
 * result into found, from which the highlights and the FindBar's numbers are drawn.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { StickToBottomInstance } from 'use-stick-to-bottom'
import { FindBar } from '../../surface/FindBar.tsx'
import { findText } from './found-text.ts'
import { MESSAGE_CONTENT } from './SelectionMenu.tsx'

/** Between the words that stream in, not after each. */
const SEARCH_AGAIN_MS = 200

/**
 * The places are in document order. The index is -1 when a new query finds nothing.
 */
interface Found {
  places: readonly StaticRangeInit[]
  index: number
}
const NOTHING: Found = { index: 0, places: [] }

interface FindInChatProps {
  /** Another number each time that the user asks for the bar. */
  request: number
  scroll: StickToBottomInstance
  onClose: () => void
}

/** Finds a text in the conversation above the message box. */
export function FindInChat({ onClose, request, scroll }: FindInChatProps) {
  const [query, setQuery] = useState('')
  const [found, setFound] = useState(NOTHING)
  // The place last gone to, kept in a ref so that the search effect can read it without running
  // again when it changes.
  const shown = useRef<StaticRangeInit>(undefined)
  const { contentRef, scrollRef, stopScroll } = scroll

  const goTo = useCallback(
    (places: readonly StaticRangeInit[], index: number) => {
      setFound({ index, places })
      const place = places[index]
      shown.current = place
      if (!place) return
      // Ends the following of new text, which would otherwise pull the view back down from the
      // place.
      stopScroll()
      bringIntoView(place, scrollRef.current!)
    },
    [scrollRef, stopScroll],
  )

  useEffect(() => {
    const content = contentRef.current
    if (!content) return undefined
    const search = () => findText(content.querySelectorAll(`[${MESSAGE_CONTENT}]`), query)
    const first = search()
    // Whoever types on stays where the first letters have led him.
    const next = shown.current?.startContainer.isConnected
      ? first.findIndex(place => !isBefore(place, shown.current!))
      : firstInView(first, scrollRef.current!)
    goTo(first, next === -1 ? first.length - 1 : next)
    let timer: ReturnType<typeof setTimeout> | undefined
    // The first change starts the timer and later ones share it. It isn't restarted, so a steady
    // stream is still searched about every 200 ms and not only at its end.
    const watcher = new MutationObserver(() => {
      timer ??= setTimeout(() => {
        timer = undefined
        setFound(before => followed(before, search()))
      }, SEARCH_AGAIN_MS)
    })
    watcher.observe(content, { characterData: true, childList: true, subtree: true })
    return () => {
      watcher.disconnect()
      clearTimeout(timer)
    }
  }, [contentRef, goTo, query, scrollRef])

  // The highlight registry belongs to the document, so the cleanup has to take both names out, or
  // the marks would outlive the bar.
  useEffect(() => {
    const { index, places } = found
    const all = new Highlight()
    for (const place of places) all.add(new StaticRange(place))
    // The slice gives one range, or none when nothing is found. This place is also in the other
    // highlight, and the higher priority lets its style win.
    const current = new Highlight(...places.slice(index, index + 1).map(place => new StaticRange(place)))
    current.priority = 1
    CSS.highlights.set('chat-found', all).set('chat-found-now', current)
    return () => {
      CSS.highlights.delete('chat-found')
      CSS.highlights.delete('chat-found-now')
    }
  }, [found])

  // A step adds places.length before the remainder, so that it wraps both ways: of 5 places, back
  // from 0 is (0 - 1 + 5) % 5 = 4.
  const { index, places } = found
  return (
    <FindBar
      count={places.length}
      index={index}
      label="Find in chat"
      query={query}
      request={request}
      onClose={onClose}
      onQuery={setQuery}
      onStep={by => goTo(places, (index + by + places.length) % places.length)}
    />
  )
}

function boxOf({ endContainer, endOffset, startContainer, startOffset }: StaticRangeInit): DOMRect {
  const range = new Range()
  range.setStart(startContainer, startOffset)
  range.setEnd(endContainer, endOffset)
  return range.getBoundingClientRect()
}

function isBefore(place: StaticRangeInit, other: StaticRangeInit): boolean {
  if (place.startContainer === other.startContainer) return place.startOffset < other.startOffset
  const position = place.startContainer.compareDocumentPosition(other.startContainer)
  return (position & Node.DOCUMENT_POSITION_FOLLOWING) !== 0
}

/** Or below it, or else the last: the search goes on from where the user reads. */
function firstInView(places: readonly StaticRangeInit[], scroller: Element): number {
  // A binary search, which needs the places in order from top to bottom and measures only a few of
  // them. If all end above the view, low is places.length and the last is taken; with no places
  // the result is -1.
  const { top } = scroller.getBoundingClientRect()
  let low = 0
  let high = places.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (boxOf(places[middle]!).bottom < top) low = middle + 1
    else high = middle
  }
  return Math.min(low, places.length - 1)
}

function bringIntoView(place: StaticRangeInit, scroller: Element): void {
  // What is far away may not be laid out yet, and then only its element can be brought here.
  place.startContainer.parentElement?.scrollIntoView({ block: 'nearest' })
  // Measured only after scrollIntoView, which may have moved everything. In a view 1000 px high, a
  // box between 100 and 800 stays where it is; one at 900 is scrolled by 500 to stand at 400.
  const view = scroller.getBoundingClientRect()
  const box = boxOf(place)
  const isSeen = box.top > view.top + view.height * 0.1 && box.bottom < view.top + view.height * 0.8
  if (!isSeen) scroller.scrollTop += box.top - view.top - view.height * 0.4
}

/** The same place as before among those that are there now. */
function followed({ index, places }: Found, now: readonly StaticRangeInit[]): Found {
  const last = places[index]
  const same = now.findIndex(
    place => place.startContainer === last?.startContainer && place.startOffset === last.startOffset,
  )
  return { index: same === -1 ? Math.max(0, Math.min(index, now.length - 1)) : same, places: now }
}
