import { useEffect, useState } from 'react'
import type { BrowserOverlayShow } from '../../shared/browser-records.ts'
import { BrowserFindBar } from './BrowserFindBar.tsx'

/** The small window over a web page's corner: the find bar, or for a moment how large the page is shown. */
export function BrowserOverlayWindow() {
  const [shown, setShown] = useState<BrowserOverlayShow>()
  useEffect(() => {
    const stopListening = window.browser.onBrowserOverlayShow(setShown)
    window.browser.browserOverlayContentReady()
    return stopListening
  }, [])
  if (!shown) return <div aria-hidden className="size-full" />
  return shown.mode === 'find' ? (
    <BrowserFindBar requestId={shown.requestId} />
  ) : (
    <BrowserZoomBadge percent={shown.zoomPercent} />
  )
}

function BrowserZoomBadge({ percent }: { percent: number }) {
  return (
    <div
      aria-label={`Browser zoom ${percent}%`}
      aria-live="polite"
      className="flex h-screen items-center justify-center rounded-lg border bg-popover font-medium text-popover-foreground text-sm tabular-nums"
      role="status"
    >
      {percent}%
    </div>
  )
}
