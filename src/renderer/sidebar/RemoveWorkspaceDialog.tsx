/*
 * Asks for confirmation in a dialog that keeps no state and removes nothing itself. The caller
 * decides through `open` whether it shows, does the work in `onConfirm` and reports progress back
 * through `deleting`.
 */
import { XIcon } from 'lucide-react'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '../controls/alert-dialog.tsx'
import { BrandLogo } from '../controls/brand-logo.tsx'

export interface RemoveWorkspaceDialogProps {
  /**
   * The caller owns this value. The dialog only asks for a change through `onOpenChange`.
   */
  open: boolean
  /**
   * Runs on a click on the destructive button. Its result isn't awaited here, so a failure is for
   * the caller to catch and show.
   */
  onConfirm: () => void
  /**
   * Gets the wished state. If the caller doesn't pass it back in `open`, the dialog stays as it
   * is.
   */
  onOpenChange: (open: boolean) => void
  /** What happens next, where that isn't obvious. */
  detail?: string
  /**
   * Disables both buttons of the footer, so that a removal under way can't be confirmed a second
   * time.
   */
  deleting?: boolean
}

/** Asks before a workspace leaves the list. */
export function RemoveWorkspaceDialog({
  deleting = false,
  detail,
  onConfirm,
  onOpenChange,
  open,
}: RemoveWorkspaceDialogProps) {
  return (
    <AlertDialog open={open} onOpenChange={onOpenChange}>
      <AlertDialogContent className="max-w-md">
        <BrandLogo aria-hidden className="h-6 self-start" />
        <AlertDialogHeader>
          <AlertDialogTitle>Remove workspace from Corvana?</AlertDialogTitle>
          <AlertDialogDescription>
            This removes the workspace from Corvana only. Your local folder and files will remain on your
            computer.
          </AlertDialogDescription>
          {detail && <p className="text-muted-foreground">{detail}</p>}
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={deleting} variant="secondary">
            Keep workspace
          </AlertDialogCancel>
          <AlertDialogAction disabled={deleting} variant="destructive" onClick={onConfirm}>
            Remove workspace
          </AlertDialogAction>
        </AlertDialogFooter>
        <AlertDialogCancel
          aria-label="Cancel"
          className="absolute top-3 right-3"
          size="icon-sm"
          title="Cancel"
          variant="ghost"
        >
          <XIcon />
        </AlertDialogCancel>
      </AlertDialogContent>
    </AlertDialog>
  )
}
