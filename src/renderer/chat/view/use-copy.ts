import { useEffect, useState } from 'react'

const SHOWN_MS = 2000

/** Copies a text, and says so for a moment. */
export function useCopy(): { copy: (text: string) => void; isCopied: boolean } {
  const [isCopied, setCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  return {
    // Refused: the button doesn't say that it was copied.
    copy: text =>
      void navigator.clipboard.writeText(text).then(
        () => setCopied(true),
        () => undefined,
      ),
    isCopied,
  }
}
