import { FileBlockWrapper, ResizableFileBlockWrapper, useResolveUrl } from '@blocknote/react'
import { FileXIcon, ImageIcon, MusicIcon, VideoIcon } from 'lucide-react'
import { type ComponentProps, useState } from 'react'

type FrameProps = ComponentProps<typeof FileBlockWrapper>

/** The kit types its frames for its own file block; pictures, videos and sounds have the same props and more. */
export interface MediaViewProps {
  block: {
    type: string
    props: { caption: string; name: string; previewWidth?: number; showPreview: boolean; url: string }
  }
  editor: unknown
}

const ICONS = { audio: MusicIcon, image: ImageIcon, video: VideoIcon }

/** A picture, a video or a sound, or the button that chooses its file. */
export function MediaView(view: MediaViewProps) {
  const { previewWidth, name, showPreview, url } = view.block.props
  const type = view.block.type as keyof typeof ICONS
  const { downloadUrl, loadingState } = useResolveUrl(url)
  const [brokenAddress, setBrokenAddress] = useState<string>()
  const isBroken = loadingState === 'error' || (downloadUrl !== undefined && downloadUrl === brokenAddress)
  if (url && showPreview && isBroken) return <MediaErrorView name={name} />

  const Icon = ICONS[type]
  const frame = { ...view, buttonIcon: <Icon className="size-5" /> } as unknown as FrameProps
  const media = {
    contentEditable: false,
    draggable: false,
    onError: () => setBrokenAddress(downloadUrl),
    src: downloadUrl,
  }
  if (type === 'audio') {
    return (
      <FileBlockWrapper {...frame}>
        <audio className="bn-audio" controls {...media} />
      </FileBlockWrapper>
    )
  }
  const visual = { ...media, className: 'bn-visual-media', width: previewWidth }
  return (
    // The kit's frame keeps the width that it started with, even when a change of it is undone.
    <ResizableFileBlockWrapper key={previewWidth} {...frame}>
      {type === 'image' ? <img alt={name} {...visual} /> : <video controls {...visual} />}
    </ResizableFileBlockWrapper>
  )
}

function MediaErrorView({ name }: { name: string }) {
  return (
    <figure className="bn-file-block-content-wrapper">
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
