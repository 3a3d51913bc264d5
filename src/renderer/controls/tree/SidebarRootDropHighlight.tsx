import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

/** Lies over a whole section while something would land in it, but in none of its rows. */
export function SidebarRootDropHighlight({
  variant = 'outline',
  ...props
}: Omit<ComponentProps<'div'>, 'className'> & { variant?: 'fill' | 'outline' }) {
  return (
    <div
      aria-hidden="true"
      className={cn(
        'pointer-events-none absolute inset-0 z-10 rounded-lg',
        variant === 'fill'
          ? 'bg-black/5 dark:bg-white/8'
          : 'border border-blue-500 border-dashed bg-blue-500/5 ring-1 ring-blue-500/10 ring-inset',
      )}
      data-sidebar-tree-drop-target="root"
      {...props}
    />
  )
}
