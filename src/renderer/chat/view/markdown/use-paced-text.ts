import { startTransition, useEffect, useState } from 'react'

const MAX_STEP = 2000

/**
 * Follows a text that may grow faster than it can be drawn, in steps that are soon done: every key press begins a step
 * anew, and a long one would never end while the user types.
 */
export function usePacedText(text: string): string {
  const [shown, setShown] = useState(text)
  useEffect(() => {
    if (shown !== text) startTransition(() => setShown(nextStep(shown, text)))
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
