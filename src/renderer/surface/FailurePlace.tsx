import { type ReactNode, useRef } from 'react'
import { useTakesLetters } from '../base/keyboard.ts'
import { cn } from '../controls/cn.ts'

/**
 * Stands in place of what can't be shown, with the way on. Nothing comes here that letters could wait for: it has the
 * keyboard itself, and Tab leads on to its button.
 */
export function FailurePlace({ children, className }: { children: ReactNode; className?: string }) {
  const place = useRef<HTMLDivElement>(null)
  useTakesLetters(true, { element: () => place.current, focus: () => place.current?.focus() })
  return (
    <div
      ref={place}
      role="alert"
      className={cn(
        'flex flex-1 flex-col items-center justify-center gap-3 p-8 text-center outline-none',
        className,
      )}
      tabIndex={-1}
    >
      {children}
    </div>
  )
}
