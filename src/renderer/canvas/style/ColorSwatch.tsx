import type { ReactNode } from 'react'
import { cn } from '../../controls/cn.ts'

/** Shows any CSS background over a chequered ground, which shines through what is transparent. */
export function Swatch({
  background,
  children,
  className,
  opacity,
}: {
  background: string
  children?: ReactNode
  className?: string
  opacity?: number
}) {
  return (
    <span className={cn('canvas-swatch canvas-checkered', className)}>
      <span style={{ background, opacity }} />
      {children}
    </span>
  )
}

export interface SwatchButtonProps {
  /** What it looks like. */
  background: string
  isActive: boolean
  label: string
  onChoose: () => void
}

/** Chooses on the press, so that a quick hand loses nothing. */
export function SwatchButton({ background, isActive, label, onChoose }: SwatchButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={isActive}
      className="canvas-swatch-button focus-ring"
      title={label}
      onClick={event => {
        // The keyboard presses without a pointer.
        if (event.detail === 0) onChoose()
      }}
      onPointerDown={event => {
        if (event.button !== 0) return
        event.preventDefault()
        onChoose()
      }}
    >
      <Swatch background={background} />
    </button>
  )
}
