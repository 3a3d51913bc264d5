/*
 * Shows one image or video in a dialog that keeps no open state of its own: it is open for as long
 * as its parent renders it. Closing only calls `onClose`, after which the parent has to stop
 * rendering it.
 */
import { Dialog, DialogContent, DialogTitle } from '../../controls/dialog.tsx'

/** A picture or a video as large as the window allows. */
export function ExpandedMedia({
  address,
  kind,
  name,
  onClose,
}: {
  address: string
  kind: string
  name: string
  onClose: () => void
}) {
  // A press on the media bubbles up to the content as well, so only one whose target is the
  // content itself closes the dialog.
  return (
    <Dialog open onOpenChange={isOpen => !isOpen && onClose()}>
      <DialogContent
        aria-describedby={undefined}
        className="h-[calc(100%-4rem)] max-h-none w-[calc(100%-4rem)] max-w-none items-center justify-center border-none bg-transparent shadow-none"
        showCloseButton={false}
        onPointerDown={event => event.target === event.currentTarget && onClose()}
      >
        <DialogTitle className="sr-only">{kind === 'image' ? 'Image' : 'Video'} preview</DialogTitle>
        {kind === 'image' ? (
          <img
            alt={name || 'Expanded image'}
            className="max-h-[80vh] max-w-[80vw] object-contain"
            src={address}
          />
        ) : (
          <video controls className="max-h-[80vh] max-w-[80vw]" src={address}>
            <track kind="captions" />
          </video>
        )}
      </DialogContent>
    </Dialog>
  )
}
