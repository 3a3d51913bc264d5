import type { ReactNode } from 'react'
import { Button, type ButtonProps } from '../../controls/button.tsx'

export interface ToolbarIconButtonProps extends Omit<ButtonProps, 'size' | 'variant'> {
  icon: ReactNode
  label: string
}

export function ToolbarIconButton({ children, icon, label, title, ...props }: ToolbarIconButtonProps) {
  return (
    <Button aria-label={label} size="icon-lg" title={title ?? label} variant="ghost" {...props}>
      {icon}
      {children}
    </Button>
  )
}
