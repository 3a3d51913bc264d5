import { useEffect, useMemo, useState } from 'react'
import { buildDomComponentPage, type DesignedPage } from '../../../../shared/canvas/designed-page.ts'
import { ipc } from '../../../base/ipc.ts'

/** The page in a frame of its own: its scripts reach nothing of the application, and load nothing. */
export function DesignFrame({ css, html, isActive, title }: DesignedPage & { isActive: boolean }) {
  const page = useMemo(() => buildDomComponentPage({ css, html, title }), [css, html, title])
  const url = usePageAddress(page)
  const name = title || 'DOM component preview'
  return (
    url && (
      <iframe
        aria-label={name}
        referrerPolicy="no-referrer"
        allow="focus-without-user-activation 'none'"
        sandbox="allow-forms allow-scripts"
        src={url}
        style={{ pointerEvents: isActive ? 'auto' : 'none' }}
        tabIndex={isActive ? 0 : -1}
        title={name}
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
