/*
 * Shows one picture over the main window, with zooming, a download and several ways to close it.
 * An opening arrives as an event and mounts a fresh ImagePreview, and a reset event removes it.
 * Inside, the zoom choice, the window's size and the picture's natural size together give one
 * scale, which the menu label, the drawn size and the wheel handler share. A download sends the
 * picture's bytes along only where contentOf had to fetch them.
 */
import { ChevronDownIcon, DownloadIcon, XIcon } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { disposeAll } from '../../shared/disposers.ts'
import {
  IMAGE_PREVIEW_MAX_BYTES,
  type ImagePreviewDownload,
  type ImagePreviewRequest,
  type ImagePreviewSource,
} from '../../shared/window-records.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import {
  fitScale,
  IMAGE_PREVIEW_ZOOM_PRESETS,
  type ImageZoom,
  type Size,
  scaleAfterWheel,
  wheelPixels,
  zoomLabel,
} from './image-zoom.ts'
import { closing, unanswered, useTransparentPage } from './window-page.ts'

const { browser } = window

const close = () => unanswered(closing(browser.closeImagePreview()))

/** They float over any picture, so they look the same in both themes. */
const controlClass =
  'flex h-9 items-center justify-center gap-1 rounded-pill border border-black/10 bg-white px-3 font-medium text-[13px] text-black shadow-sm outline-offset-2 hover:bg-white/90 focus-visible:outline-2 focus-visible:outline-white disabled:opacity-60 [&_svg]:size-4'

/** Lies over the whole main window, dims it and shows one picture of it large. */
export function ImagePreviewWindow() {
  useTransparentPage()
  const [opened, setOpened] = useState<ImagePreviewRequest>()

  // Both listeners are in place before imagePreviewContentReady is called, so an opening sent in
  // answer to it isn't missed.
  useEffect(() => {
    const stops = [
      browser.onImagePreviewOpen(setOpened),
      browser.onImagePreviewReset(() => setOpened(undefined)),
    ]
    browser.imagePreviewContentReady()
    return () => disposeAll(stops)
  }, [])
  const requestId = opened?.requestId
  // Runs after the picture's elements are in the DOM, once for each requestId. It doesn't wait for
  // the picture itself to load.
  useEffect(() => {
    if (requestId === undefined) return
    // What lies over the dimmed workspace is light, whatever the workspace is.
    document.documentElement.classList.remove('dark')
    browser.imagePreviewRendered(requestId)
  }, [requestId])

  return (
    <div
      aria-label={opened?.request.filename || 'Image preview'}
      className="h-full bg-black/50"
      role="dialog"
    >
      {opened && <ImagePreview key={opened.requestId} {...opened} />}
    </div>
  )
}

/**
 * Keyed by requestId where it is used, so a new opening starts again with an unknown size, the fit
 * zoom, a closed menu and no download error.
 */
