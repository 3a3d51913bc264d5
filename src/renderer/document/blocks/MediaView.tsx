import { AddFileButton } from '@blocknote/react'
import { FileIcon, FileTextIcon, ImageIcon, MusicIcon, VideoIcon } from 'lucide-react'
import { type ComponentProps, type ReactNode, useState } from 'react'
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
  VideoPreview,
} from './MediaParts.tsx'
import { MediaDownloadButton } from './MediaToolbar.tsx'
import { useMediaAddress } from './media-address.ts'
import { canDownload, downloadMedia } from './media-download.ts'
import { useIsUploading } from './uploads.ts'

export interface MediaBlock {
  id: string
  props: MediaProps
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
  const { caption, name, showPreview, url } = block.props
  const Icon = ICONS[block.type] ?? FileIcon
  const isPdf = block.type === 'pdf' || (block.type === 'file' && isPdfFile(block.props))
  // The page may read no PDF of the web.
  const hasPreview =
    showPreview !== false && (isPdf ? canDownload(url) : block.type !== 'file' && block.type !== 'pdf')

  if (isUploading) {
    return (
      <PlainFrame>
        <div className="bn-file-loading-preview">Loading...</div>
      </PlainFrame>
    )
  }
  if (!url) {
    const kitProps = { block, buttonIcon: <Icon className="size-5" />, editor }
    return (
      <PlainFrame>
        <AddFileButton {...(kitProps as unknown as ComponentProps<typeof AddFileButton>)} />
      </PlainFrame>
    )
  }
  if (hasPreview) return <ShownMedia key={url} block={block} isPdf={isPdf} />
  return (
    <PlainFrame>
      <div className="document-file-row">
        <FileNameWithExtension name={name || url} />
        {canDownload(url) && (
          <MediaDownloadButton
            kind="file"
            onClick={() => void downloadMedia(editor, { kind: 'file', name, url })}
          />
        )}
      </div>
      <MediaCaption caption={caption} />
    </PlainFrame>
  )
}

function PlainFrame({ children }: { children: ReactNode }) {
  return <figure className="bn-file-block-content-wrapper document-file-frame">{children}</figure>
}

const PDF_HEIGHT = 420

/** Looks its file up when it comes near the view. */
function ShownMedia({ block, isPdf }: { block: MediaBlock; isPdf: boolean }) {
  const { caption, name, previewWidth, url } = block.props
  const [isNear, setNear] = useState(false)
  const { address, fail, isBroken } = useMediaAddress(isNear ? url : '')
  if (isBroken) return <MediaErrorView name={name} />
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
  return (
    <MediaFrame address={address} block={block}>
      {width => (
        <DeferredBlockView
          className={`document-media-preview ${width === undefined ? '' : 'document-media-preview--wide'}`}
          minHeight={0}
          placeholder={
            <span
              className={
                isImage ? 'document-image-viewport-placeholder' : 'document-video-preview__placeholder'
              }
              style={{ width: previewWidth }}
            />
          }
          onMount={() => setNear(true)}
        >
          {isImage ? <ImagePreview {...media} fills={width !== undefined} /> : <VideoPreview {...media} />}
        </DeferredBlockView>
      )}
    </MediaFrame>
  )
}
