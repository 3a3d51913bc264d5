/*
 * Lists a message's own files, with a picture for each image that has a url and a label for the
 * rest.
 */
import { ImageAssetMenu } from '../composer/ImageAssetMenu.tsx'
import { isArtifactFilePart } from '../messages/message-parts.ts'
import type { ChatMessage } from '../messages/types.ts'
import { FileLabel, PictureButton } from './PictureButton.tsx'

/** What the user sent along with the words. */
export function MessageAttachments({ message }: { message: ChatMessage }) {
  // Returning the part or an empty array filters and narrows the type in one step. Files without
  // an assetRef get index and name as their key, so two with the same name stay apart.
  const files = message.parts.flatMap(part => (part.type === 'file' && !isArtifactFilePart(part) ? part : []))
  if (files.length === 0) return null
  return (
    <ul className="flex max-w-full flex-wrap items-end justify-end gap-1.5">
      {files.map((file, index) => (
        <li key={file.assetRef ?? `${index} ${file.filename}`} className="min-w-0">
          {file.mediaType.startsWith('image/') && file.url ? (
            <ImageAssetMenu file={file}>
              <PictureButton className="h-24 max-w-48 rounded-lg border object-cover" file={file} />
            </ImageAssetMenu>
          ) : (
            <FileLabel file={file} />
          )}
        </li>
      ))}
    </ul>
  )
}
