import { useCallback } from 'react'
import { type Atom, atom, type Editor, useEditor } from 'tldraw'

interface CoveredEdges {
  left: number
  right: number
}

const edges = new WeakMap<Editor, Atom<CoveredEdges>>()

function edgesOf(editor: Editor): Atom<CoveredEdges> {
  const known = edges.get(editor)
  if (known) return known
  const created = atom('covered edges', { left: 0, right: 0 })
  edges.set(editor, created)
  return created
}

/** How much of the view panels cover, in pixels. What floats over the drawing keeps to what is left. */
export const coveredEdges = (editor: Editor): CoveredEdges => edgesOf(editor).get()

/** The ref of a panel at one side of the canvas. On a narrow canvas it may be narrower, or give way to another one. */
export function useCoveredEdge(side: keyof CoveredEdges): (panel: HTMLElement) => () => void {
  const editor = useEditor()
  return useCallback(
    panel => {
      const cover = (pixels: number) => {
        edgesOf(editor).update(now => (now[side] === pixels ? now : { ...now, [side]: pixels }))
        // For what the kit lays out itself.
        editor.getContainer().style.setProperty(`--canvas-covered-${side}`, `${pixels}px`)
      }
      const observer = new ResizeObserver(() => cover(panel.offsetWidth))
      observer.observe(panel)
      cover(panel.offsetWidth)
      return () => {
        observer.disconnect()
        cover(0)
      }
    },
    [editor, side],
  )
}
