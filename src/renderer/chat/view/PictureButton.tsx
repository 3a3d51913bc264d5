import type { ComponentProps } from 'react'
import { openImagePreview } from '../../base/image-preview.ts'
import type { FilePart } from '../messages/types.ts'

/** A picture of the chat. A click shows it large. */
export function PictureButton({ file, ...props }: ComponentProps<'img'> & { file: FilePart }) {
  const name = file.filename || 'image.png'
  return (
    <button
      type="button"
      aria-label={`Preview ${name}`}
      className="focus-ring block max-w-full cursor-zoom-in rounded-lg"
      onClick={() => void openImagePreview(name, file.url)}
    >
      <img {...props} alt={name} src={file.url} />
    </button>
  )
}
