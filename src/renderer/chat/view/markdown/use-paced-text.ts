import { useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react'

/** What can be drawn at once without a key press having to wait for it. */
const MAX_STEP = 2000

/**
 * Follows a text that may grow faster than it can be drawn: in small steps, and with as much time between them as they
 * take, so that the rest of the page, the typing first of all, goes on as if nothing were.
 */
export function usePacedText(text: string): string {
  const [shown, setShown] = useState(text)
  const [, wake] = useReducer((count: number) => count + 1, 0)
  const startedAt = useRef(0)
  const nextAt = useRef(0)
  const now = performance.now()
  if (shown !== text && now >= nextAt.current) {
    startedAt.current = now
    setShown(nextStep(shown, text))
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: measures the drawing of this step
  useLayoutEffect(() => {
    const end = performance.now()
    nextAt.current = end + (end - startedAt.current)
  }, [shown])
  useEffect(() => {
    if (shown === text) return
    const timer = setTimeout(wake, nextAt.current - performance.now())
    return () => clearTimeout(timer)
  })
  return shown
}

function nextStep(shown: string, text: string): string {
  if (text.length - shown.length <= MAX_STEP || !text.startsWith(shown)) return text
  const end = shown.length + MAX_STEP
  // Whole lines, so that nothing is drawn in halves for a moment.
  const line = text.lastIndexOf('\n', end) + 1
  return text.slice(0, line > shown.length ? line : end)
}
