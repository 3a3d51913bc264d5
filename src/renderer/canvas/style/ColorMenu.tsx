/*
 * Opens a popover from a toolbar button and keeps in its own state whether it is open. The
 * editor's container serves as the boundary for placing the popover.
 */
import { type ReactNode, useState } from 'react'
import { useContainer } from 'tldraw'
import { Popover, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import { FloatingToolbarButton } from '../controls.tsx'

/** A swatch in the bar that opens its colours. */
export function ColorMenu({
  children,
  icon,
  label,
  side,
}: {
  /**
   * Called with a function that closes the popover, so that the content can close it after a
   * choice.
   */
  children: (close: () => void) => ReactNode
  icon: ReactNode
  label: string
  side: 'bottom' | 'top'
}) {
  const container = useContainer()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <FloatingToolbarButton label={label}>{icon}</FloatingToolbarButton>
      </PopoverTrigger>
      <PopoverContent className="w-auto" collisionBoundary={container} side={side} sideOffset={10}>
        {children(() => setIsOpen(false))}
      </PopoverContent>
    </Popover>
  )
}
