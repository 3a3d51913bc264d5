/*
 * Draws the files of a cell in one line, each with a thumbnail and its name. The thumbnail is a
 * picture for images and a plain file icon for the rest.
 */
import { FileIcon } from 'lucide-react'
import type { AttachmentItem } from '../../../shared/multi-table/index.ts'
import { AttachmentImage } from './AttachmentImage.tsx'
import { isImageAttachment } from './attachments.ts'

/**
 * With five files, two chips and "+3" are drawn.
 */
const SHOWN = 2

/** The first files of a cell, and how many more there are. */
export function AttachmentChips({ items }: { items: AttachmentItem[] }) {
  // A no-break space keeps the height of a text line in an empty cell.
  if (items.length === 0) return '\u00a0'
  return (
    <span className="flex min-w-0 items-center gap-1.5">
      {items.slice(0, SHOWN).map(item => (
        <span
          key={item.id}
          className="flex h-7 min-w-0 items-center gap-1.5"
          data-multi-table-attachment-id={item.id}
          title={item.name}
        >
          <AttachmentThumbnail className="size-7" item={item} size={28} />
          <span className="min-w-0 truncate">{item.name}</span>
        </span>
      ))}
      {items.length > SHOWN && (
        <span className="shrink-0 text-muted-foreground text-xs">+{items.length - SHOWN}</span>
      )}
    </span>
  )
}

interface AttachmentThumbnailProps {
  className: string
  item: AttachmentItem
  /**
   * In pixels, for the picture's width and height; `className` has to give the same size, as
   * `size-7` does for 28.
   */
  size: number
}

export function AttachmentThumbnail({ className, item, size }: AttachmentThumbnailProps) {
  // Serves twice: for files that are no image, and while a picture is missing.
  const icon = <FileIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
  if (!isImageAttachment(item)) return icon
  return (
    <AttachmentImage
      alt=""
      attachment={item}
      className={`${className} shrink-0 rounded border object-cover`}
      fallback={icon}
      height={size}
      width={size}
    />
  )
}
