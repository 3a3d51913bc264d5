/*
 * Draws everything that joins nodes above the canvas. One page layer takes the camera's transform,
 * so previews, targets and flowchart dots place themselves in page coordinates. The menus stay
 * outside that layer, because PlacedMenu turns its page point into viewport coordinates itself.
 * Connections pulled out of cards are read from the editor, while a flowchart line let go over
 * empty canvas arrives through onDrop, is held in local state and opens the shape menu until that
 * closes.
 */
import { getBezierPath, type Position } from '@xyflow/react'
import { Suspense, useEffect, useRef, useState } from 'react'
import { type Editor, react, useEditor, useValue } from 'tldraw'
import { FlowchartDots, type FlowchartDrop } from './FlowchartDots.tsx'
import { FlowchartShapeMenu } from './FlowchartShapeMenu.tsx'
import { connectionInProgress, flowchartNodesOf } from './flow-graph.ts'
import { NodeTypePicker } from './NodeTypePicker.tsx'
import { useShapeIds } from './use-shape-ids.ts'
import '../flow.css'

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
        // The style is written straight to the element, so a camera move renders no component
        // again. The scale also covers the translation, which is why x and y need no factor: with
        // z 2 and x 10, page x 5 lands at (5 + 10) * 2 = 30.
        const { x, y, z } = editor.getCamera()
        pageRef.current!.style.transform = `scale(${z}) translate(${x}px, ${y}px)`
      }),
    [editor],
  )
  const flowcharts = useShapeIds(editor, flowchartNodesOf)
  const [drop, setDrop] = useState<FlowchartDrop>()
  return (
    <div className="canvas-flow-overlay light" data-flow-connection-overlay="">
      <div ref={pageRef} className="canvas-flow-overlay__page">
        <svg aria-hidden>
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

function ConnectionPreview({ editor }: { editor: Editor }) {
  const path = useValue('connection preview', () => {
    const connection = connectionInProgress(editor)
    if (!connection) return undefined
    const { from, side, to } = connection
    // The free end faces the side that the line left from: pulled out on the right, the curve
    // arrives as if entering on a left side.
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
