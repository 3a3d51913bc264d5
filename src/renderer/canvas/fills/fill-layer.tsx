/*
 * Draws the gradient or picture that fills a shape, cut to the shape's outline, once for the
 * canvas and once for an export. On the canvas each layer makes its own ids and a picture waits
 * for its address. In an export the caller gives the id, and a picture is registered as a pattern
 * that is filled in later with embedded data. Both ways share the same gradient and picture
 * elements, so that they look alike.
 */
import { FileHelpers, type SvgExportContext, type TLAssetId, useUniqueSafeId } from 'tldraw'
import {
  type FillImageAdjustments,
  fitToPreserveAspectRatio,
  gradientVector,
  imageAdjustmentsCss,
  isGradientFillType,
  type ShapeFill,
} from '../../../shared/canvas/fill-model.ts'
import { type CanvasPalette, resolveColor } from '../style/color-values.ts'
import { useAssetUrl } from './use-asset-url.ts'

/** A gradient or picture within the outline of its shape. */
export interface FillLayerProps {
  adjustments: FillImageAdjustments
  fill: ShapeFill
  h: number
  /** The outline as an SVG path. */
  outline: string
  palette: CanvasPalette
  w: number
}

/**
 * A picture fill counts only once it has a picture, and a plain colour needs no layer of its own.
 */
export const hasFillLayer = ({ imageAssetId, type }: ShapeFill): boolean =>
  type === 'image' ? imageAssetId !== null : type !== 'color'

/** For ids within an SVG. */
export const safeSvgId = (prefix: string, shapeId: string): string =>
  `${prefix}-${shapeId.replace(/[^\w-]/g, '_')}`

export function FillLayer(props: FillLayerProps) {
  return isGradientFillType(props.fill.type) ? <GradientLayer {...props} /> : <ImageLayer {...props} />
}

function GradientLayer({ fill, outline, palette }: FillLayerProps) {
  // Canvases that are copies of each other hold the same shapes, and all of them are on the page.
  const id = useUniqueSafeId()
  return (
    <>
      <defs>
        <Gradient fill={fill} id={id} palette={palette} />
      </defs>
      <path d={outline} fill={`url(#${id})`} />
    </>
  )
}

export function Gradient({ fill, id, palette }: { fill: ShapeFill; id: string; palette: CanvasPalette }) {
  const stops = fill.gradientStops.map(stop => (
    <stop
      key={stop.id}
      offset={`${stop.offset}%`}
      stopColor={resolveColor(palette, stop.color)}
      stopOpacity={stop.opacity / 100}
    />
  ))
  // A radial gradient is the same in every direction, so the rotation is used for the linear ones
  // only.
  if (fill.type === 'radial') return <radialGradient id={id}>{stops}</radialGradient>
  return (
    <linearGradient id={id} {...gradientVector(fill.type, fill.gradientRotation)}>
      {stops}
    </linearGradient>
  )
}

function ImageLayer({ adjustments, fill, h, outline, w }: FillLayerProps) {
  const id = useUniqueSafeId()
  const url = useAssetUrl(fill.imageAssetId)
  // Without an address nothing is drawn, and the clip path isn't needed either.
  if (!url) return null
  return (
    <>
      <defs>
        <clipPath id={id}>
          <path d={outline} />
        </clipPath>
      </defs>
      <g clipPath={`url(#${id})`}>
        <FillImage adjustments={adjustments} h={h} url={url} w={w} />
      </g>
    </>
  )
}

function FillImage({
  adjustments,
  h,
  url,
  w,
}: Pick<FillLayerProps, 'adjustments' | 'h' | 'w'> & { url: string }) {
  const { fit, rotation } = adjustments
  // A picture that lies on its side has to fill the shape all the same.
  const isOnSide = rotation % 180 !== 0
  // For a shape 200 wide and 100 high, a picture turned by 90 degrees is laid out 100 wide and 200
  // high at x 50 and y -50. Turned around the middle at 100, 50 it covers the shape exactly.
  const size = isOnSide ? { height: w, width: h } : { height: h, width: w }
  return (
    <image
      {...size}
      href={url}
      preserveAspectRatio={fitToPreserveAspectRatio(fit)}
      style={{ filter: imageAdjustmentsCss(adjustments) }}
      transform={rotation === 0 ? undefined : `rotate(${rotation} ${w / 2} ${h / 2})`}
      x={(w - size.width) / 2}
      y={(h - size.height) / 2}
    />
  )
}

/** The same in a drawing that leaves the application: the picture comes along in it. */
export function exportedFillLayer(
  { adjustments, fill, h, outline, palette, w }: FillLayerProps,
  id: string,
  context: SvgExportContext,
) {
  // The caller has to give an id that is unique in the whole drawing, because it names the
  // gradient or pattern and is also the key of the export definition.
  const { imageAssetId } = fill
  if (isGradientFillType(fill.type)) {
    return (
      <>
        <defs>
          <Gradient fill={fill} id={id} palette={palette} />
        </defs>
        <path d={outline} fill={`url(#${id})`} />
      </>
    )
  }
  if (!imageAssetId) return null
  context.addExportDef({
    key: id,
    getElement: async () => {
      // A picture that can't be loaded gives no pattern instead of making the whole export fail.
      const url = await embeddedUrl(context, imageAssetId, w).catch(() => null)
      if (!url) return null
      return (
        <pattern height={h} id={id} patternUnits="userSpaceOnUse" width={w}>
          <FillImage adjustments={adjustments} h={h} url={url} w={w} />
        </pattern>
      )
    },
  })
  return <path d={outline} fill={`url(#${id})`} />
}

async function embeddedUrl(
  context: SvgExportContext,
  assetId: string,
  width: number,
): Promise<string | null> {
  const url = await context.resolveAssetUrl(assetId as TLAssetId, width)
  // An address that already holds the data is kept, and any other is fetched and turned into one,
  // so the drawing doesn't depend on it later.
  return !url || url.startsWith('data:') ? url : FileHelpers.urlToDataUrl(url)
}
