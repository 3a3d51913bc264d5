/*
 * Tells the tldraw editor how a flow node behaves as a shape: its default props, its size limits,
 * its handles and what is drawn for it. Drawing goes to `FlowNodeCard`, and the three handle drag
 * callbacks pass on to the functions that drag, end or clear a connection. The editor calls these
 * methods itself, and what they need is read from the shape handed in, so the class keeps no state
 * of its own.
 */
import { BaseBoxShapeUtil, resizeBox, type TLHandle, type TLHandleDragInfo, type TLResizeInfo } from 'tldraw'
import { defaultShapeProps } from '../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS } from '../../../shared/canvas/shape-props.ts'
import { FlowNodeCard } from './card/FlowNodeCard.tsx'
import { clearFlowConnection, dragFlowHandle, endFlowHandleDrag } from './flow-handle-drag.ts'
import { flowHandlesOf } from './flow-handles.ts'
import {
  FLOW_NODE_COLLAPSED_HEIGHT,
  FLOW_NODE_HEIGHT,
  FLOW_NODE_WIDTH,
  type FlowNodeShape,
} from './flow-node.ts'

/** A card that asks an agent. */
export class FlowNodeShapeUtil extends BaseBoxShapeUtil<FlowNodeShape> {
  static override type = 'flow-node' as const
  static override props = CANVAS_SHAPE_PROPS['flow-node']

  override getDefaultProps(): FlowNodeShape['props'] {
    return defaultShapeProps('flow-node')
  }

  override canEdit(): boolean {
    return true
  }

  override canResize({ props }: FlowNodeShape): boolean {
    return !props.collapsed
  }

  override getText({ props }: FlowNodeShape): string {
    return props.label
  }

  override getHandles({ props }: FlowNodeShape): TLHandle[] {
    return flowHandlesOf(props)
  }

  /**
   * The new height is written twice for an open card, as `h` and as `expandedHeight`: if `h` comes
   * out as 400, both are 400. For a collapsed card `expandedHeight` is left out, so its low height
   * never replaces the remembered one.
   */
  override onResize(shape: FlowNodeShape, info: TLResizeInfo<FlowNodeShape>) {
    const { collapsed } = shape.props
    const minHeight = collapsed ? FLOW_NODE_COLLAPSED_HEIGHT : FLOW_NODE_HEIGHT
    const { props, x, y } = resizeBox(shape, info, { minHeight, minWidth: FLOW_NODE_WIDTH })
    const { h, w } = props
    return { props: { h, w, ...(!collapsed && { expandedHeight: h }) }, x, y }
  }

  override onHandleDrag(shape: FlowNodeShape, info: TLHandleDragInfo<FlowNodeShape>): void {
    dragFlowHandle(this.editor, shape, info)
  }

  override onHandleDragEnd(shape: FlowNodeShape): void {
    endFlowHandleDrag(this.editor, shape)
  }

  override onHandleDragCancel(shape: FlowNodeShape): void {
    clearFlowConnection(this.editor, shape)
  }

  override component(shape: FlowNodeShape) {
    return <FlowNodeCard editor={this.editor} shape={shape} />
  }

  override getIndicatorPath({ props: { h, w } }: FlowNodeShape): Path2D {
    const path = new Path2D()
    path.roundRect(0, 0, w, h, 12)
    return path
  }
}
