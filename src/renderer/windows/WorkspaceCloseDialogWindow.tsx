/*
 * Shows the question asked before a close, delete or archive and answers with 'delete' or
 * 'cancel'. useWindowRequest supplies the request, describeWorkspaceCloseRequest turns it into
 * wording, and answer sends the choice over the bridge. Nothing is drawn until a request has
 * arrived.
 */
import { useRef } from 'react'
import type { WorkspaceCloseDialogAnswer } from '../../shared/window-records.ts'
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
import { cn } from '../controls/cn.ts'
import { describeWorkspaceCloseRequest } from './close-confirmation.ts'
import {
  closing,
  unanswered,
  useTransparentPage,
  useWindowRequest,
  useWritingBelow,
  windowDialogClass,
} from './window-page.ts'

/**
 * useWindowRequest has two of these in its effect's dependencies. Inline arrow functions in their
 * place would subscribe and read again on each render.
 */
const { completeWorkspaceCloseDialog, getWorkspaceCloseDialogRequest, onWorkspaceCloseDialogOpen } =
  window.browser

function answer(choice: WorkspaceCloseDialogAnswer): void {
  // If the call fails, closing plays the held keys back here and unanswered swallows the error, so
  // the dialog stays for another try.
  unanswered(closing(completeWorkspaceCloseDialog(choice)))
}

/** Asks before something is closed, deleted or archived. */
export function WorkspaceCloseDialogWindow() {
  useTransparentPage()
  const taken = useWindowRequest(onWorkspaceCloseDialogOpen, getWorkspaceCloseDialogRequest)
  const action = useRef<HTMLButtonElement>(null)
  // Stands before the early return because hooks must run in the same order on each render.
  // Without a request the comparison gives false; a bare undefined would take the hook's default,
  // which is true.
  useWritingBelow(taken?.request.isUnasked === true)
  if (!taken) return null
  const { actionLabel, description, destructive, targetName, title } = describeWorkspaceCloseRequest(
    taken.request,
  )
  return (
    <AlertDialog key={taken.key} open onOpenChange={open => !open && answer('cancel')}>
      <AlertDialogContent
        showOverlay={false}
        className={cn(windowDialogClass, 'h-full max-h-none')}
        onOpenAutoFocus={event => {
          const { isUnasked } = taken.request
          // Without preventDefault the dialog keeps its own choice of first focus, and the
          // destructive button isn't given it here.
          if (destructive && !isUnasked) return
          // An unasked dialog focuses its content, not a button, because useWritingBelow skips
          // keys aimed at a button.
          event.preventDefault()
          // Where nothing can go wrong, Enter does what was asked for.
          const start = isUnasked ? (event.currentTarget as HTMLElement) : action.current
          start?.focus({ preventScroll: true })
        }}
      >
        <BrandLogo aria-hidden className="h-6 shrink-0 self-start" />
        <AlertDialogHeader>
          <AlertDialogTitle className="truncate" title={targetName}>
            {title}
          </AlertDialogTitle>
          <AlertDialogDescription>
            {targetName && (
              <span className="block truncate text-foreground" dir="auto">
                {targetName}
              </span>
            )}
            {description}
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter className="mt-auto">
          <AlertDialogCancel>Cancel</AlertDialogCancel>
          {/* A plain close would answer "cancel" right after it. */}
          <AlertDialogAction
            ref={action}
            variant={destructive ? 'destructive' : 'default'}
            onClick={event => {
              event.preventDefault()
              // The one confirming answer for each kind, also when a terminal is closed or a chat
              // archived.
              answer('delete')
            }}
          >
            {actionLabel}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
