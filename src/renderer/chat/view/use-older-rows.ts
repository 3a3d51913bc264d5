import { type RefObject, startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ChatMessage } from '../messages/types.ts'
import { messagePlainText } from './message-text.ts'

const ROWS_A_STEP = 16
/** How much is kept ready above what is seen. */
const RESERVE_VIEWPORTS = 3

/**
 * How many of the oldest rows are left out. A conversation opens with its end; what came before is drawn above it when
 * the user comes near, and what he reads stays in its place.
 */
export function useOlderRows(
  messages: readonly ChatMessage[],
  scroller: RefObject<HTMLElement | null>,
): number {
  const [left, setLeft] = useState(0)
  const [wasEmpty, setWasEmpty] = useState(true)
  // The conversation arrives after its view.
  if (wasEmpty && messages.length > 0) {
    setWasEmpty(false)
    setLeft(firstRow(messages))
  }

  const heightAtTop = useRef<number>(undefined)
  useEffect(() => {
    const container = scroller.current
    if (left === 0 || !container) return
    const drawing = new AbortController()
    let request = 0
    const drawOlder = () => {
      const { clientHeight, scrollTop } = container
      if (request || clientHeight === 0 || scrollTop > RESERVE_VIEWPORTS * clientHeight) return
      request = requestIdleCallback(
        () => {
          heightAtTop.current = container.scrollTop === 0 ? container.scrollHeight : undefined
          startTransition(() => setLeft(count => Math.max(0, count - ROWS_A_STEP)))
        },
        { timeout: 100 },
      )
    }
    drawOlder()
    container.addEventListener('scroll', drawOlder, { passive: true, signal: drawing.signal })
    return () => {
      drawing.abort()
      cancelIdleCallback(request)
    }
  }, [left, scroller])

  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the new rows that push the others down
  useLayoutEffect(() => {
    // The browser keeps what is seen in its place, except at the very top.
    const container = scroller.current
    if (!container || heightAtTop.current === undefined) return
    container.scrollTop += container.scrollHeight - heightAtTop.current
    heightAtTop.current = undefined
  }, [left, scroller])
  return Math.min(left, messages.length)
}

/** Low guesses: a row too many costs its drawing, one too few a gap for a moment. */
const ROW_PX = 60
const PX_PER_LINE = 12
const PX_PER_CHARACTER = 0.2

/** Enough to fill the window. */
function firstRow(messages: readonly ChatMessage[]): number {
  let height = 0
  return Math.max(
    0,
    messages.findLastIndex(message => {
      const text = messagePlainText(message)
      height += ROW_PX + text.length * PX_PER_CHARACTER + text.split('\n').length * PX_PER_LINE
      return height > window.innerHeight
    }),
  )
}
