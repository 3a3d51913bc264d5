/** How large the image preview draws its picture. Scales are factors, and 1 is the picture's own size. */

export interface Size {
  height: number
  width: number
}

/** A percentage, or whatever lets the whole picture be seen. */
export type ImageZoom = number | 'fit'

export const IMAGE_PREVIEW_ZOOM_PRESETS = [25, 50, 100, 150, 200]
export const IMAGE_PREVIEW_ZOOM_LIMITS = { max: 5, min: 0.1 }

/** So much of the window a picture takes that had to be made smaller. */
const FITTED_SHARE = 0.72
const ZOOM_PER_PIXEL = 0.01
const PIXELS_PER_LINE = 16

/** A small picture is never enlarged. */
export function fitScale(picture: Size | undefined, window: Size): number {
  if (!picture) return 1
  return Math.min(
    1,
    (FITTED_SHARE * window.width) / picture.width,
    (FITTED_SHARE * window.height) / picture.height,
  )
}

export function zoomLabel(scale: number): string {
  return `${Math.round(scale * 100)}%`
}

export function wheelPixels(event: Pick<WheelEvent, 'deltaMode' | 'deltaY'>, pageHeight: number): number {
  const unit = [1, PIXELS_PER_LINE, pageHeight][event.deltaMode] ?? 1
  return event.deltaY * unit
}

/** Each turn multiplies, so that as many turns back lead to the same size. */
export function scaleAfterWheel(scale: number, pixels: number): number {
  const { max, min } = IMAGE_PREVIEW_ZOOM_LIMITS
  return Math.min(max, Math.max(min, scale * Math.exp(-pixels * ZOOM_PER_PIXEL)))
}
