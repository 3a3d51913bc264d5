import type { ReactNode } from 'react'
import { cn } from '../controls/cn.ts'

export interface SurfaceSlotProps {
  children: ReactNode
  isActive: boolean
  /** Keeps the size while hidden: a canvas that shrinks to nothing loses its camera. */
  keepLayout?: boolean
}

/** Keeps a surface as it was left while another one is shown. */
export function SurfaceSlot({ children, isActive, keepLayout = false }: SurfaceSlotProps) {
  return (
    <section
      aria-hidden={!isActive}
      className={cn(
        'flex min-h-0 min-w-0 flex-1 flex-col',
        !isActive && (keepLayout ? 'pointer-events-none invisible absolute inset-0 opacity-0' : 'hidden'),
      )}
      data-keyboard-area
      inert={!isActive}
    >
      {children}
    </section>
  )
}
