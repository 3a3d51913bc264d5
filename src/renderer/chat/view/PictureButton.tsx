/*
 * Shows a picture as a button that opens its preview, and turns into a plain label with icon and
 * name when the image fails to load.
 */
import { type ComponentProps, useState } from 'react'
import { openImagePreview } from '../../base/image-preview.ts'
import { AttachmentIcon } from '../composer/AttachmentIcon.tsx'
import type { FilePart } from '../messages/types.ts'

/** A picture of the chat. A click shows it large. One that can't be drawn is a file with a name. */
export function PictureButton({ file, ...props }: ComponentProps<'img'> & { file: FilePart }) {
  // Goes from false to true once, on the image's error event, and stays so while the component is
  // mounted.
  const [isBroken, setBroken] = useState(false)
  // An empty filename gets the default too, which ?? would let through.
  const name = file.filename || 'image.png'
  if (isBroken) return <FileLabel file={file} />
  return (
    <button
      type="button"
      aria-label={`Preview ${name}`}
      className="focus-ring block max-w-full cursor-zoom-in rounded-lg"
      onClick={() => void openImagePreview(name, file.url)}
    >
      <img {...props} alt={name} src={file.url} onError={() => setBroken(true)} />
    </button>
  )
}

export function FileLabel({ file }: { file: FilePart }) {
  return (
    <span className="flex h-7 max-w-48 items-center gap-1.5 rounded-lg border px-2" title={file.filename}>
      <AttachmentIcon file={file} />
      <span className="truncate">{file.filename || 'File'}</span>
    </span>
  )
}
