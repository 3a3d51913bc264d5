/*
 * Puts a question in place of web media until the user agrees to load them. The two shape
 * utilities wrap what the kit would draw, and the wrapper chooses between that and a box with a
 * load button. A click passes the addresses to allowWebMedia; the wrappers watch the store
 * allowedWebMedia, and return the kit's drawing once nothing is left to ask for.
 */
import { ImageIcon } from 'lucide-react'
import type { PointerEvent, ReactNode } from 'react'
import {
  BookmarkShapeUtil,
  HTMLContainer,
  type TLBookmarkShape,
  type TLImageShape,
  type TLVideoShape,
  useEditor,
  useValue,
  VideoShapeUtil,
} from 'tldraw'
import { useStoreValue } from '../../base/value-store.ts'
import { Button } from '../../controls/button.tsx'
import { allowedWebMedia, allowWebMedia } from '../../surface/allowed-web-media.ts'
import { hostOf, mayLoad } from './web-addresses.ts'

/** Pictures and videos of the web, which are loaded when the user says so. */

/** A picture or video, or the question in its place. */
export function AskedMedia({ children, shape }: { children: ReactNode; shape: TLImageShape | TLVideoShape }) {
  const editor = useEditor()
  const { assetId, h, w } = shape.props
  const address = useValue('address', () => assetId && editor.getAsset(assetId)?.props.src, [assetId, editor])
  // The value isn't used: mayLoad reads the store by itself without subscribing, and this line
  // makes the shape draw again when the store changes. As a hook it has to stand before the early
  // return.
  useStoreValue(allowedWebMedia)
  if (!address || mayLoad(address)) return children
  return (
    <HTMLContainer className="canvas-web-media" style={{ height: h, width: w }}>
      <LoadButton addresses={[address]}>{shape.type === 'video' ? 'Load video' : 'Load picture'}</LoadButton>
    </HTMLContainer>
  )
}

function LoadButton({ addresses, children }: { addresses: string[]; children: string }) {
  const editor = useEditor()
  // Marked as handled, the press belongs to the button, and the canvas doesn't take it for one on
  // the shape.
  const press = (event: PointerEvent) => editor.markEventAsHandled(event)
  return (
    <>
      <span className="canvas-web-media__host">
        <ImageIcon aria-hidden className="size-4 shrink-0" />
        <span className="truncate">{hostOf(addresses[0]!)}</span>
      </span>
      <Button
        className="pointer-events-auto"
        size="sm"
        title={addresses[0]}
        variant="outline"
        onClick={() => allowWebMedia(...addresses)}
        onPointerDown={press}
        onPointerUp={press}
      >
        {children}
      </Button>
    </>
  )
}

export class AskedVideoShapeUtil extends VideoShapeUtil {
  override component(shape: TLVideoShape) {
    // The kit's element is created here, but React mounts it only if AskedMedia returns it.
    return <AskedMedia shape={shape}>{super.component(shape)}</AskedMedia>
  }
}

export class AskedBookmarkShapeUtil extends BookmarkShapeUtil {
  override component(shape: TLBookmarkShape) {
    return <AskedBookmark shape={shape}>{super.component(shape)}</AskedBookmark>
  }
}

/** The kit shows a page's picture and icon together with its name, or not at all. */
function AskedBookmark({ children, shape }: { children: ReactNode; shape: TLBookmarkShape }) {
  const editor = useEditor()
  const { assetId, h, url, w } = shape.props
  const asset = useValue('bookmark', () => (assetId ? editor.getAsset(assetId) : undefined), [
    assetId,
    editor,
  ])
  useStoreValue(allowedWebMedia)
  // With a picture on the web and an icon that is a data: address, the picture alone remains. If
  // both are on the web, one click allows both.
  const addresses = (asset?.type === 'bookmark' ? [asset.props.image, asset.props.favicon] : []).filter(
    isAskedFor,
  )
  // Without a bookmark asset, or with nothing left to ask for, the kit's drawing is shown. The
  // check of the type also lets the title be read below.
  if (asset?.type !== 'bookmark' || addresses.length === 0) return children
  return (
    <HTMLContainer className="canvas-web-media" style={{ height: h, width: w }}>
      <a
        className="max-w-full truncate font-medium underline"
        draggable={false}
        href={url}
        rel="noopener noreferrer"
        target="_blank"
        onPointerDown={event => editor.markEventAsHandled(event)}
      >
        {asset.props.title || url}
      </a>
      <LoadButton addresses={addresses}>Load picture</LoadButton>
    </HTMLContainer>
  )
}

/**
 * A missing or empty address needs no question. The type predicate makes the filtered list one of
 * strings.
 */
const isAskedFor = (address: string | undefined): address is string => !!address && !mayLoad(address)
