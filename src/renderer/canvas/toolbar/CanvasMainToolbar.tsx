/*
 * Lays out the main toolbar at the bottom of the canvas: four category menus, with the plain frame
 * and text tools standing before the last.
 */
import { DefaultToolbar, ToolbarItem } from 'tldraw'
import { useCoveredEdge } from '../covered-edges.ts'
import { ToolbarCategoryMenu } from './ToolbarCategoryMenu.tsx'
import { CANVAS_TOOLBAR_CATEGORIES } from './toolbar-categories.ts'

/**
 * Each category is spread as the props of its menu, so its tools are changed there and not here.
 */
const { add, mark, pointer, shapes } = CANVAS_TOOLBAR_CATEGORIES

/** Six entries, which always fit: nothing moves into an overflow menu. */
export function CanvasMainToolbar() {
  const coverEdge = useCoveredEdge('bottom')
  return (
    <footer ref={coverEdge} className="canvas-main-toolbar">
      <DefaultToolbar maxItems={10} maxSizePx={560} minItems={10} minSizePx={520}>
        <ToolbarCategoryMenu {...pointer} />
        <ToolbarCategoryMenu {...mark} />
        <ToolbarCategoryMenu {...shapes} />
        <ToolbarItem tool="frame" />
        <ToolbarItem tool="text" />
        <ToolbarCategoryMenu {...add} />
      </DefaultToolbar>
    </footer>
  )
}
