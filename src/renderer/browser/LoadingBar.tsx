import { useEffect, useState } from 'react'

const STEP_MS = 40
const FADE_MS = 200
const HIDE_MS = 300

/** Nobody knows how far a page is, but it should be seen that something happens. */
export function LoadingBar({ isLoading }: { isLoading: boolean }) {
  const [percent, setPercent] = useState<number>()

  useEffect(() => {
    if (isLoading) {
      setPercent(15)
      const timer = setInterval(() => setPercent((now = 15) => now + (95 - now) * 0.12), STEP_MS)
      return () => clearInterval(timer)
    }
    setPercent(now => (now === undefined ? undefined : 100))
    const timer = setTimeout(() => setPercent(undefined), HIDE_MS)
    return () => clearTimeout(timer)
  }, [isLoading])

  if (percent === undefined) return null
  return (
    <div aria-hidden className="pointer-events-none absolute inset-x-0 -bottom-px h-0.5 overflow-hidden">
      <div
        className="h-full origin-left bg-primary transition-opacity"
        style={{
          opacity: isLoading ? 1 : 0,
          transform: `scaleX(${percent / 100})`,
          transitionDuration: `${FADE_MS}ms`,
        }}
      />
    </div>
  )
}
