import { type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import { buildDomComponentPage, type DesignedPage } from '../../../../shared/canvas/designed-page.ts'
import { ipc } from '../../../base/ipc.ts'

/** The page in a frame of its own: its scripts reach nothing of the application, and load nothing. */
export function DesignFrame({ css, html, isActive, title }: DesignedPage & { isActive: boolean }) {
  const page = useMemo(() => buildDomComponentPage({ css, html, title }), [css, html, title])
  const url = usePageAddress(page)
  const frame = useRef<HTMLIFrameElement>(null)
  const tellUse = () =>
    frame.current?.contentWindow?.postMessage({ isInUse: isActive, type: 'corvana-design-use' }, '*')
  useKeptKeyboard(frame, isActive)
  useEffect(tellUse)
  const name = title || 'DOM component preview'
  return (
    url && (
      <iframe
        ref={frame}
        aria-label={name}
        referrerPolicy="no-referrer"
        sandbox="allow-forms allow-scripts"
        src={url}
        style={{ pointerEvents: isActive ? 'auto' : 'none' }}
        tabIndex={isActive ? 0 : -1}
        title={name}
        onLoad={tellUse}
      />
    )
  )
}

/** The former page stays in view until the next one has its address. */
function usePageAddress(html: string): string | undefined {
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    let isCurrent = true
    const opened = ipc.client.workspace.openDesignedPage({ html })
    opened.then(
      page => isCurrent && setUrl(page.url),
      error => console.error('A designed page could not be shown.', error),
    )
    return () => {
      isCurrent = false
      opened.then(page => ipc.client.workspace.closeDesignedPage(page)).catch(() => undefined)
    }
  }, [html])
  return url
}

/**
 * A page that isn't in use must not take the keyboard from somebody who writes elsewhere. It can't ask for it by itself
 * then (`designed-pages.ts` of the main process); what gets it in another way gives it back here.
 */
function useKeptKeyboard(frame: RefObject<HTMLIFrameElement | null>, isActive: boolean): void {
  useEffect(() => {
    if (isActive) return
    let last: EventTarget | null = null
    const follow = ({ target }: FocusEvent) => {
      if (target !== frame.current) last = target
    }
    const giveBack = () => {
      if (document.activeElement !== frame.current || !frame.current) return
      if (last instanceof HTMLElement && last.isConnected) last.focus({ preventScroll: true })
      else frame.current.blur()
    }
    document.addEventListener('focusout', follow, true)
    window.addEventListener('blur', giveBack)
    return () => {
      document.removeEventListener('focusout', follow, true)
      window.removeEventListener('blur', giveBack)
    }
  }, [frame, isActive])
}
