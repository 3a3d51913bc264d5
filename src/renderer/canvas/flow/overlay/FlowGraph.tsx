import { getBezierPath, type Position } from '@xyflow/react'
import { memo, Suspense, useEffect, useId, useMemo, useRef, useState } from 'react'
import { type Editor, react, type TLShapeId, useEditor, useValue } from 'tldraw'
import { consumeCanvasPointer } from '../../interaction.ts'
import { EdgeArrow, edgePath } from './edge-path.tsx'
import { FlowchartDots, type FlowchartDrop } from './FlowchartDots.tsx'
import { FlowchartShapeMenu } from './FlowchartShapeMenu.tsx'
import { connectionInProgress, edgeEnds, flowchartNodesOf, flowEdgesOf } from './flow-graph.ts'
import { NodeTypePicker } from './NodeTypePicker.tsx'
import '../flow.css'

/** The same list as long as it holds the same: it is read again whenever anything on the canvas moves. */
function useShapeIds(editor: Editor, read: (editor: Editor) => TLShapeId[]): TLShapeId[] {
  const ids = useValue('shape ids', () => read(editor).join(' '), [editor, read])
  return useMemo(() => ids.split(' ').filter(Boolean) as TLShapeId[], [ids])
}

/**
 * Drawn beside the canvas and moved with its camera as a whole. The graph kit's own view would lay out every card again
 * and take pointer and wheel from the canvas: only its paths are used.
 */
export function FlowGraph() {
  const editor = useEditor()
  const pageRef = useRef<HTMLDivElement>(null)
  useEffect(
    () =>
      react('flow camera', () => {
        const { x, y, z } = editor.getCamera()
        pageRef.current!.style.transform = `scale(${z}) translate(${x}px, ${y}px)`
      }),
    [editor],
  )
  const markerId = useId()
  const edges = useShapeIds(editor, flowEdgesOf)
  const flowcharts = useShapeIds(editor, flowchartNodesOf)
  const [drop, setDrop] = useState<FlowchartDrop>()
  return (
    <div className="canvas-flow-overlay light" data-flow-connection-overlay="">
      <div ref={pageRef} className="canvas-flow-overlay__page">
        <svg aria-hidden>
          <defs>
            <EdgeArrow id={markerId} />
          </defs>
          {edges.map(id => (
            <FlowEdge key={id} editor={editor} id={id} markerId={markerId} />
          ))}
          <ConnectionPreview editor={editor} />
        </svg>
        <ConnectionTarget editor={editor} />
        {flowcharts.map(id => (
          <FlowchartDots key={id} editor={editor} id={id} onDrop={setDrop} />
        ))}
      </div>
      <Suspense>
        <NodeTypePicker editor={editor} />
        {drop && <FlowchartShapeMenu drop={drop} editor={editor} onClose={() => setDrop(undefined)} />}
      </Suspense>
    </div>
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
  if (path === undefined) return null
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
          if (event.button !== 0) return
          consumeCanvasPointer(editor, event)
          editor.select(id)
          editor.getContainer().focus({ preventScroll: true })
        }}
      />
    </g>
  )
})

function ConnectionPreview({ editor }: { editor: Editor }) {
  const path = useValue('connection preview', () => {
    const connection = connectionInProgress(editor)
    if (!connection) return undefined
    const { from, side, to } = connection
    const [path] = getBezierPath({
      sourcePosition: side as Position,
      sourceX: from.x,
      sourceY: from.y,
      targetPosition: (side === 'right' ? 'left' : 'right') as Position,
      targetX: to.x,
      targetY: to.y,
    })
    return path
  }, [editor])
  return path && <path className="canvas-flow-preview" d={path} />
}

/** Where the connection would enter. */
function ConnectionTarget({ editor }: { editor: Editor }) {
  const target = useValue('connection target', () => connectionInProgress(editor)?.target, [editor])
  return target && <span className="canvas-flow-target" style={{ left: target.x, top: target.y }} />
}
