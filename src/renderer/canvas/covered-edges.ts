import { useCallback } from 'react'
import { type Atom, atom, type Editor, useEditor } from 'tldraw'

interface CoveredEdges {
  bottom: number
  left: number
  right: number
}

/** Between a bar and the tools. */
const GAP = 8

const edges = new WeakMap<Editor, Atom<CoveredEdges>>()

function edgesOf(editor: Editor): Atom<CoveredEdges> {
  const known = edges.get(editor)
  if (known) return known
  const created = atom('covered edges', { bottom: 0, left: 0, right: 0 })
  edges.set(editor, created)
  return created
}

/** How much of the view panels cover, in pixels. What floats over the drawing keeps to what is left. */
export const coveredEdges = (editor: Editor): CoveredEdges => edgesOf(editor).get()

/**
 * Where the lower edge of a bar may stand that belongs at `y`, in pixels of the canvas's box: not under the tools, as long
 * as what it belongs to is in view.
 */
export function aboveTools(editor: Editor, y: number): number {
  const { h } = editor.getViewportScreenBounds()
  return y < h ? Math.min(y, h - coveredEdges(editor).bottom - GAP) : y
}

/** The ref of a panel at one side of the canvas. On a narrow canvas it may be narrower, or give way to another one. */
export function useCoveredEdge(side: keyof CoveredEdges): (panel: HTMLElement) => () => void {
  const editor = useEditor()
  return useCallback(
    panel => {
      const size = () => (side === 'bottom' ? panel.offsetHeight : panel.offsetWidth)
      const cover = (pixels: number) => {
        edgesOf(editor).update(now => (now[side] === pixels ? now : { ...now, [side]: pixels }))
        // For what the kit lays out itself.
        editor.getContainer().style.setProperty(`--canvas-covered-${side}`, `${pixels}px`)
      }
      const observer = new ResizeObserver(() => cover(size()))
      observer.observe(panel)
      cover(size())
      return () => {
        observer.disconnect()
        cover(0)
      }
    },
    [editor, side],
  )
}
