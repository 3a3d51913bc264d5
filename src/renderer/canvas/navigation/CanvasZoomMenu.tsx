/*
 * Shows the zoom level on a button and opens a menu that steps the zoom, fits all shapes or sets a
 * preset. Every item moves the editor's camera with the same animation, and the button follows
 * because its text is derived from that camera.
 */
import { useEditor, useValue } from 'tldraw'
import { Button } from '../../controls/button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { CANVAS_ZOOM_PRESETS, zoomText } from './navigation-panel.ts'

interface MenuProps {
  onOpenChange: (open: boolean) => void
  open: boolean
}

/** Whoever zooms step by step wants to go on. */
const preventMenuSelectDefault = (event: Event) => event.preventDefault()

export function CanvasZoomMenu({ onOpenChange, open }: MenuProps) {
  const editor = useEditor()
  // Deriving the text and not the number spares renders while the percentage stays the same: 1.004
  // and 1.009 both give 100%.
  const zoom = useValue('zoom', () => zoomText(editor.getZoomLevel()), [editor])
  const options = { animation: { duration: editor.options.animationMediumMs } }
  return (
    <DropdownMenu modal={false} open={open} onOpenChange={onOpenChange}>
      <DropdownMenuTrigger asChild>
        <Button aria-label={`Zoom ${zoom}`} className="w-12 px-0 tabular-nums" variant="ghost">
          {zoom}
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" side="top" sideOffset={8}>
        <DropdownMenuItem
          onSelect={event => {
            preventMenuSelectDefault(event)
            // Zooming around the middle of the view keeps what is there in place.
            editor.zoomIn(editor.getViewportScreenCenter(), options)
          }}
        >
          Zoom in
        </DropdownMenuItem>
        <DropdownMenuItem
          onSelect={event => {
            preventMenuSelectDefault(event)
            editor.zoomOut(editor.getViewportScreenCenter(), options)
          }}
        >
          Zoom out
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => editor.zoomToFit(options)}>
          Show all canvas elements
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        {CANVAS_ZOOM_PRESETS.map(preset => (
          <DropdownMenuItem
            key={preset.label}
            onSelect={() => {
              // The camera's x and y are offsets in page units, so keeping them holds the top left
              // corner of the view and not its middle: with x at -100, page x 100 stays at the
              // left edge at 50% as at 200%.
              const { x, y } = editor.getCamera()
              editor.setCamera({ x, y, z: preset.zoom }, options)
            }}
          >
            {preset.label}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
