/*
 * Defines the context node for the editor: a framed box with a name above it and handles for
 * connections. The name sets the width of the heading's hit area and is also the shape's text, by
 * which it can be found. Drags of a handle go on to the flow functions, where an end and a cancel
 * take different ways. What is seen is left to ContextNodeView.
 */
import {
  BaseFrameLikeShapeUtil,
  type Geometry2d,
  Group2d,
  Rectangle2d,
  type TLEditStartInfo,
  type TLHandle,
  type TLHandleDragInfo,
} from 'tldraw'
import { defaultShapeProps } from '../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS } from '../../../shared/canvas/shape-props.ts'
import { ContextNodeView } from './ContextNodeView.tsx'
import { clearFlowConnection, dragFlowHandle, endFlowHandleDrag } from './flow-handle-drag.ts'
import { flowHandlesOf } from './flow-handles.ts'
import { type ContextNodeShape, contextNodeName } from './flow-node.ts'

/**
 * The heading ends at -28 + 24, four above the box.
 */
const HEADING = { height: 24, minWidth: 32, padding: 12, perLetter: 12, x: -7, y: -28 }

/** A container whose contents are material for the cards that it leads to. */
export class ContextNodeShapeUtil extends BaseFrameLikeShapeUtil<ContextNodeShape> {
  static override type = 'context-node' as const
  static override props = CANVAS_SHAPE_PROPS['context-node']

  override getDefaultProps(): ContextNodeShape['props'] {
    return defaultShapeProps('context-node')
  }

  /** What is edited of it is its name. */
  override canEdit(_shape: ContextNodeShape, { type }: TLEditStartInfo): boolean {
    // Other ways to start editing, such as a double click inside the box, are refused.
    return type === 'click-header' || type === 'unknown'
  }

  override canResize(): boolean {
    return true
  }

  override canResizeChildren(): boolean {
    // The contents keep their size when the container gets another.
    return false
  }

  override getAriaDescriptor(): string {
    return 'Context container'
  }

  override getText({ props }: ContextNodeShape): string {
    return contextNodeName(props)
  }

  override getHandles({ props }: ContextNodeShape): TLHandle[] {
    return flowHandlesOf(props)
  }

  override getGeometry({ props }: ContextNodeShape): Geometry2d {
    const { height, minWidth, padding, perLetter, x, y } = HEADING
    // The width is estimated from the count of letters: seven give 12 * 7 + 12 = 96. A short name
    // gets at least 32, but a box narrower than that has the last word.
    const width = Math.min(props.w, Math.max(minWidth, perLetter * contextNodeName(props).length + padding))
    return new Group2d({
      children: [
        new Rectangle2d({ height: props.h, isFilled: false, width: props.w }),
        new Rectangle2d({ excludeFromShapeBounds: true, height, isFilled: true, isLabel: true, width, x, y }),
      ],
    })
  }

  override onHandleDrag(shape: ContextNodeShape, info: TLHandleDragInfo<ContextNodeShape>): void {
    dragFlowHandle(this.editor, shape, info)
  }

  override onHandleDragEnd(shape: ContextNodeShape): void {
    endFlowHandleDrag(this.editor, shape)
  }

  override onHandleDragCancel(shape: ContextNodeShape): void {
    clearFlowConnection(this.editor, shape)
  }

  override component(shape: ContextNodeShape) {
    return <ContextNodeView editor={this.editor} shape={shape} />
  }

  override getIndicatorPath({ props: { h, w } }: ContextNodeShape): Path2D {
    const path = new Path2D()
    path.roundRect(0, 0, w, h, 12)
    return path
  }
}
