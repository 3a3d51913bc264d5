import { useEffect, useLayoutEffect, useRef, useState } from 'react'

/** A text that streams gets at most one part in this many of the page's time. */
const SHARE = 4

/**
 * A text that grows faster than it can be drawn is drawn less often, so that the rest of the page, the typing first of
 * all, goes on as if nothing were. Once the text is whole it is answered as it is.
 */
export function usePacedText(text: string, isStreaming: boolean): string {
  const [shown, setShown] = useState({ text, since: performance.now() })
  const nextAt = useRef(0)
  useLayoutEffect(() => {
    const now = performance.now()
    nextAt.current = now + (now - shown.since) * (SHARE - 1)
  }, [shown])
  useEffect(() => {
    if (!isStreaming || text === shown.text) return
    const show = () => setShown({ text, since: performance.now() })
    const wait = nextAt.current - performance.now()
    if (wait <= 0) return show()
    const timer = setTimeout(show, wait)
    return () => clearTimeout(timer)
  }, [isStreaming, shown, text])
  return isStreaming ? shown.text : text
}
