import { useEffect, useState } from 'react'

/** A call shorter than this never shows, and neither does a gap between two of them. */
const SHOW_AFTER_MS = 250
const HIDE_AFTER_MS = 200

/** Follows what is running a moment later, so that the line doesn't flicker while short calls come and go. */
export function useCalmStatus(isRunning: boolean): boolean {
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    if (isShown === isRunning) return
    const timer = setTimeout(() => setShown(isRunning), isRunning ? SHOW_AFTER_MS : HIDE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [isRunning, isShown])
  return isShown
}