function ImagePreview({ request, requestId }: ImagePreviewRequest) {
  const frame = useWindowSize()
  // Unknown until the picture has loaded. Until then CSS limits keep it within 72% of the window,
  // and wheel zoom is off.
  const [natural, setNatural] = useState<Size>()
  // Either 'fit' or a percentage. 'fit' is kept as a word rather than turned into a number, so the
  // picture follows when the window is resized.
  const [zoom, setZoom] = useState<ImageZoom>('fit')
  const [isMenuOpen, setMenuOpen] = useState(false)
  const download = useDownload(request, requestId)
  // A factor, not a percentage: a zoom of 150 gives 1.5.
  const scale = zoom === 'fit' ? fitScale(natural, frame) : zoom / 100
  // The wheel gives a factor back, so 1.25 is stored as 125. That need not be one of the presets,
  // in which case no menu item is marked. The first wheel zoom also leaves 'fit'.
  const { image, scroller } = useWheelZoom(natural && scale, next => setZoom(next * 100))

  useEffect(() => {
    // Added again whenever isMenuOpen changes, because the handler reads the value of the render
    // it was made in.
    const closeOnEscape = (event: KeyboardEvent) => {
      // An open menu takes the key for itself.
      if (event.key === 'Escape' && !isMenuOpen) close()
    }
    // Before the menu hears of it: after that, it is no longer open.
    window.addEventListener('keydown', closeOnEscape, true)
    return () => window.removeEventListener('keydown', closeOnEscape, true)
  }, [isMenuOpen])

  return (
    <>
      <div ref={scroller} className="absolute inset-0 overflow-auto">
        <div className="relative grid min-h-full w-max min-w-full place-items-center p-4">
          <button
            type="button"
            aria-label="Close image preview backdrop"
            className="absolute inset-0 cursor-default outline-none"
            tabIndex={-1}
            onClick={close}
          />
          <img
            ref={image}
            alt={request.filename}
            className="relative max-w-none select-none"
            draggable={false}
            src={request.url}
            style={
              natural
                ? { height: Math.round(natural.height * scale), width: Math.round(natural.width * scale) }
                : { maxHeight: '72vh', maxWidth: '72vw' }
            }
            onLoad={event => {
              // A picture that reports no width or height leaves natural unset, so it keeps the
              // CSS limits instead of being drawn at size zero.
              const { naturalHeight: height, naturalWidth: width } = event.currentTarget
              if (height > 0 && width > 0) setNatural({ height, width })
            }}
          />
        </div>
      </div>
      <div className="pointer-events-none absolute top-4 right-4 flex flex-col items-end gap-2">
        <div
          aria-label="Image preview controls"
          className="pointer-events-auto flex items-center gap-2"
          role="toolbar"
        >
          <DropdownMenu open={isMenuOpen} onOpenChange={setMenuOpen}>
            <DropdownMenuTrigger aria-label={`Zoom ${zoomLabel(scale)}`} className={controlClass}>
              {zoomLabel(scale)}
              <ChevronDownIcon aria-hidden />
            </DropdownMenuTrigger>
            <DropdownMenuContent align="end" className="min-w-32">
              <DropdownMenuRadioGroup
                value={String(zoom)}
                onValueChange={value => setZoom(value === 'fit' ? value : Number(value))}
              >
                {IMAGE_PREVIEW_ZOOM_PRESETS.map(percent => (
                  <DropdownMenuRadioItem key={percent} value={String(percent)}>
                    {percent}%
                  </DropdownMenuRadioItem>
                ))}
                <DropdownMenuSeparator />
                <DropdownMenuRadioItem value="fit">Zoom to fit</DropdownMenuRadioItem>
              </DropdownMenuRadioGroup>
            </DropdownMenuContent>
          </DropdownMenu>
          <button
            type="button"
            aria-label="Download image"
            className={controlClass}
            disabled={download.isRunning}
            title="Download image"
            onClick={download.start}
          >
            <DownloadIcon aria-hidden />
          </button>
          <button
            type="button"
            aria-label="Close image preview"
            className={controlClass}
            title="Close image preview"
            onClick={close}
          >
            <XIcon aria-hidden />
          </button>
        </div>
        {download.hasFailed && (
          <p className="rounded-lg bg-white px-3 py-2 text-red-700 text-sm shadow-sm" role="alert">
            Unable to download this image.
          </p>
        )}
      </div>
    </>
  )
}

const innerSize = (): Size => ({ height: window.innerHeight, width: window.innerWidth })

/**
 * Measures again before listening, since the window may have changed size between the first render
 * and this effect.
 */
function useWindowSize(): Size {
  const [size, setSize] = useState(innerSize)
  useLayoutEffect(() => {
    const follow = () => setSize(innerSize())
    follow()
    window.addEventListener('resize', follow)
    return () => window.removeEventListener('resize', follow)
  }, [])
  return size
}

