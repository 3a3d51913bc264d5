import { BaseBoxShapeUtil, type Geometry2d, Rectangle2d, type TLShapeId } from 'tldraw'
import { defaultShapeProps } from '../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS } from '../../../shared/canvas/shape-props.ts'
import type { FlowEdgeShape } from './flow-edges.ts'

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

/** That two nodes are joined. `FlowOverlay` draws it. */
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

  override component(): null {
    return null
  }

  override getIndicatorPath(): Path2D {
    return new Path2D()
  }
}
