/*
 * Hosts the form that creates a workspace and ties it to the window's closing, resetting and busy
 * state. The form reports when it is creating, and this component passes that on to `browser` and
 * blocks its own ways of closing meanwhile. The component outlives a single use, so the form is
 * emptied by replacing it under a new key.
 */
import { XIcon } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '../controls/dialog.tsx'
import { NewWorkspaceForm } from './NewWorkspaceForm.tsx'
import { closing, unanswered, useHeightReport, windowDialogClass } from './window-page.ts'

const { browser } = window

/** Names a new workspace and gives it a folder. The main window then opens it. */
export function NewWorkspaceDialogWindow() {
  // Used as the form's key. Going from 0 to 1 unmounts the old form and mounts a new one, which
  // drops its name, folder, error and started mark together.
  const [form, setForm] = useState(0)
  const [isBusy, setBusy] = useState(false)
  const heightRef = useHeightReport(browser.resizeNewWorkspaceDialog)

  const clearForm = useCallback(() => setForm(count => count + 1), [])
  // What the subscription returns is handed to React as the effect's cleanup.
  useEffect(() => browser.onNewWorkspaceDialogReset(clearForm), [clearForm])

  // Must keep its identity: the form's effect depends on it, and a new function on each render
  // would report the busy state again each time.
  const changeBusy = useCallback((busy: boolean) => {
    setBusy(busy)
    browser.setNewWorkspaceDialogBusy(busy)
  }, [])

  function close() {
    clearForm()
    unanswered(closing(browser.closeNewWorkspaceDialog()))
  }

  // While busy, Escape is swallowed, a request to close is ignored and the close button is
  // disabled. A click outside doesn't close the dialog at any time.
  return (
    <Dialog open onOpenChange={open => !open && !isBusy && close()}>
      <DialogContent
        ref={heightRef}
        showCloseButton={false}
        showOverlay={false}
        className={cn(windowDialogClass, 'max-h-none rounded-none border-0 bg-background')}
        onEscapeKeyDown={event => isBusy && event.preventDefault()}
        onInteractOutside={event => event.preventDefault()}
      >
        <DialogHeader>
          <DialogTitle>Create workspace</DialogTitle>
          <DialogDescription className="sr-only">Name the workspace and choose its folder.</DialogDescription>
        </DialogHeader>
        <NewWorkspaceForm
          key={form}
          onBusyChange={changeBusy}
          onCancel={close}
          onChooseFolder={browser.chooseNewWorkspaceFolder}
          // The main process closes the window by itself: a second request could meet the next dialog.
          onCreated={browser.completeNewWorkspaceDialog}
        />
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label="Close"
          disabled={isBusy}
          className="absolute top-3 right-3"
          onClick={close}
        >
          <XIcon />
        </Button>
      </DialogContent>
    </Dialog>
  )
}
