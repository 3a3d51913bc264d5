/*
 * Shows a picture on a WebGL canvas with its filter applied, and hands back the plain fallback
 * whenever that isn't possible. The address of the asset is resolved first, then the image is
 * loaded, and only then is the filter drawn. An error while loading or drawing is reported
 * upwards, where the failed asset is remembered and the fallback takes over.
 */
import { ExternalLinkIcon } from 'lucide-react'
import { type PointerEvent, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { HTMLContainer, type TLImageShape, useEditor, useValue } from 'tldraw'
import { drawnImageCornerRadius } from '../../../../shared/canvas/shape-style.ts'
import { useAssetUrl } from '../use-asset-url.ts'
import { type DrawnImageFilter, loadImageForFilter, renderImageFilter } from './image-filter.ts'

/** A picture as its filter shows it. While it is cropped, or can't be filtered, it is shown plain. */
export function FilteredImage({
  fallback,
  filter,
  shape,
}: {
  fallback: ReactNode
  filter: DrawnImageFilter
  shape: TLImageShape
}) {
  const editor = useEditor()
  const { altText, assetId, crop, h, w } = shape.props
  const url = useAssetUrl(assetId)
  // The failure belongs to an asset, not to the shape: when the picture is replaced, the filter
  // gets another try.
  const [failedId, setFailedId] = useState<string | null>()
  const isCropped = useValue('is cropped', () => editor.getCroppingShapeId() === shape.id, [editor, shape.id])
  if (isCropped || !url || failedId === assetId) return fallback
  return (
    <HTMLContainer
      id={shape.id}
      style={{
        borderRadius: crop?.isCircle ? '50%' : drawnImageCornerRadius(shape),
        height: h,
        overflow: 'hidden',
        width: w,
      }}
    >
      <WebGLFilteredCanvas
        filter={filter}
        label={altText || '已应用图片滤镜'}
        shape={shape}
        url={url}
        onError={() => setFailedId(assetId)}
      />
      {shape.props.url && <LinkButton url={shape.props.url} />}
    </HTMLContainer>
  )
}

/** As the kit has it on plain pictures, and keeps it to itself. */
function LinkButton({ url }: { url: string }) {
  const editor = useEditor()
  // Both pressing and releasing are marked as handled, so that the canvas leaves a plain click to
  // the link.
  const press = (event: PointerEvent) => {
    // With Shift the picture is selected.
    if (!event.shiftKey) editor.markEventAsHandled(event)
  }
  return (
    <a
      className="tl-hyperlink-button"
      draggable={false}
      href={url}
      rel="noopener noreferrer"
      target="_blank"
      title={url}
      onPointerDown={press}
      onPointerUp={press}
    >
      <ExternalLinkIcon aria-hidden className="relative" size={15} />
    </a>
  )
}

function WebGLFilteredCanvas({
  filter,
  label,
  onError,
  shape,
  url,
}: {
  filter: DrawnImageFilter
  label: string
  onError: () => void
  shape: TLImageShape
  url: string
}) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [image, setImage] = useState<HTMLImageElement>()
  // As an effect event it calls the latest onError without being a dependency, so a new callback
  // from the parent doesn't load the image again.
  const fail = useEffectEvent((error: unknown) => {
    console.warn('A picture is shown without its filter.', error)
    onError()
  })
  useEffect(() => {
    // An image that arrives after the address has changed or the canvas is gone is ignored.
    // Otherwise a slow earlier one could replace the later one.
    let isCurrent = true
    loadImageForFilter(url).then(
      loaded => isCurrent && setImage(loaded),
      error => isCurrent && fail(error),
    )
    return () => {
      isCurrent = false
    }
  }, [url])
  // Where it lies on the page makes no difference.
  const { meta, props } = shape
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rest of the shape isn't drawn
  useEffect(() => {
    // The first run comes before the image has loaded and does nothing. Setting the image runs the
    // effect again.
    if (!image || !canvas.current) return
    // Errors thrown while drawing end in the same fallback as a failed load.
    try {
      renderImageFilter({ canvas: canvas.current, filter, image, shape })
    } catch (error) {
      fail(error)
    }
  }, [filter, image, meta, props])
  return <canvas ref={canvas} role="img" aria-label={label} className="canvas-webgl-image-filter size-full" />
}
