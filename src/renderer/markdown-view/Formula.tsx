import { useMemo, useSyncExternalStore } from 'react'

type Typeset = (source: string, isDisplay: boolean) => string

let typeset: Typeset | undefined
const listeners = new Set<() => void>()

/** The kit loads with the first formula. */
async function loadKit(): Promise<void> {
  const [{ default: katex }] = await Promise.all([import('katex'), import('katex/dist/katex.min.css')])
  typeset ??= (source, displayMode) =>
    katex.renderToString(source, { displayMode, strict: 'ignore', throwOnError: false })
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  if (!typeset) void loadKit()
  return () => listeners.delete(listener)
}

export function Formula({ isDisplay = false, source }: { isDisplay?: boolean; source: string }) {
  const draw = useSyncExternalStore(subscribe, () => typeset)
  const markup = useMemo(() => draw && { __html: draw(source, isDisplay) }, [draw, isDisplay, source])
  const className = isDisplay ? 'chat-formula scrollbar-thin' : undefined
  if (!markup) return <span className={className}>{source}</span>
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the kit escapes what it is given, and allows no HTML commands
  return <span className={className} dangerouslySetInnerHTML={markup} dir="ltr" />
}
