/*
 * Decides how a file block is drawn: as a notice during upload, a button to choose a file, a
 * preview, or a row with the file's name. Previews start without looking their file up; coming
 * near the view sets `isNear`, and `useMediaAddress` then gets the block's real URL. Its address
 * goes to the preview and its `fail` takes the preview's errors, which lead to a notice or a plain
 * row. Only pictures and videos get the frame with tools.
 */
import { AddFileButton } from '@blocknote/react'
import { ExternalLinkIcon, FileIcon, FileTextIcon, ImageIcon, MusicIcon, VideoIcon } from 'lucide-react'
import { type ComponentProps, type ReactNode, useState } from 'react'
import { Button } from '../../controls/button.tsx'
import { documentPlaceOf } from '../document-place.ts'
import { followLink } from '../follow-link.ts'
import { useDocumentEditor } from '../use-document-editor.ts'
import { DeferredBlockView } from './DeferredBlockView.tsx'
import { isPdfFile } from './file-name.ts'
import { MediaCaption } from './MediaCaption.tsx'
import { MediaFrame } from './MediaFrame.tsx'
import {
  FileNameWithExtension,
  ImagePreview,
  MediaErrorView,
  type MediaProps,
  PdfPreview,
  PicturePlaceholder,
  VideoPreview,
} from './MediaParts.tsx'
import { MediaDownloadButton } from './MediaToolbar.tsx'
import { useMediaAddress } from './media-address.ts'
import { canDownload, downloadMedia } from './media-download.ts'
import { useIsUploading } from './uploads.ts'

export interface MediaBlock {
  id: string
  props: MediaProps
  /**
   * Chooses the icon and the kind of preview. An unknown type gets the file icon.
   */
  type: string
}

const ICONS: Record<string, typeof FileIcon> = {
  audio: MusicIcon,
  file: FileIcon,
  image: ImageIcon,
  pdf: FileTextIcon,
  video: VideoIcon,
}

/** A picture, a video, a sound, a PDF or any other file, or the button that chooses it. */
export function MediaView({ block }: { block: MediaBlock }) {
  const editor = useDocumentEditor()
  const isUploading = useIsUploading(block.id)
  const { showPreview, url } = block.props
  const Icon = ICONS[block.type] ?? FileIcon
  // A plain file block counts as a PDF, too, when its props say that it is one.
  const isPdf = block.type === 'pdf' || (block.type === 'file' && isPdfFile(block.props))
  // Only an explicit false hides the preview, so a block without the setting shows it. A `file`
  // that is no PDF has none either way.
  const hasPreview = showPreview !== false && (isPdf || (block.type !== 'file' && block.type !== 'pdf'))

  // Asked before the URL, since a block may not have one until its upload is done and would offer
  // the button again.
  if (isUploading) {
    return (
      <PlainFrame>
        <div className="bn-file-loading-preview">Loading...</div>
      </PlainFrame>
    )
  }
  if (!url) {
    // The kit's button is typed for the kit's own blocks, hence the cast below. The compiler
    // therefore doesn't check these props.
    const kitProps = { block, buttonIcon: <Icon className="size-5" />, editor }
    return (
      <PlainFrame>
        <AddFileButton {...(kitProps as unknown as ComponentProps<typeof AddFileButton>)} />
      </PlainFrame>
    )
  }
  if (hasPreview) {
    // The key starts afresh for each URL, so a new file doesn't inherit the failure of the last
    // one, nor its being near.
    return <ShownMedia key={url} block={block} isPdf={isPdf} />
  }
  return <FileRow props={block.props} />
}

/** The name of a file that isn't shown itself, with the way to it. */
function FileRow({ props: { caption, name, url } }: { props: MediaProps }) {
  const editor = useDocumentEditor()
  // What can be downloaded gets the download button; for the rest the link is followed from this
  // document's place.
  return (
    <PlainFrame>
      <div className="document-file-row">
        <FileNameWithExtension name={name || url} />
        {canDownload(url) ? (
          <MediaDownloadButton
            kind="file"
            onClick={() => void downloadMedia(editor, { kind: 'file', name, url })}
          />
        ) : (
          <Button
            aria-label="Open file"
            className="document-image-hover-toolbar__button"
            size="icon-sm"
            title="Open"
            variant="ghost"
            onClick={() => void followLink(editor, url, documentPlaceOf(editor))}
          >
            <ExternalLinkIcon />
          </Button>
        )}
      </div>
      <MediaCaption caption={caption} />
    </PlainFrame>
  )
}

/**
 * For what has no tools and can't be pulled wider.
 */
function PlainFrame({ children }: { children: ReactNode }) {
  return <figure className="bn-file-block-content-wrapper document-file-frame">{children}</figure>
}

/**
 * Kept from the start, so that a PDF that comes into view doesn't push the text below it away.
 */
const PDF_HEIGHT = 420

/** Looks its file up when it comes near the view. */
function ShownMedia({ block, isPdf }: { block: MediaBlock; isPdf: boolean }) {
  const { caption, name, previewWidth, url } = block.props
  // Goes from false to true once, through the `onMount` of the deferred view, and stays there.
  const [isNear, setNear] = useState(false)
  // A PDF that can't be downloaded through the app is taken to lie on the web.
  const isWebPdf = isPdf && !canDownload(url)
  const { address, fail, isBroken, retry } = useMediaAddress(isNear ? url : '', { isWebPdf })
  // The browser may have the right to a page that asks who is there.
  if (isBroken) {
    // The row offers to open such a PDF by its link. Other media get the notice, whose `onReturn`
    // tries the same URL again.
    return isWebPdf ? (
      <FileRow props={block.props} />
    ) : (
      <MediaErrorView name={name} url={url} onReturn={retry} />
    )
  }
  // Before the lookup is done `address` is undefined, and each preview has to cope with that.
  const media = { address, onError: fail, props: block.props }
  if (isPdf) {
    return (
      <PlainFrame>
        <DeferredBlockView minHeight={PDF_HEIGHT} onMount={() => setNear(true)}>
          <PdfPreview {...media} />
        </DeferredBlockView>
        <MediaCaption caption={caption} />
      </PlainFrame>
    )
  }
  if (block.type === 'audio') {
    return (
      <PlainFrame>
        <DeferredBlockView onMount={() => setNear(true)}>
          {/* biome-ignore lint/a11y/useMediaCaption: nobody has written any */}
          <audio controls className="bn-audio" contentEditable={false} src={address} onError={fail} />
        </DeferredBlockView>
        <MediaCaption caption={caption} />
      </PlainFrame>
    )
  }
  const isImage = block.type === 'image'
  // The child is a function because the width lives in `MediaFrame` and changes with every move of
  // a pull. No height is kept here, as the placeholder already takes the room. A pulled or stored
  // width makes the picture fill its frame; without one, it keeps its own size.
  return (
    <MediaFrame address={address} block={block}>
      {width => (
        <DeferredBlockView
          className={`document-media-preview ${width === undefined ? '' : 'document-media-preview--wide'}`}
          minHeight={0}
          placeholder={
            isImage ? (
              <PicturePlaceholder className="document-image-viewport-placeholder" props={block.props} />
            ) : (
              <span className="document-video-preview__placeholder" style={{ width: previewWidth }} />
            )
          }
          onMount={() => setNear(true)}
        >
          {isImage ? <ImagePreview {...media} fills={width !== undefined} /> : <VideoPreview {...media} />}
        </DeferredBlockView>
      )}
    </MediaFrame>
  )
}