/** Control or Command and the wheel zoom around the pointer. `scale` is unknown until the picture has loaded. */
function useWheelZoom(scale: number | undefined, onZoom: (scale: number) => void) {
  const scroller = useRef<HTMLDivElement>(null)
  const image = useRef<HTMLImageElement>(null)
  // Lets the wheel listener, added only once, see the current scale and callback. The layout
  // effect below refreshes it after each render, including the one that flushSync forces, so the
  // next turn starts from the new scale.
  const latest = useRef({ onZoom, scale })
  useLayoutEffect(() => {
    latest.current = { onZoom, scale }
  })

  useEffect(() => {
    const area = scroller.current
    if (!area) return undefined
    const handleWheel = (event: WheelEvent) => {
      // Read at each event rather than taken from the closure, which would hold the values of the
      // first render for good.
      const { onZoom, scale } = latest.current
      const picture = image.current
      // A plain wheel is left alone and scrolls the area. Chromium also reports a pinch on a
      // trackpad as a wheel event with ctrlKey set, so that zooms as well.
      if (!(event.ctrlKey || event.metaKey) || scale === undefined || !picture) return
      // Stands before the check for an unchanged scale, so that at the end of the zoom range the
      // browser doesn't scroll or zoom the page instead.
      event.preventDefault()
      const next = scaleAfterWheel(scale, wheelPixels(event, area.clientHeight))
      if (next === scale) return
      const { clientX, clientY } = event
      const before = picture.getBoundingClientRect()
      // The point under the pointer, in the picture's own pixels. With the picture's left edge at
      // 100, the pointer at 300 and a scale of 0.5, x is 400.
      const [x, y] = [(clientX - before.left) / scale, (clientY - before.top) / scale]
      // Turns may come faster than the page is drawn, and each goes on from the last.
      flushSync(() => onZoom(next))
      // Must be measured after the forced render: the picture is centred while it fits, so its
      // edges move in a way the scale alone doesn't tell.
      const after = picture.getBoundingClientRect()
      // Scrolls by the distance the point has moved away from the pointer. Going on with x = 400
      // and a new scale of 1, a left edge now at 0 puts the point at 400, so the area scrolls by
      // 400 - 300 = 100. Where there is nothing to scroll, the picture just stays centred.
      area.scrollBy(after.left + x * next - clientX, after.top + y * next - clientY)
    }
    // React would add it as a passive one, which can't keep the page from scrolling.
    area.addEventListener('wheel', handleWheel, { passive: false })
    return () => area.removeEventListener('wheel', handleWheel)
  }, [])
  return { image, scroller }
}

/**
 * Goes from idle to running and then back to idle or on to failed. A failure stays on show until
 * the next try.
 */
function useDownload(request: ImagePreviewSource, requestId: number) {
  const [state, setState] = useState<'failed' | 'idle' | 'running'>('idle')
  return {
    hasFailed: state === 'failed',
    isRunning: state === 'running',
    async start() {
      // Also takes away the message of an earlier failure, and disables the button so that a
      // second download can't be started meanwhile.
      setState('running')
      try {
        // contentOf is awaited inside the try, so a failed fetch and a failed save end in the same
        // message. Whatever it returns is spread into the action; an empty object adds nothing,
        // and requestId alone then names the picture.
        await browser.imagePreviewAction({ action: 'download', requestId, ...(await contentOf(request.url)) })
        setState('idle')
      } catch (error) {
        console.warn('The image was not saved.', error)
        setState('failed')
      }
    },
  }
}

/** The main process reads the project's own pictures by itself. */
async function contentOf(url: string): Promise<Pick<ImagePreviewDownload, 'bytes' | 'mediaType'>> {
  if (url.startsWith('corvana-asset:')) return {}
  const response = await fetch(url)
  const isTooLarge = (size: number) => size > IMAGE_PREVIEW_MAX_BYTES
  // A missing content-length gives null, which Number turns into 0, so it passes here. This check
  // only spares reading a body already known to be too large; the real size is checked below.
  if (!response.ok || isTooLarge(Number(response.headers.get('content-length')))) {
    throw new Error('The image is unavailable or too large.')
  }
  const content = await response.blob()
  // Counts what was really received, whatever the header said, and also refuses an empty body.
  if (content.size === 0 || isTooLarge(content.size)) throw new Error('The image is empty or too large.')
  const bytes = new Uint8Array(await content.arrayBuffer())
  // mediaType is left out when the blob has no type, rather than sent without a value.
  return content.type ? { bytes, mediaType: content.type } : { bytes }
}
