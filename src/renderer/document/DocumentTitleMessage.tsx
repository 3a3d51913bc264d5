import { type RefObject, useLayoutEffect, useState } from 'react'
import { useStoreValue } from '../base/value-store.ts'
import { NameErrorTooltip } from '../surface/NameErrorTooltip.tsx'
import type { DocumentSession } from './document-session.ts'

/** Tells below the title why it can't be the file's name. */
export function DocumentTitleMessage({
  container,
  session,
}: {
  container: RefObject<HTMLElement | null>
  session: DocumentSession
}) {
  const message = useStoreValue(session.title.refusal)
  const [place, setPlace] = useState<{ left: number; top: number }>()
  useLayoutEffect(() => {
    const title = session.editor.domElement?.querySelector('.bn-block-outer')
    if (!message || !title || !container.current) return
    const frame = container.current
    const measure = () => {
      const [box, around] = [title.getBoundingClientRect(), frame.getBoundingClientRect()]
      setPlace({ left: box.left - around.left, top: box.bottom - around.top + frame.scrollTop })
    }
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(title)
    sizes.observe(frame)
    return () => sizes.disconnect()
  }, [container, message, session])
  if (!message || !place) return null
  return (
    <NameErrorTooltip message={message}>
      {described => <span {...described} className="pointer-events-none absolute h-px w-8" style={place} />}
    </NameErrorTooltip>
  )
}
