import { type CSSProperties, type ReactNode, useState } from 'react'
import { cn } from '../controls/cn.ts'

/** 1 goes on, and the new screen comes in from the right; -1 goes back. */
export type Direction = 1 | -1

interface SlidingScreensProps<Name extends string> {
  className?: string
  direction: Direction
  name: Name
  render: (name: Name) => ReactNode
}

/** One screen at a time. The one before slides out under the next, and can't be reached any more. */
export function SlidingScreens<Name extends string>({
  className,
  direction,
  name,
  render,
}: SlidingScreensProps<Name>) {
  const [{ leaving, shown }, setScreens] = useState<{ leaving?: Name; shown: Name }>({ shown: name })
  if (shown !== name) setScreens({ leaving: shown, shown: name })
  const directionName = direction === 1 ? 'forward' : 'backward'
  return (
    <div
      className={cn('relative', className)}
      style={{ '--onboarding-direction': direction } as CSSProperties}
    >
      {leaving !== undefined && (
        <div
          key={leaving}
          className="onboarding-screen-out absolute inset-0"
          data-onboarding-screen={leaving}
          data-transition-direction={directionName}
          inert
          onAnimationEnd={event => {
            // What moves inside the screen ends here, too.
            if (event.target === event.currentTarget) setScreens({ shown })
          }}
        >
          {render(leaving)}
        </div>
      )}
      <div
        key={shown}
        className={cn('h-full', leaving !== undefined && 'onboarding-screen-in')}
        data-onboarding-screen={shown}
        data-transition-direction={directionName}
      >
        {render(shown)}
      </div>
    </div>
  )
}
