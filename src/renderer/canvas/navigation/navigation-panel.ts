import { keptValue } from '../../base/kept-value.ts'

/** Of what the bar at the bottom left opens, one is open at a time. */
export type NavigationPanel = 'layers' | 'minimap' | 'style' | 'zoom'

export const CANVAS_ZOOM_PRESETS = [
  { label: 'Zoom to 50%', zoom: 0.5 },
  { label: 'Zoom to 100%', zoom: 1 },
  { label: 'Zoom to 200%', zoom: 2 },
] as const

const isMinimapOpen = keptValue('corvana-minimap-open', stored => stored === true, false)

/** The map is open again in the next canvas that is opened. */
export const initialCanvasSidePanel = (): NavigationPanel | undefined =>
  isMinimapOpen.read() ? 'minimap' : undefined

export function rememberMinimap(open: NavigationPanel | undefined): void {
  isMinimapOpen.write(open === 'minimap')
}

/** A panel that closes leaves alone what has taken its place meanwhile. */
export const nextNavigationPanel =
  (panel: NavigationPanel, open: boolean) =>
  (current: NavigationPanel | undefined): NavigationPanel | undefined => {
    if (open) return panel
    return current === panel ? undefined : current
  }

/** As a whole percentage, with the fraction dropped. */
export const zoomText = (zoom: number): string => `${Math.floor(Number((zoom * 100).toFixed(6)))}%`
