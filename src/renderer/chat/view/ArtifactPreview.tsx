import { ImageAssetMenu } from '../composer/ImageAssetMenu.tsx'
import type { FilePart } from '../messages/types.ts'
import { PictureButton } from './PictureButton.tsx'

/** Something that the agent made, where the chat can show it. */
export function ArtifactPreview({ file }: { file: FilePart }) {
  const { filename, mediaType, url } = file
  const [kind] = mediaType.toLowerCase().split('/')
  if (kind === 'image') {
    return (
      <ImageAssetMenu file={file}>
        <PictureButton className="h-auto max-w-full rounded-lg border" file={file} height={360} width={640} />
      </ImageAssetMenu>
    )
  }
  if (kind === 'video') {
    // biome-ignore lint/a11y/useMediaCaption: nobody has written any
    return <video aria-label={filename} className="max-w-full rounded-lg" controls src={url} />
  }
  if (kind === 'audio') {
    // biome-ignore lint/a11y/useMediaCaption: nobody has written any
    return <audio aria-label={filename} className="w-full" controls src={url} />
  }
  return null
}
