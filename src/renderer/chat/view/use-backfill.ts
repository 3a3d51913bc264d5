import { startTransition, useEffect, useState } from 'react'

/** Fills a tall window twice. */
const FIRST_ROWS = 16
const ROWS_A_STEP = 16

/**
 * How many of the oldest rows are still left out. A long conversation shows its end at once, and the rest is drawn
 * above it while nothing else is to do.
 */
export function useBackfill(rowCount: number, isShown: boolean): number {
  const [left, setLeft] = useState(() => Math.max(0, rowCount - FIRST_ROWS))
  const [wasEmpty, setWasEmpty] = useState(rowCount === 0)
  if (wasEmpty && rowCount > 0) {
    setWasEmpty(false)
    setLeft(Math.max(0, rowCount - FIRST_ROWS))
  }
  useEffect(() => {
    if (left === 0 || !isShown) return
    const request = requestIdleCallback(() =>
      startTransition(() => setLeft(count => Math.max(0, count - ROWS_A_STEP))),
    )
    return () => cancelIdleCallback(request)
  }, [isShown, left])
  return Math.min(left, rowCount)
}
