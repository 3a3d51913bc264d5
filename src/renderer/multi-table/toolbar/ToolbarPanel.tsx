import { PlusIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { Popover, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'

export interface ToolbarPanelProps {
  /** Opens and closes the panel. */
  button: ReactNode
  children: ReactNode
  className: string
  label: string
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** A panel of the toolbar. Its keys stay in it: Escape closes the panel and leaves the table's selection alone. */
export function ToolbarPanel({ button, children, className, label, onOpenChange, open }: ToolbarPanelProps) {
  return (
    <Popover open={open} onOpenChange={onOpenChange}>
      <PopoverTrigger asChild>{button}</PopoverTrigger>
      <PopoverContent
        align="end"
        aria-label={label}
        className={cn('flex flex-col gap-2', className)}
        onKeyDown={event => event.stopPropagation()}
      >
        {children}
      </PopoverContent>
    </Popover>
  )
}

export interface PanelHeadingProps {
  canClear: boolean
  children: string
  /** Empties what the panel lists. */
  onClear: () => void
}

export function PanelHeading({ canClear, children, onClear }: PanelHeadingProps) {
  return (
    <div className="flex items-center justify-between">
      <h2 className="font-medium">{children}</h2>
      <Button disabled={!canClear} size="sm" variant="ghost" onClick={onClear}>
        Clear
      </Button>
    </div>
  )
}

/** Stands where the list will be. */
export function EmptyPanelNote({ children }: { children: string }) {
  return (
    <p className="rounded-md border border-dashed px-3 py-4 text-center text-muted-foreground text-xs">
      {children}
    </p>
  )
}

export function AddConditionButton({ disabled, onClick }: { disabled: boolean; onClick: () => void }) {
  return (
    <Button className="w-full border-dashed" disabled={disabled} variant="outline" onClick={onClick}>
      <PlusIcon />
      Add condition
    </Button>
  )
}
