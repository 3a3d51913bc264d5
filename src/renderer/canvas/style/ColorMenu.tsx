import { type ReactNode, useMemo, useRef, useState } from 'react'
import { type Editor, useContainer, useEditor } from 'tldraw'
import { Popover, PopoverAnchor, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'
import { FloatingToolbarButton } from '../controls.tsx'
import { coveredEdges } from '../covered-edges.ts'

/** Of the panel, with its frame. */
const WIDTH = 266
const GAP = 10

/**
 * What the panel is centred on, right under or over the bar. Over a small shape it would hide the very colour that is being
 * mixed, so it stands beside that where there is room, and else at its swatch.
 */
function panelAnchor(editor: Editor, swatch: DOMRect): DOMRect {
  const shape = editor.getSelectionScreenBounds()
  const view = editor.getViewportScreenBounds()
  const covered = coveredEdges(editor)
  if (!shape || shape.w > 2 * WIDTH) return swatch
  const centred = swatch.x + (swatch.width - WIDTH) / 2
  const [left] = [shape.x - GAP - WIDTH, shape.maxX + GAP]
    .filter(x => x >= view.x + covered.left + GAP && x + WIDTH <= view.maxX - covered.right - GAP)
    .sort((a, b) => Math.abs(a - centred) - Math.abs(b - centred))
  return left === undefined ? swatch : new DOMRect(left, swatch.y, WIDTH, swatch.height)
}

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
  const editor = useEditor()
  const container = useContainer()
  const swatch = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const anchor = useMemo(() => {
    const getBoundingClientRect = () =>
      panelAnchor(editor, swatch.current?.getBoundingClientRect() ?? new DOMRect())
    return { current: { getBoundingClientRect } }
  }, [editor])
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverAnchor virtualRef={anchor} />
      <PopoverTrigger asChild>
        <FloatingToolbarButton ref={swatch} label={label}>
          {icon}
        </FloatingToolbarButton>
      </PopoverTrigger>
      <PopoverContent className="w-auto" collisionBoundary={container} side={side} sideOffset={GAP}>
        {children(() => setIsOpen(false))}
      </PopoverContent>
    </Popover>
  )
}
