/**
 * A document, table or page on a canvas keeps the size that it is laid out at in `w` and `h`, and is drawn larger or
 * smaller by `scaleX` and `scaleY`: no line ever breaks elsewhere because the shape was resized.
 */

export interface ScaledProps {
  h: number
  scaleX?: number
  scaleY?: number
  w: number
}

export interface ScaledShape {
  props: ScaledProps
}

export const EMBEDDED_SHAPE_MIN_SCALE = 0.05
/** The least width and height that resizing leaves. */
export const EMBEDDED_SHAPE_MIN_SIZE = 48

const scaleOf = (stored = 1) => Math.max(EMBEDDED_SHAPE_MIN_SCALE, Math.abs(stored))

export function getShapeScale({ props }: ScaledShape): { x: number; y: number } {
  return { x: scaleOf(props.scaleX), y: scaleOf(props.scaleY) }
}

export function getScaledShapeSize(shape: ScaledShape): { h: number; w: number } {
  const { x, y } = getShapeScale(shape)
  return { h: shape.props.h * y, w: shape.props.w * x }
}
