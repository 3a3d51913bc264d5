import { useEffect } from 'react'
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

/** For a panel at one side of the canvas, while it is there. */
export function useCoveredEdge(side: keyof CoveredEdges, width: number): void {
  const editor = useEditor()
  useEffect(() => {
    const cover = (pixels: number) => {
      edgesOf(editor).update(now => ({ ...now, [side]: pixels }))
      // For what the kit lays out itself.
      editor.getContainer().style.setProperty(`--canvas-covered-${side}`, `${pixels}px`)
    }
    cover(width)
    return () => cover(0)
  }, [editor, side, width])
}
