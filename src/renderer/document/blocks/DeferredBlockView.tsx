import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { whenNear } from './near-view.ts'

interface DeferredBlockViewProps {
  children: ReactNode
  className?: string
  /** The room that it keeps, in pixels. */
  minHeight?: number
  onMount?: () => void
  placeholder?: ReactNode
}

/** Draws what is costly once its block comes near the view, and keeps it from then on. */
export function DeferredBlockView({
  children,
  className,
  minHeight = 48,
  onMount,
  placeholder,
}: DeferredBlockViewProps) {
  const [isMounted, setMounted] = useState(typeof IntersectionObserver === 'undefined')
  const frame = useRef<HTMLDivElement>(null)
  useEffect(() => (isMounted ? undefined : whenNear(frame.current!, () => setMounted(true))), [isMounted])
  const tell = useEffectEvent(() => onMount?.())
  useEffect(() => {
    if (isMounted) tell()
  }, [isMounted])
  return (
    <div ref={frame} className={className} data-node-view-hydrated={isMounted} style={{ minHeight }}>
      {isMounted ? children : placeholder}
    </div>
  )
}
