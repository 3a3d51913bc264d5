export interface ToolbarPlace {
  left: number
  top: number
  /** Else `top` is the toolbar's lower edge. */
  isBelow: boolean
}

/** The middle of the toolbar keeps this far from the window's sides. */
const EDGE_PX = 90
/** A selection nearer to the window's top has no room above it. */
const FLIP_PX = 52
const GAP_PX = 8

/** Above the middle of a selection, wholly inside the window. */
export function toolbarPlace(selection: Range, content: Element, windowWidth: number): ToolbarPlace {
  const selected = selection.getBoundingClientRect()
  const box = selected.width > 0 || selected.height > 0 ? selected : content.getBoundingClientRect()
  const isBelow = box.top < FLIP_PX
  return {
    left: Math.max(EDGE_PX, Math.min(windowWidth - EDGE_PX, box.left + box.width / 2)),
    top: isBelow ? box.bottom + GAP_PX : box.top - GAP_PX,
    isBelow,
  }
}
