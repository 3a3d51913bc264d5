import { useEffect, useLayoutEffect, useRef, useState } from 'react'

/** Of the page's time, a text that streams gets at most one part in this many. */
const SHARE = 4

/**
 * A text that grows faster than it can be drawn is drawn less often, so that the rest of the page, the typing first of
 * all, goes on as if nothing were. Everything else is answered as it is.
 */
export function usePacedText(text: string, isStreaming: boolean): string {
  const [shown, setShown] = useState(text)
  const cost = useRef(0)
  const drawnAt = useRef(0)
  const start = performance.now()
  useLayoutEffect(() => {
    drawnAt.current = performance.now()
    cost.current = drawnAt.current - start
    // Only drawing the text itself counts.
    // biome-ignore lint/correctness/useExhaustiveDependencies: the time is taken once a drawn text
  }, [shown])
  useEffect(() => {
    if (!isStreaming || text === shown) return
    const wait = drawnAt.current + cost.current * (SHARE - 1) - performance.now()
    if (wait <= 0) {
      setShown(text)
      return
    }
    const timer = setTimeout(() => setShown(text), wait)
    return () => clearTimeout(timer)
  }, [isStreaming, shown, text])
  return isStreaming ? shown : text
}
