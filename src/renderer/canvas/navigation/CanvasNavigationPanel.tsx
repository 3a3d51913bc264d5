/*
 * A single value, `open`, decides which of the map, the style menu and the zoom menu is shown, so
 * opening one replaces another. The two menus report through nextNavigationPanel, whose updater
 * looks at the current value, while the map's button sets it outright.
 */
import { MapIcon } from 'lucide-react'
import { useEffect, useState } from 'react'
import { FloatingToolbarButton } from '../controls.tsx'
import { CanvasMinimap } from './CanvasMinimap.tsx'
import { CanvasStyleMenu } from './CanvasStyleMenu.tsx'
import { CanvasZoomMenu } from './CanvasZoomMenu.tsx'
import { initialCanvasSidePanel, nextNavigationPanel, rememberMinimap } from './navigation-panel.ts'

/** The bar at the bottom left: what lies where, how near, and on which ground. */
export function CanvasNavigationPanel() {
  const [open, setOpen] = useState(initialCanvasSidePanel)
  // Runs on mount and after each change. With the style or zoom menu open in the map's place,
  // false is written, just as when the map is closed.
  useEffect(() => rememberMinimap(open), [open])
  const isMinimapOpen = open === 'minimap'
  return (
    <div className="canvas-navigation-panel" data-minimap-open={isMinimapOpen}>
      {isMinimapOpen && <CanvasMinimap />}
      <CanvasStyleMenu
        open={open === 'style'}
        onOpenChange={isOpen => setOpen(nextNavigationPanel('style', isOpen))}
      />
      <FloatingToolbarButton
        active={isMinimapOpen}
        label="Toggle minimap"
        onClick={() => setOpen(isMinimapOpen ? undefined : 'minimap')}
      >
        <MapIcon aria-hidden strokeWidth={1.5} />
      </FloatingToolbarButton>
      <span aria-hidden className="mx-1 h-4 w-px bg-border" />
      <CanvasZoomMenu
        open={open === 'zoom'}
        onOpenChange={isOpen => setOpen(nextNavigationPanel('zoom', isOpen))}
      />
    </div>
  )
}
