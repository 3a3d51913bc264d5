import { useEffect, useLayoutEffect, useRef, useState } from 'react'

/** What can be drawn at once without a key press having to wait for it. */
const MAX_STEP = 2000

/**
 * Follows a text that may grow faster than it can be drawn: in small steps, and with as much time between them as they
 * take, so that the rest of the page, the typing first of all, goes on as if nothing were.
 */
export function usePacedText(text: string): string {
  const [shown, setShown] = useState(text)
  const startedAt = useRef(performance.now())
  const nextAt = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: measures how long this step took to draw
  useLayoutEffect(() => {
    const end = performance.now()
    nextAt.current = end + (end - startedAt.current)
  }, [shown])
  useEffect(() => {
    if (shown === text) return
    const step = () => {
      startedAt.current = performance.now()
      setShown(nextStep(shown, text))
    }
    const wait = nextAt.current - performance.now()
    if (wait <= 0) return step()
    const timer = setTimeout(step, wait)
    return () => clearTimeout(timer)
  }, [shown, text])
  return shown
}

function nextStep(shown: string, text: string): string {
  if (text.length - shown.length <= MAX_STEP || !text.startsWith(shown)) return text
  const end = shown.length + MAX_STEP
  // Whole lines, so that nothing is drawn in halves for a moment.
  const line = text.lastIndexOf('\n', end) + 1
  return text.slice(0, line > shown.length ? line : end)
}
