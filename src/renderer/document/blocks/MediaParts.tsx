/*
 * Draws the parts that media blocks are put together from: previews of pictures, videos and PDFs,
 * a placeholder, a file's name and the notice for a file that can't be shown. The previews get an
 * address that has already been looked up, or none while that goes on, and report failure through
 * `onError`. A picture's size is remembered once it has loaded, and the placeholder uses it to
 * take the right room next time.
 */
import { FileIcon, FileXIcon } from 'lucide-react'
import { lazy, Suspense, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { Spinner } from '../../controls/spinner.tsx'
import { loadPdfView } from '../../preview/index.ts'
import { useDocumentEditor } from '../use-document-editor.ts'
import { splitFileName } from './file-name.ts'
import { rememberPictureSize, usePictureSize } from './picture-sizes.ts'
import { changeInPlace } from './reading-place.ts'
import { whenMediaReturn } from './returning-media.ts'

/** What the kit's file, image, video and sound blocks have in common, and the PDF's. */
export interface MediaProps {
  caption: string
  name: string
  /**
   * Without it the media takes its natural width.
   */
  previewWidth?: number | undefined
  showPreview?: boolean
  textAlignment?: string
  url: string
}

interface PreviewProps {
  /** None while it is being looked up. */
  address: string | undefined
  onError: () => void
  props: MediaProps
}

/** Takes the room that the picture will need. */
export function PicturePlaceholder({ className, props }: { className: string; props: MediaProps }) {
  // Only known once the picture has been loaded, or from wherever else its size was remembered.
  const size = usePictureSize(props.url)
  // A width that the user has set goes before the natural one. A picture of 800 by 400 with a set
  // width of 300 takes 300 by 150, as the height follows from the proportion. With no known size,
  // only the set width applies.
  const width = props.previewWidth ?? size?.width
  const proportion = size && { aspectRatio: `${size.width} / ${size.height}`, height: 'auto' }
  return <span aria-hidden className={className} style={{ width, ...proportion }} />
}

/** `fills` says that the frame around it has a width of its own. */
export function ImagePreview({ address, fills, onError, props }: PreviewProps & { fills: boolean }) {
  const editor = useDocumentEditor()
  // Holds the address and not just a yes, so that a new address counts as loading again without a
  // reset.
  const [loaded, setLoaded] = useState<string>()
  const isLoading = address === undefined || loaded !== address
  return (
    <div
      className="document-image-preview"
      data-fills={fills || undefined}
      data-loading={isLoading || undefined}
    >
      {isLoading && <PicturePlaceholder className="document-image-preview__placeholder" props={props} />}
      {address !== undefined && (
        <img
          alt={props.name}
          className="bn-visual-media document-image-preview__image"
          contentEditable={false}
          draggable={false}
          src={address}
          width={props.previewWidth}
          onError={onError}
          onLoad={({ currentTarget }) => {
            // The picture's own size, whatever width it is drawn at; the proportion therefore
            // stays right after a pull.
            const { naturalHeight, naturalWidth } = currentTarget
            // The placeholder goes as the picture takes its room, which can shift the text around
            // it. Both updates therefore happen inside the one call.
            changeInPlace(currentTarget, () => {
              rememberPictureSize(editor, props.url, { height: naturalHeight, width: naturalWidth })
              setLoaded(address)
            })
          }}
        />
      )}
    </div>
  )
}

export function VideoPreview({ address, onError, props }: PreviewProps) {
  return (
    <video
      controls
      className="bn-visual-media"
      contentEditable={false}
      draggable={false}
      src={address}
      width={props.previewWidth}
      onError={onError}
    >
      <track kind="captions" />
    </video>
  )
}

/**
 * The viewer's code is fetched when a PDF is first drawn, and then shared by the others. `lazy`
 * expects a module with a default export, hence the wrapping.
 */
const PdfView = lazy(async () => ({ default: await loadPdfView() }))

export function PdfPreview({ address, onError, props }: PreviewProps) {
  // Stands both for the wait for the address and for the wait for the viewer's code, so the change
  // from one to the other doesn't show.
  const loading = <Spinner aria-label="Loading preview" className="m-auto text-muted-foreground" />
  // The key gives each address a viewer of its own, so no page or error of the last file is
  // carried over.
  return (
    <div className="bn-pdf-preview" contentEditable={false}>
      {address === undefined ? (
        loading
      ) : (
        <Suspense fallback={loading}>
          <PdfView key={address} address={address} title={props.name || 'PDF document'} onError={onError} />
        </Suspense>
      )}
    </div>
  )
}

export function FileNameWithExtension({ name }: { name: string }) {
  // Stem and extension get elements of their own, so that they can be styled apart; the title
  // holds the whole name.
  const { extension, stem } = splitFileName(name)
  return (
    <div className="bn-file-name-with-icon" contentEditable={false} draggable={false}>
      <div className="bn-file-icon">
        <FileIcon className="size-5" />
      </div>
      <p className="bn-file-name document-file-name" title={name}>
        <span className="document-file-name__stem">{stem}</span>
        <span className="document-file-name__extension">{extension}</span>
      </p>
    </div>
  )
}

interface MediaErrorProps {
  name: string
  /** What it stands for may be there again. */
  onReturn: () => void
  url: string
}

export function MediaErrorView({ name, onReturn, url }: MediaErrorProps) {
  const editor = useDocumentEditor()
  const frame = useRef<HTMLElement>(null)
  // Calls the latest `onReturn` without being a dependency, so a new callback from the parent
  // doesn't start the watch anew.
  const tell = useEffectEvent(onReturn)
  // What `whenMediaReturn` returns is the effect's cleanup. The ref is already set here, since the
  // figure is drawn unconditionally.
  useLayoutEffect(() => whenMediaReturn(frame.current!, editor, url, () => tell()), [editor, url])
  return (
    <figure ref={frame} className="bn-file-block-content-wrapper document-media-missing">
      <div className="bn-file-name-with-icon" contentEditable={false} role="status">
        <div className="bn-file-icon">
          <FileXIcon className="size-5" />
        </div>
        <p className="bn-file-name">{name || 'File'}</p>
        <p className="document-media-error">File is corrupted or unavailable.</p>
      </div>
    </figure>
  )
}
