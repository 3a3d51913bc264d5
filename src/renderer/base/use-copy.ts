import { useEffect, useState } from 'react'

const SHOWN_MS = 2000

/** With an element, programs that take more than text get it as it looks. */
export async function copyToClipboard(text: string, element?: Element): Promise<void> {
  const blob = (content: string, type: string) => new Blob([content], { type })
  const rich = element && {
    'text/html': blob(element.outerHTML, 'text/html'),
    'text/plain': blob(text, 'text/plain'),
  }
  try {
    await (rich ? navigator.clipboard.write([new ClipboardItem(rich)]) : navigator.clipboard.writeText(text))
  } catch {
    // A page may only write while it has the focus; the main process always may. Small windows that copy have no
    // connection to it, so it isn't asked for before it is needed.
    const { ipc } = await import('./ipc.ts')
    await ipc.client.shell.copyText({ text })
  }
}

/** Copies, and says so for a moment. */
export function useCopy(): { copy: (text: string, element?: Element) => void; isCopied: boolean } {
  const [isCopied, setCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  return {
    copy: (text, element) =>
      void copyToClipboard(text, element).then(
        () => setCopied(true),
        () => undefined, // The button doesn't say that it was copied.
      ),
    isCopied,
  }
}
