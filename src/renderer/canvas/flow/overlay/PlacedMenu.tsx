import type { ReactNode } from 'react'
import { type Editor, useValue, type VecLike } from 'tldraw'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '../../../controls/dropdown-menu.tsx'
import { keptFromCanvas } from '../../content/index.ts'

interface PlacedMenuProps {
  children: ReactNode
  editor: Editor
  label: string
  onClose: () => void
  pagePoint: VecLike
}

/** A menu at a point of the drawing, open from the start. */
export function PlacedMenu({ children, editor, label, onClose, pagePoint }: PlacedMenuProps) {
  const { x, y } = useValue('menu place', () => editor.pageToViewport(pagePoint), [editor, pagePoint])
  return (
    <div {...keptFromCanvas(editor)}>
      <DropdownMenu modal={false} open onOpenChange={open => !open && onClose()}>
        <DropdownMenuTrigger asChild>
          <button
            type="button"
            aria-label={label}
            className="canvas-flow-anchor"
            style={{ left: x, top: y }}
            tabIndex={-1}
          />
        </DropdownMenuTrigger>
        <DropdownMenuContent
          align="start"
          aria-label={label}
          className="max-w-64"
          side="right"
          // The canvas would let go of what is selected.
          onEscapeKeyDown={event => editor.markEventAsHandled(event)}
          // The canvas has the keyboard afterwards, and not the button that nobody sees.
          onCloseAutoFocus={event => event.preventDefault()}
        >
          {children}
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  )
}
