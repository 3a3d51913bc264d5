/*
 * Draws picture shapes with round corners and an optional filter, on the canvas as well as in an
 * exported SVG, and lets the corners be dragged. Radius and filter are read from the shape by the
 * shared style helpers, and a drag writes the new radius back into the shape's meta. On the canvas
 * the plain picture is wrapped with its radius as a CSS variable and also serves as the fallback
 * of the filtered one. An export renders the filter to a PNG first and clips afterwards.
 */
import type { CSSProperties } from 'react'
import {
  ImageShapeUtil,
  type SvgExportContext,
  type TLHandle,
  type TLHandleDragInfo,
  type TLImageShape,
  type TLShapePartial,
} from 'tldraw'
import {
  drawnImageCornerRadius,
  IMAGE_CORNER_RADIUS_KEY,
  readImageCornerRadius,
  readImageFilter,
} from '../../../shared/canvas/shape-style.ts'
import { AskedMedia } from '../web/AskedMedia.tsx'
import { cornerRadiusFromHandle, cornerRadiusHandles, roundedRectanglePath } from './corner-radius.ts'
import { safeSvgId } from './fill-layer.tsx'
import { FilteredImage } from './filter/FilteredImage.tsx'
import { renderImageFilterToPng } from './filter/image-filter.ts'

/** The kit's pictures, with round corners and filters. */
export class ImageEffectsShapeUtil extends ImageShapeUtil {
  override component(shape: TLImageShape) {
    const filter = readImageFilter(shape)
    const style = { '--canvas-image-radius': `${drawnImageCornerRadius(shape)}px` }
    const plain = (
      <div className="canvas-image contents" style={style as CSSProperties}>
        {super.component(shape)}
      </div>
    )
    return (
      <AskedMedia shape={shape}>
        {filter === 'none' ? plain : <FilteredImage fallback={plain} filter={filter} shape={shape} />}
      </AskedMedia>
    )
  }

  override async toSvg(shape: TLImageShape, context: SvgExportContext) {
    // Null stands for no filter, no asset, no address or a failed rendering, and each of them ends
    // in the kit's own export. A broken filter therefore costs the effect but not the picture.
    const image =
      (await this.#filteredSvg(shape, context).catch(() => null)) ?? (await super.toSvg(shape, context))
    const radius = drawnImageCornerRadius(shape)
    const { crop, h, w } = shape.props
    // A circle still needs its clip at radius 0, because the ellipse below doesn't depend on the
    // radius.
    if (!image || (radius === 0 && !crop?.isCircle)) return image
    const clipId = safeSvgId('canvas-image-export', shape.id)
    return (
      <>
        <clipPath id={clipId}>
          {crop?.isCircle ? (
            <ellipse cx={w / 2} cy={h / 2} rx={w / 2} ry={h / 2} />
          ) : (
            <path d={roundedRectanglePath({ h, w }, radius)} />
          )}
        </clipPath>
        <g clipPath={`url(#${clipId})`}>{image}</g>
      </>
    )
  }

  async #filteredSvg(shape: TLImageShape, context: SvgExportContext) {
    const filter = readImageFilter(shape)
    const { altText, assetId, h, w } = shape.props
    if (filter === 'none' || !assetId) return null
    const sourceUrl = await context.resolveAssetUrl(assetId, w)
    if (!sourceUrl) return null
    const url = await renderImageFilterToPng({ filter, shape, sourceUrl })
    return <image aria-label={altText} height={h} href={url} preserveAspectRatio="none" width={w} />
  }

  override getHandles({ isLocked, props }: TLImageShape): TLHandle[] {
    if (props.crop?.isCircle || isLocked) return []
    return cornerRadiusHandles(props, this.editor.getZoomLevel())
  }

  override onHandleDrag(
    { id, meta, props, type }: TLImageShape,
    { handle, initial }: TLHandleDragInfo<TLImageShape>,
  ): TLShapePartial<TLImageShape> | undefined {
    // The drag counts from the radius it began with, so that moves don't add up on each other. It
    // is capped at half the shorter side: with 80 stored on a 200 by 100 picture it starts at 50,
    // and dragging outwards shows at once.
    const start = Math.min(readImageCornerRadius(initial ?? { meta }), Math.min(props.w, props.h) / 2)
    const radius = cornerRadiusFromHandle(props, handle, start, this.editor.getZoomLevel())
    if (radius === undefined) return undefined
    return { id, meta: { ...meta, [IMAGE_CORNER_RADIUS_KEY]: radius }, type }
  }
}
