import { createContext, type ReactNode, useContext, useLayoutEffect, useRef, useState } from 'react'
import { Disclosure } from './activity/Disclosure.tsx'
import { formatWorkTime } from './message-text.ts'

/** Whether the transcript follows what is written, or the user reads somewhere else. */
export const FollowContext = createContext<{ readonly isAtBottom: boolean }>({ isAtBottom: true })

export interface MessageTraceProps {
  actionCount: number
  children: ReactNode
  durationMs?: number
  /** The agent has finished before the user's eyes. */
  wasLive: boolean
}

/** How an agent came to its answer, in one line. It doesn't fold away from someone who reads it. */
export function MessageTrace({ actionCount, children, durationMs, wasLive }: MessageTraceProps) {
  const follow = useContext(FollowContext)
  const [isOpen, setOpen] = useState(() => wasLive && !follow.isAtBottom)
  const box = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { bottom, top } = box.current!.getBoundingClientRect()
    if (bottom < 0 || top > window.innerHeight) setOpen(false)
  }, [])
  const summary =
    durationMs === undefined
      ? `${actionCount} ${actionCount === 1 ? 'action' : 'actions'}`
      : `Worked for ${formatWorkTime(durationMs)}`
  return (
    <div ref={box} data-agent-trajectory="true">
      <Disclosure isOpen={isOpen} summary={summary} onOpenChange={setOpen}>
        {children}
      </Disclosure>
    </div>
  )
}
