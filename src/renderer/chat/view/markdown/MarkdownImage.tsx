/*
 * Draws an image as a button that opens the same source in a dialog, bounded by the window's size.
 * One label serves as alternative text, as part of the button's name and as the dialog's hidden
 * title.
 */
import { XIcon } from 'lucide-react'
import { Button } from '../../../controls/button.tsx'
import { Dialog, DialogClose, DialogContent, DialogTitle, DialogTrigger } from '../../../controls/dialog.tsx'

const MAX_LABEL = 512

/**
 * `height` and `width` apply to the small picture only.
 */
export interface MarkdownImageProps {
  alt?: string
  height?: number | string
  src?: string
  width?: number | string
}

/** A picture in a text; a click shows it large. */
export function MarkdownImage({ alt, height, src, width }: MarkdownImageProps) {
  // Without a source there is no button either, so nothing empty can be focused.
  if (!src) return null
  // `||` lets a blank `alt` fall back too, which `??` would not.
  const label = (alt?.trim() || 'Image preview').slice(0, MAX_LABEL)
  return (
    <Dialog>
      <DialogTrigger asChild>
        <button type="button" aria-label={`Preview ${label}`} className="focus-ring chat-image">
          <img alt={label} height={height} src={src} width={width} />
        </button>
      </DialogTrigger>
      <DialogContent aria-describedby={undefined} className="w-fit max-w-[72vw] p-2" showCloseButton={false}>
        <DialogTitle className="sr-only">{label}</DialogTitle>
        <img alt={label} className="max-h-[72vh] max-w-full object-contain" src={src} />
        <DialogClose asChild>
          <Button
            aria-label="Close image preview"
            className="absolute top-3 right-3"
            size="icon-sm"
            variant="secondary"
          >
            <XIcon />
          </Button>
        </DialogClose>
      </DialogContent>
    </Dialog>
  )
}
