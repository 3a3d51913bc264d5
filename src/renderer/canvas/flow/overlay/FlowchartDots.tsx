/*
 * Puts a dot on each side of a flowchart node and lets a line be pulled out of the right and
 * bottom ones. Pointer down stores the line, moves update its end, and release clears it, then
 * either joins the node that flowchartTarget finds or hands the point to onDrop. Positions are
 * page coordinates throughout, so the parent element has to apply the camera.
 */
import { type PointerEvent, useState } from 'react'
import { type Editor, type TLShapeId, useValue, type VecLike } from 'tldraw'
import { consumeCanvasPointer } from '../../interaction.ts'
import { createFlowEdge } from '../flow-edges.ts'
import { flowchartTarget, type Side, sidePoint } from './flow-graph.ts'

/** A line that was pulled out of a flowchart's node and let go over empty canvas. */
export interface FlowchartDrop {
  pagePoint: VecLike
  source: TLShapeId
}

interface FlowchartDotsProps {
  editor: Editor
  id: TLShapeId
  onDrop: (drop: FlowchartDrop) => void
}

/** Lines begin on the right and at the bottom, and end on the left and at the top. */
const SIDES: readonly Side[] = ['top', 'right', 'bottom', 'left']
const STARTS: ReadonlySet<Side> = new Set<Side>(['bottom', 'right'])

export function FlowchartDots({ editor, id, onDrop }: FlowchartDotsProps) {
  // Stays undefined for a hidden shape or one without bounds, and then no dots are drawn.
  const bounds = useValue(
    'bounds',
    () => (editor.isShapeHidden(id) ? undefined : editor.getShapePageBounds(id)),
    [editor, id],
  )
  const [line, setLine] = useState<{ side: Side; to: VecLike }>()
  if (!bounds) return null

  const pagePointOf = ({ clientX: x, clientY: y }: PointerEvent) => editor.screenToPage({ x, y })
  const begin = (side: Side) => (event: PointerEvent<HTMLElement>) => {
    // Consumed before the checks, so that a press on the top or left dot, or with another button,
    // is consumed too although it begins no line.
    consumeCanvasPointer(editor, event)
    if (event.button !== 0 || !STARTS.has(side)) return
    // Without the capture, moves and the release would go to whatever lies under the pointer as
    // soon as it leaves the small dot.
    event.currentTarget.setPointerCapture(event.pointerId)
    setLine({ side, to: pagePointOf(event) })
  }
  const end = (event: PointerEvent) => {
    consumeCanvasPointer(editor, event)
    if (!line) return
    // Only the next render sees this: `line` below is still the value of this render, and its side
    // is needed for the edge.
    setLine(undefined)
    // Read afresh, since the node can be gone by the time the line is let go.
    const source = editor.getShape(id)
    const pagePoint = pagePointOf(event)
    // A mere press pulls nothing.
    if (!source || bounds.containsPoint(pagePoint)) return
    const target = flowchartTarget(editor, id, pagePoint)
    if (!target) {
      onDrop({ pagePoint, source: id })
      return
    }
    // Undo takes back the new edge by itself, not together with earlier changes.
    editor.markHistoryStoppingPoint('join flowchart nodes')
    createFlowEdge(editor, source, target.shape, line.side, target.side)
  }
  const from = line && sidePoint(bounds, line.side)
  return (
    <>
      {line && from && (
        <svg aria-hidden>
          <path className="canvas-flow-preview" d={`M${from.x} ${from.y} L${line.to.x} ${line.to.y}`} />
        </svg>
      )}
      {SIDES.map(side => {
        const { x, y } = sidePoint(bounds, side)
        return (
          <span
            key={side}
            className="canvas-flowchart-dot"
            data-flowchart-side={side}
            style={{ left: x, top: y }}
            onPointerCancel={() => setLine(undefined)}
            onPointerDown={begin(side)}
            onPointerMove={event => line && setLine({ side: line.side, to: pagePointOf(event) })}
            onPointerUp={end}
          />
        )
      })}
    </>
  )
}
