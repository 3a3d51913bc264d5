/*
 * Gives tldraw the behaviour of shapes that are laid out at one size and drawn at another. Hit
 * area and selection outline both take the drawn size from getScaledShapeSize, so they agree after
 * a resize, which answers a new scale and place and leaves w and h alone.
 */
import type { ReactElement } from 'react'
import { BaseBoxShapeUtil, Rectangle2d, type SvgExportContext, type TLResizeInfo } from 'tldraw'
import { getScaledShapeSize } from '../../../../shared/canvas/shape-scale.ts'
import { resizeScaledShape, type ScaledCanvasShape } from './resize-scaled-shape.ts'
import { shapePicture } from './shape-picture.tsx'

const CORNER_RADIUS = 8

/** What all shapes share that show a surface of the application, drawn larger or smaller than it is laid out. */
export abstract class EmbeddedShapeUtil<Shape extends ScaledCanvasShape> extends BaseBoxShapeUtil<Shape> {
  override canEdit(_shape: Shape): boolean {
    return true
  }

  override isAspectRatioLocked(_shape: Shape): boolean {
    return true
  }

  override getGeometry(shape: Shape): Rectangle2d {
    const { h, w } = getScaledShapeSize(shape)
    return new Rectangle2d({ height: h, isFilled: true, width: w })
  }

  override getIndicatorPath(shape: Shape): Path2D | undefined {
    const { h, w } = getScaledShapeSize(shape)
    const path = new Path2D()
    path.roundRect(0, 0, w, h, CORNER_RADIUS)
    return path
  }

  override onResize(shape: Shape, info: TLResizeInfo<Shape>) {
    return resizeScaledShape(shape, info as never) as ReturnType<BaseBoxShapeUtil<Shape>['onResize']>
  }

  override toSvg(shape: Shape, context: SvgExportContext): ReactElement | Promise<ReactElement> {
    // Blank lines go because the picture drawn from text makes the first line its title. A shape
    // without text gives an empty list, not one empty line.
    const lines = (this.getText(shape) ?? '').split('\n').filter(line => line.trim() !== '')
    return shapePicture(this.editor, shape, lines, context)
  }
}
