import { resizeBox, type TLBaseBoxShape, type TLResizeInfo, type TLShape } from 'tldraw'
import {
  EMBEDDED_SHAPE_MIN_SCALE,
  EMBEDDED_SHAPE_MIN_SIZE,
  getScaledShapeSize,
} from '../../../../shared/canvas/shape-scale.ts'

export type ScaledCanvasShape = TLShape<'blocknote' | 'dom-component' | 'mind-elixir' | 'multi-table'>

type ResizeInfo = TLResizeInfo<ScaledCanvasShape>

/** Resizing changes how large the content is drawn, the same in both directions, and never how it is laid out. */
export function resizeScaledShape(shape: ScaledCanvasShape, info: ResizeInfo) {
  const size = getScaledShapeSize(shape)
  const factor = Math.max(
    resizeFactor(info),
    EMBEDDED_SHAPE_MIN_SIZE / Math.min(size.w, size.h),
    EMBEDDED_SHAPE_MIN_SCALE,
  )
  const drawn = { ...shape, props: { ...shape.props, ...size } } as TLBaseBoxShape
  // A shape that is pulled over its far side goes on there.
  const scale = { scaleX: factor * sideOf(info.scaleX), scaleY: factor * sideOf(info.scaleY) }
  const { props, x, y } = resizeBox(drawn, { ...info, ...scale, initialShape: drawn })
  const drawnAt = props.w / shape.props.w
  return { props: { scaleX: drawnAt, scaleY: drawnAt }, x, y }
}

const sideOf = (scale: number) => (scale < 0 ? -1 : 1)

function resizeFactor({ handle, scaleX, scaleY }: ResizeInfo): number {
  if (handle === 'left' || handle === 'right') return Math.abs(scaleX)
  if (handle === 'top' || handle === 'bottom') return Math.abs(scaleY)
  return Math.max(Math.abs(scaleX), Math.abs(scaleY))
}
