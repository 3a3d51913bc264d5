import { useEffect, useLayoutEffect, useRef, useState } from 'react'

/** What is drawn at once, so that no key press has to wait long for it. */
const MAX_STEP = 2000

/** Words that come faster than this don't fade in: nobody would see it, and it takes longer than the words. */
const MAX_CALM_STEP = 200

export interface PacedText {
  text: string
  /** It has come word by word so far. */
  isCalm: boolean
}

/**
 * Follows a text that may grow faster than it can be drawn: in small steps, with as much time between them as each of
 * them took. Once the text is whole, the steps follow each other.
 */
export function usePacedText(text: string, isStreaming: boolean): PacedText {
  const [shown, setShown] = useState<PacedText>({ text, isCalm: text.length <= MAX_CALM_STEP })
  const startedAt = useRef(performance.now())
  const nextAt = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: measures how long this step took to draw
  useLayoutEffect(() => {
    const end = performance.now()
    nextAt.current = end + (end - startedAt.current)
  }, [shown])
  useEffect(() => {
    if (shown.text === text) return
    const step = () => {
      startedAt.current = performance.now()
      const next = nextStep(shown.text, text)
      const isCalm = shown.isCalm && next.length - shown.text.length <= MAX_CALM_STEP
      setShown({ text: next, isCalm })
    }
    // Always by itself: in the middle of a key press, one step would draw the next until all is drawn.
    const timer = setTimeout(step, isStreaming ? nextAt.current - performance.now() : 0)
    return () => clearTimeout(timer)
  }, [isStreaming, shown, text])
  return shown
}

function nextStep(shown: string, text: string): string {
  if (text.length - shown.length <= MAX_STEP || !text.startsWith(shown)) return text
  const end = shown.length + MAX_STEP
  // Whole lines, so that nothing is drawn in halves for a moment.
  const line = text.lastIndexOf('\n', end) + 1
  return text.slice(0, line > shown.length ? line : end)
}
