/*
 * Shows a file waiting in the composer as a chip, and gives a working picture a preview on click
 * and a hover card. While the file is absent the chip has a spinner; after that AttachmentIcon
 * draws it and reports through onBroken when a picture fails to load. That report turns off both
 * previews together. The chip and the card's picture each carry an ImageAssetMenu, whose opening
 * and closing steer the card.
 */
import { type ReactNode, useState } from 'react'
import { openImagePreview } from '../../base/image-preview.ts'
import { HoverCard, HoverCardContent, HoverCardTrigger } from '../../controls/hover-card.tsx'
import { Spinner } from '../../controls/spinner.tsx'
import { attachmentKind } from '../messages/attachment-kind.ts'
import type { FilePart } from '../messages/types.ts'
import { AttachmentIcon } from './AttachmentIcon.tsx'
import { Chip } from './Chip.tsx'
import { ImageAssetMenu } from './ImageAssetMenu.tsx'

export interface AttachmentChipProps {
  /** Absent while it is being stored. */
  file?: FilePart
  name: string
  onRemove?: () => void
}

/** A file of a message that isn't sent yet. A picture shows itself. */
export function AttachmentChip({ file, name, onRemove }: AttachmentChipProps) {
  const [isBroken, setBroken] = useState(false)
  // The media type comes with the stored file, so until then the name has to tell the kind.
  const kind = attachmentKind(name, file?.mediaType ?? '')
  // The check for undefined also lets the code below read file.url without a guard. A broken
  // picture keeps its chip, but has no preview.
  const isPicture = file !== undefined && kind === 'image' && !isBroken
  const chip = (
    <Chip
      data-agent-attachment-kind={kind}
      icon={
        file ? (
          <AttachmentIcon file={file} onBroken={() => setBroken(true)} />
        ) : (
          <Spinner aria-label="Preparing attachment" />
        )
      }
      label={name}
      open={
        isPicture
          ? { label: `Preview ${name}`, onOpen: () => void openImagePreview(name, file.url) }
          : undefined
      }
      remove={onRemove && { label: `Remove ${name}`, onRemove }}
    />
  )
  return isPicture ? <ImageHoverPreview file={file}>{chip}</ImageHoverPreview> : chip
}

/** Its picture, a moment after the pointer has come. Both have the picture's menu, and one thing shows at a time. */
function ImageHoverPreview({ children, file }: { children: ReactNode; file: FilePart }) {
  // Follows the pointer, except that a change in the chip's own menu sets it to false, so the card
  // gives way to that menu.
  const [isOpen, setOpen] = useState(false)
  // True while the menu of the picture in the card is open. It holds the card open even after the
  // pointer has left, since that menu hangs on a picture inside the card.
  const [hasMenu, setHasMenu] = useState(false)
  return (
    <HoverCard closeDelay={100} open={isOpen || hasMenu} openDelay={120} onOpenChange={setOpen}>
      <HoverCardTrigger asChild>
        <div>
          <ImageAssetMenu file={file} onOpenChange={() => setOpen(false)}>
            {children}
          </ImageAssetMenu>
        </div>
      </HoverCardTrigger>
      <HoverCardContent align="start" className="w-auto p-1.5" side="top" sideOffset={8}>
        <ImageAssetMenu file={file} onOpenChange={setHasMenu}>
          <img alt={`Preview ${file.filename}`} className="max-h-60 max-w-60 rounded-md" src={file.url} />
        </ImageAssetMenu>
      </HoverCardContent>
    </HoverCard>
  )
}
