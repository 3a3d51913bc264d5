import { type ReactNode, useRef, useState } from 'react'
import { useContainer } from 'tldraw'
import { Popover, PopoverAnchor, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import { FloatingToolbarButton } from '../controls.tsx'
import { MENU_GAP, useAnchorBesideShape } from './beside-shape.ts'

/** Of the picker, with its frame. */
const WIDTH = 266

/** A swatch in the bar that opens its colours. */
export function ColorMenu({
  children,
  icon,
  label,
  side,
}: {
  children: (close: () => void) => ReactNode
  icon: ReactNode
  label: string
  side: 'bottom' | 'top'
}) {
  const container = useContainer()
  const swatch = useRef<HTMLButtonElement>(null)
  const anchor = useAnchorBesideShape(swatch, WIDTH)
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverAnchor virtualRef={anchor} />
      <PopoverTrigger asChild>
        <FloatingToolbarButton ref={swatch} label={label}>
          {icon}
        </FloatingToolbarButton>
      </PopoverTrigger>
      <PopoverContent className="w-auto" collisionBoundary={container} side={side} sideOffset={MENU_GAP}>
        {children(() => setIsOpen(false))}
      </PopoverContent>
    </Popover>
  )
}
