/*
 * Draws the flow's edges as lines in one svg, with a shared arrowhead. Their paths are worked out
 * from the ends that edgeEnds finds, not from a stored line. FlowEdges deals only in ids, while
 * each FlowEdge follows its own path and selection, so a change redraws the lines it concerns.
 */
import { memo, useId } from 'react'
import { type Editor, type TLShapeId, useEditor, useValue } from 'tldraw'
import { leaveEditedShape } from '../../content/index.ts'
import { consumeCanvasPointer } from '../../interaction.ts'
import { EdgeArrow, edgePath } from './edge-path.tsx'
import { edgeEnds, flowEdgesOf } from './flow-graph.ts'
import { useShapeIds } from './use-shape-ids.ts'
import '../flow.css'

/** They lie in the kit's layer of shapes, which moves with the camera. */
export function FlowEdges() {
  const editor = useEditor()
  // Markers are found by id in the whole document, so each drawing needs its own.
  const markerId = useId()
  const edges = useShapeIds(editor, flowEdgesOf)
  return (
    <svg aria-hidden className="canvas-flow-edges light">
      <defs>
        <EdgeArrow id={markerId} />
      </defs>
      {edges.map(id => (
        <FlowEdge key={id} editor={editor} id={id} markerId={markerId} />
      ))}
    </svg>
  )
}

const FlowEdge = memo(function FlowEdge({
  editor,
  id,
  markerId,
}: {
  editor: Editor
  id: TLShapeId
  markerId: string
}) {
  const path = useValue('flow edge path', () => {
    const ends = edgeEnds(editor, id)
    return ends && edgePath(ends)
  }, [editor, id])
  const isSelected = useValue('is selected', () => editor.getSelectedShapeIds().includes(id), [editor, id])
  // An edge whose ends can't be found isn't drawn.
  if (path === undefined) return null
  // The same path twice: the first is seen, the second takes the pointer.
  return (
    <g data-flow-edge={id}>
      <path
        className="canvas-flow-edge"
        d={path}
        data-selected={isSelected || undefined}
        markerEnd={`url(#${markerId})`}
      />
      <path
        className="canvas-flow-edge__hit"
        d={path}
        onPointerDown={event => {
          // Other buttons are left to the canvas.
          if (event.button !== 0) return
          consumeCanvasPointer(editor, event)
          leaveEditedShape(editor)
          editor.select(id)
          // Lets the editor's keys work on the edge just selected, without the page scrolling to
          // the container.
          editor.getContainer().focus({ preventScroll: true })
        }}
      />
    </g>
  )
})
