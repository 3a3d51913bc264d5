import type { ReactNode } from 'react'
import { openImagePreview } from '../../base/image-preview.ts'
import { HoverCard, HoverCardContent, HoverCardTrigger } from '../../controls/hover-card.tsx'
import { Spinner } from '../../controls/spinner.tsx'
import { FileIcon } from '../../icons/FileIcon.tsx'
import { attachmentKind } from '../messages/attachment-kind.ts'
import type { FilePart } from '../messages/types.ts'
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
  const kind = attachmentKind(name, file?.mediaType ?? '')
  const isPicture = file !== undefined && kind === 'image'
  const chip = (
    <Chip
      data-agent-attachment-kind={kind}
      icon={file ? <AttachmentIcon file={file} kind={kind} /> : <Spinner aria-label="Preparing attachment" />}
      label={name}
      open={
        isPicture
          ? { label: `Preview ${name}`, onOpen: () => void openImagePreview(name, file.url) }
          : undefined
      }
      remove={onRemove && { label: `Remove ${name}`, onRemove }}
    />
  )
  if (!isPicture) return chip
  return (
    <ImageHoverPreview file={file}>
      <ImageAssetMenu file={file}>{chip}</ImageAssetMenu>
    </ImageHoverPreview>
  )
}

function AttachmentIcon({ file, kind }: { file: FilePart; kind: string }) {
  const className = 'size-5 shrink-0 rounded-sm object-cover'
  if (kind === 'image') return <img alt="" className={className} src={file.url} />
  if (kind === 'video') return <video muted className={className} preload="metadata" src={file.url} />
  return <FileIcon className="size-4 shrink-0" name={file.filename} />
}

function ImageHoverPreview({ children, file }: { children: ReactNode; file: FilePart }) {
  return (
    <HoverCard closeDelay={100} openDelay={120}>
      <HoverCardTrigger asChild>
        <div>{children}</div>
      </HoverCardTrigger>
      <HoverCardContent align="start" className="w-auto p-1.5" side="top" sideOffset={8}>
        <img alt={`Preview ${file.filename}`} className="max-h-60 max-w-60 rounded-md" src={file.url} />
      </HoverCardContent>
    </HoverCard>
  )
}
