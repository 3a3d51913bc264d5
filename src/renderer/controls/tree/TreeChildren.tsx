import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { prefersMotion } from '../prefers-motion.ts'

const UNFOLD_TIMING = { duration: 100, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' }

/** The rows below one that is open. They unfold and fold again. */
export function TreeChildren({ children, isExpanded }: { children: ReactNode; isExpanded: boolean }) {
  const [isPresent, setPresent] = useState(isExpanded)
  if (isExpanded && !isPresent) setPresent(true)
  const element = useRef<HTMLDivElement>(null)
  const wasExpanded = useRef(isExpanded)

  useLayoutEffect(() => {
    if (wasExpanded.current === isExpanded) return undefined
    wasExpanded.current = isExpanded
    const rows = element.current
    if (!rows || !prefersMotion()) {
      setPresent(isExpanded)
      return undefined
    }
    const open = { height: `${rows.offsetHeight}px`, opacity: 1, overflow: 'clip' }
    const closed = {
      height: 0,
      marginBottom: 'calc(-1 * var(--task-tree-row-gap))',
      opacity: 0,
      overflow: 'clip',
    }
    const animation = rows.animate(isExpanded ? [closed, open] : [open, closed], {
      ...UNFOLD_TIMING,
      fill: isExpanded ? 'none' : 'forwards',
    })
    animation.finished.then(
      () => setPresent(isExpanded),
      () => undefined,
    )
    return () => animation.cancel()
  }, [isExpanded])

  if (!isPresent) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of rows, not of fields
    <div
      ref={element}
      className="flex shrink-0 flex-col gap-(--task-tree-row-gap)"
      inert={!isExpanded}
      role="group"
    >
      {children}
    </div>
  )
}
