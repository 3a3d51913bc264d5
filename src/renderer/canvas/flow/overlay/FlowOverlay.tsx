import { type ComponentType, Suspense } from 'react'
import { useEditor, useValue } from 'tldraw'
import { onDemand } from '../../../base/on-demand.ts'
import { shapesAsMade } from '../../page-shapes.ts'
import { isFlowConnectable } from '../flow-handles.ts'

const FlowEdges = onDemand(() => import('./FlowEdges.tsx').then(({ FlowEdges }) => FlowEdges))
const FlowGraph = onDemand(() => import('./FlowGraph.tsx').then(({ FlowGraph }) => FlowGraph))

/** Nothing of it is loaded for a canvas without any cards. */
function drawnBesideCards(Component: ComponentType) {
  return function BesideCards() {
    const editor = useEditor()
    const hasNodes = useValue('has flow nodes', () => shapesAsMade(editor).some(isFlowConnectable), [editor])
    if (!hasNodes) return null
    // Without a boundary of its own the canvas would be put away while this is loaded.
    return (
      <Suspense>
        <Component />
      </Suspense>
    )
  }
}

/** The lines between cards, below everything that is drawn: none runs across what a card says. */
export const FlowLines = drawnBesideCards(FlowEdges)

/** What one joins cards with, above them. */
export const FlowOverlay = drawnBesideCards(FlowGraph)
