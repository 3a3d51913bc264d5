/*
 * Turns the ends of an edge into path data, straight between two flowchart nodes and stepped
 * otherwise, and supplies the arrowhead as a marker.
 */
import { getSmoothStepPath, getStraightPath, type Position } from '@xyflow/react'
import type { EdgeEnds } from './flow-graph.ts'

/** The line between two nodes, for a `path`. */
export function edgePath({ isStraight, source, target }: EdgeEnds): string {
  const ends = {
    sourceX: source.point.x,
    sourceY: source.point.y,
    targetX: target.point.x,
    targetY: target.point.y,
  }
  const [path] = isStraight
    ? getStraightPath(ends)
    : getSmoothStepPath({
        ...ends,
        sourcePosition: source.side as Position,
        targetPosition: target.side as Position,
      })
  return path
}

/**
 * The 10 unit box is drawn 12 wide, so the tip at 10 reaches 1.2 beyond the path's end, which sits
 * at 9. The size doesn't grow with the stroke width, and the fill takes the colour of the line
 * that uses the marker.
 */
export function EdgeArrow({ id }: { id: string }) {
  return (
    <marker
      id={id}
      markerHeight="12"
      markerUnits="userSpaceOnUse"
      markerWidth="12"
      orient="auto-start-reverse"
      refX="9"
      refY="5"
      viewBox="0 0 10 10"
    >
      <path d="M0 0 L10 5 L0 10 Z" fill="context-stroke" />
    </marker>
  )
}
