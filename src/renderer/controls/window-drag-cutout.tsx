import type { CSSProperties } from 'react'
import { createPortal } from 'react-dom'

/**
 * The desktop adds up the strips that move the window, and what is cut out of them, in the page's order and not as
 * they lie on each other. What floats over a strip that comes later in the page is cut out here once more, at its end.
 */
export function WindowDragCutout({ style }: { style: CSSProperties }) {
  return createPortal(
    <div aria-hidden className="pointer-events-none fixed [app-region:no-drag]" style={style} />,
    document.body,
  )
}
