import type { ReactElement } from 'react'
import { BaseBoxShapeUtil, type Geometry2d, Rectangle2d, type TLShapeId } from 'tldraw'
import { defaultShapeProps } from '../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS } from '../../../shared/canvas/shape-props.ts'
import type { FlowEdgeShape } from './flow-edges.ts'
import { type EdgeEnds, edgeEnds } from './overlay/flow-graph.ts'

/** Its line is drawn over the canvas, and is pressed there: here it is a point that nobody hits. */
class EdgePoint extends Rectangle2d {
  override hitTestPoint(): boolean {
    return false
  }

  override hitTestLineSegment(): boolean {
    return false
  }

  override distanceToPoint(): number {
    return Number.POSITIVE_INFINITY
  }
}

/** That two nodes are joined. `FlowEdges` draws it. */
export class FlowEdgeShapeUtil extends BaseBoxShapeUtil<FlowEdgeShape> {
  static override type = 'flow-edge' as const
  static override props = CANVAS_SHAPE_PROPS['flow-edge']

  override getDefaultProps(): FlowEdgeShape['props'] {
    return defaultShapeProps('flow-edge')
  }

  /** It lies at 0, 0 for ever. Measured there, a drawing far away would reach back to that point. */
  override getGeometry(shape: FlowEdgeShape): Geometry2d {
    const source = this.editor.getShapePageBounds(shape.props.source as TLShapeId)
    const { x, y } = source ? this.editor.getPointInShapeSpace(shape, source.center) : { x: 0, y: 0 }
    return new EdgePoint({ height: 1, isFilled: false, width: 1, x, y })
  }

  override canEdit(): boolean {
    return false
  }

  override canResize(): boolean {
    return false
  }

  override canBind({ bindingType }: { bindingType: string }): boolean {
    return bindingType === 'flow-edge'
  }

  override hideSelectionBoundsBg(): boolean {
    return true
  }

  override hideSelectionBoundsFg(): boolean {
    return true
  }

  override hideInMinimap(): boolean {
    return true
  }

  /** For pictures of the canvas, which the overlay is no part of. */
  override async toSvg(shape: FlowEdgeShape): Promise<ReactElement | null> {
    const ends = edgeEnds(this.editor, shape.id)
    if (!ends) return null
    const { EdgeArrow, edgePath } = await import('./overlay/edge-path.tsx')
    const here = <End extends EdgeEnds['source']>(end: End): End => ({
      ...end,
      point: this.editor.getPointInShapeSpace(shape, end.point),
    })
    const arrowId = `arrow-${shape.id.replace(/[^\w-]/g, '_')}`
    return (
      <g>
        <EdgeArrow id={arrowId} />
        <path
          d={edgePath({ ...ends, source: here(ends.source), target: here(ends.target) })}
          fill="none"
          markerEnd={`url(#${arrowId})`}
          stroke="#606060"
          strokeWidth={1.5}
        />
      </g>
    )
  }

  override component(): null {
    return null
  }

  override getIndicatorPath(): Path2D {
    return new Path2D()
  }
}
