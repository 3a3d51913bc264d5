import { useContext, useEffect, useId, useMemo } from 'react'
import { useStoreValue, ValueStore } from '../base/value-store.ts'
import { AnswerTime } from './reading-time.ts'

type Typeset = (source: string, isDisplay: boolean) => string

const typeset = new ValueStore<Typeset | undefined>(undefined)

/** The kit loads with the first formula. */
async function loadKit(): Promise<void> {
  const [{ default: katex }] = await Promise.all([import('katex'), import('katex/dist/katex.min.css')])
  // Every formula of a new page asks for the kit; drawing them all anew for each answer would be for nothing.
  if (typeset.get()) return
  typeset.set((source, displayMode) =>
    katex.renderToString(source, { displayMode, strict: 'ignore', throwOnError: false }),
  )
}

export function Formula({ isDisplay = false, source }: { isDisplay?: boolean; source: string }) {
  const draw = useStoreValue(typeset)
  useEffect(() => {
    if (!typeset.get()) void loadKit()
  }, [])
  const time = useContext(AnswerTime)
  const id = useId()
  const markup = useMemo(() => {
    const html = draw && time.read(id, source, beginning => draw(beginning, isDisplay))
    return html === undefined ? undefined : { __html: html }
  }, [draw, id, isDisplay, source, time])
  const className = isDisplay ? 'chat-formula' : undefined
  if (!markup) return <span className={className}>{source}</span>
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the kit escapes what it is given, and allows no HTML commands
  return <span className={className} dangerouslySetInnerHTML={markup} dir="ltr" />
}
