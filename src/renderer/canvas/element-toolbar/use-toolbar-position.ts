import { type RefObject, useLayoutEffect } from 'react'
import { type Editor, react, useEditor, useValue } from 'tldraw'
import { aboveTools, coveredEdges } from '../covered-edges.ts'

export type ToolbarSide = 'bottom' | 'top'

const GAP = 12
const BAR_HEIGHT = 36
const EDGE = 8
/** Narrower it would be a column. */
const LEAST_WIDTH = 200
/** Stands above the frame, and can be pressed. */
const FRAME_NAME_HEIGHT = 24

interface ToolbarPosition {
  left: number
  side: ToolbarSide
  top: number
}

/** Above the selected shape, or below it where there is no room. In pixels of the canvas's box. */
export function floatingToolbarPosition(editor: Editor): ToolbarPosition | null {
  const bounds = editor.getSelectionPageBounds()
  if (!bounds) return null
  const above = editor.pageToViewport({ x: bounds.midX, y: bounds.minY })
  const gap = GAP + (editor.getOnlySelectedShape()?.type === 'frame' ? FRAME_NAME_HEIGHT : 0)
  if (above.y - gap - BAR_HEIGHT >= 0) return { left: above.x, side: 'top', top: above.y - gap }
  const below = editor.pageToViewport({ x: bounds.midX, y: bounds.maxY })
  return { left: below.x, side: 'bottom', top: below.y + GAP }
}

export function useToolbarSide(): ToolbarSide {
  const editor = useEditor()
  return useValue('toolbar side', () => floatingToolbarPosition(editor)?.side ?? 'top', [editor])
}

/**
 * Keeps the bar at its shape without drawing it anew while the canvas moves. While `isHeld` answers true it stays where it
 * is.
 */
export function useToolbarPosition(ref: RefObject<HTMLElement | null>, isHeld: () => boolean): void {
  const editor = useEditor()
  useLayoutEffect(() => {
    const bar = ref.current
    if (!bar) return
    // Asking the page for it at every step of a moving canvas would hold it up.
    let { offsetHeight: height, offsetWidth: width } = bar
    const place = () => {
      const position = floatingToolbarPosition(editor)
      if (!position || (isHeld() && bar.style.transform)) return
      const { h, w } = editor.getViewportScreenBounds()
      const covered = coveredEdges(editor)
      const top =
        position.side === 'top' ? Math.max(0, aboveTools(editor, position.top) - height) : position.top
      // A shape may reach over the whole view, or stand at its side: the bar stays in sight as long as the shape does.
      const isBelowView = position.side === 'bottom' && top + height > h - covered.bottom
      // In a narrow place it has several lines.
      const room = w - covered.left - covered.right - 2 * EDGE
      bar.style.maxWidth = `${Math.max(room, LEAST_WIDTH)}px`
      const last = w - covered.right - width - EDGE
      const left = Math.max(covered.left + EDGE, Math.min(position.left - width / 2, last))
      bar.style.transform = `translate(${Math.round(left)}px, ${Math.round(isBelowView ? EDGE : top)}px)`
    }
    const stop = react('toolbar position', place)
    const observer = new ResizeObserver(() => {
      height = bar.offsetHeight
      width = bar.offsetWidth
      place()
    })
    observer.observe(bar)
    return () => {
      stop()
      observer.disconnect()
    }
  }, [editor, isHeld, ref])
}
