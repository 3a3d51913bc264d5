import { useEffect, useState } from 'react'

const SHOWN_MS = 2000

/** Copies a text, and says so for a moment. */
export function useCopy(): { copy: (text: string, element?: Element) => void; isCopied: boolean } {
  const [isCopied, setCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  return {
    /** With an element, programs that take more than text get it as it looks. */
    copy: (text, element) => {
      const writing = element
        ? navigator.clipboard.write([
            new ClipboardItem({
              'text/html': new Blob([element.outerHTML], { type: 'text/html' }),
              'text/plain': new Blob([text], { type: 'text/plain' }),
            }),
          ])
        : navigator.clipboard.writeText(text)
      writing.then(
        () => setCopied(true),
        () => undefined, // Refused: the button doesn't say that it was copied.
      )
    },
    isCopied,
  }
}
