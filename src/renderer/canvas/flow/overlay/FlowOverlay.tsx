import { Suspense } from 'react'
import { useEditor, useValue } from 'tldraw'
import { onDemand } from '../../../base/on-demand.ts'
import { shapesAsMade } from '../../page-shapes.ts'
import { isFlowConnectable } from '../flow-handles.ts'

const FlowGraph = onDemand(() => import('./FlowGraph.tsx').then(({ FlowGraph }) => FlowGraph))

/** The lines between cards. Nothing of it is loaded for a canvas without any. */
export function FlowOverlay() {
  const editor = useEditor()
  const hasNodes = useValue('has flow nodes', () => shapesAsMade(editor).some(isFlowConnectable), [editor])
  if (!hasNodes) return null
  // Without a boundary of its own the canvas would be put away while this is loaded.
  return (
    <Suspense>
      <FlowGraph />
    </Suspense>
  )
}
