/*
 * Collects an optional name and an optional parent folder, creates the workspace over `ipc` and
 * hands the result to its owner. Submitting runs one creation at a time, and the owner learns
 * through onBusyChange when it starts and ends. After a failure the form can be sent again. After
 * a success it stays locked until the owner replaces it.
 */
import { FolderIcon, XIcon } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { lastPathSegment } from '../../shared/file-paths.ts'
import type { NewWorkspaceDialogResult } from '../../shared/window-records.ts'
import { ipc } from '../base/ipc.ts'
import { Button } from '../controls/button.tsx'
import { DialogFooter } from '../controls/dialog.tsx'
import { FieldError } from '../controls/field.tsx'
import { Input } from '../controls/input.tsx'
import { Spinner } from '../controls/spinner.tsx'

export interface NewWorkspaceFormProps {
  /**
   * Called on mount and whenever creating starts or stops. It should keep its identity between
   * renders, because the form's effect depends on it.
   */
  onBusyChange: (busy: boolean) => void
  onCancel: () => void
  /**
   * Resolves to null when no folder was chosen. A rejection is shown as an error in the form.
   */
  onChooseFolder: () => Promise<string | null>
  /** The form is done when this is: it takes no further order and has to be replaced. */
  onCreated: (workspace: NewWorkspaceDialogResult) => Promise<void>
}

export function NewWorkspaceForm({
  onBusyChange,
  onCancel,
  onChooseFolder,
  onCreated,
}: NewWorkspaceFormProps) {
  const [name, setName] = useState('')
  const [folder, setFolder] = useState<string>()
  const [isCreating, setCreating] = useState(false)
  const [error, setError] = useState<string>()
  // Known at once, where the state is known only after the next drawing.
  const isStarted = useRef(false)

  // Reports false on mount too, so a form that replaces another also resets the owner's busy
  // state. While creating, the listener cancels `beforeunload` to hold the page open until the
  // request has settled, and the cleanup removes it again.
  useEffect(() => {
    onBusyChange(isCreating)
    if (!isCreating) return
    const stay = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', stay)
    return () => window.removeEventListener('beforeunload', stay)
  }, [isCreating, onBusyChange])

  async function chooseFolder() {
    try {
      const chosen = await onChooseFolder()
      // On null the folder chosen earlier stays.
      if (chosen !== null) setFolder(chosen)
    } catch {
      setError("Couldn't open the folder picker. Please try again.")
    }
  }

  async function create(event: FormEvent) {
    // The browser's own form submission would load the page anew and lose the state.
    event.preventDefault()
    // A second submit can arrive before the disabled button is drawn, when `isCreating` still
    // reads false. The ref already reads true by then.
    if (isStarted.current) return
    isStarted.current = true
    setCreating(true)
    setError(undefined)
    try {
      // "  Notes " is sent as "Notes". The folder goes along as the parent path, and stays
      // undefined if none was picked. The name and root path passed on below come from the reply,
      // not from the input.
      const { name: createdName, rootPath } = await ipc.client.workspace.createWorkspace({
        name: name.trim(),
        parentPath: folder,
        template: 'empty',
      })
      await onCreated({ name: createdName, rootPath })
    } catch (failure) {
      // Released only on failure. After success the mark stays set, so the form can't create a
      // second workspace although `isCreating` goes back to false.
      isStarted.current = false
      // Falls back to the general text when the failure is not an Error or has an empty message.
      setError(
        (failure instanceof Error && failure.message) || "Couldn't create the project. Please try again.",
      )
    } finally {
      setCreating(false)
    }
  }

  // Neither field is required, so an untouched form can be submitted. Both states of the folder
  // area have the same height, so choosing or clearing a folder doesn't move what lies below.
  return (
    <form className="flex flex-col gap-4" onSubmit={create}>
      <Input
        autoFocus
        aria-label="Workspace name"
        maxLength={255}
        placeholder="Workspace name (optional)"
        value={name}
        onChange={event => setName(event.target.value)}
      />
      <div className="flex flex-col gap-1.5">
        <span className="font-medium">Folder path</span>
        {folder === undefined ? (
          <Button
            variant="outline"
            aria-label="Add folder"
            disabled={isCreating}
            className="h-[97px] flex-col gap-2 border-dashed font-normal text-muted-foreground"
            onClick={chooseFolder}
          >
            <FolderIcon className="size-5" />
            Choose a folder for this workspace
          </Button>
        ) : (
          <div className="flex h-[97px] flex-col rounded-md border border-input" title={folder}>
            <p className="flex min-h-0 flex-1 items-center gap-1 px-3">
              <span className="shrink-0 text-muted-foreground">Your work will live in</span>
              <strong className="truncate font-semibold">{lastPathSegment(folder)}</strong>
            </p>
            <div className="flex min-h-0 flex-1 items-center gap-2 border-t px-3">
              <FolderIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
              <span className="min-w-0 flex-1 truncate text-muted-foreground">{folder}</span>
              <Button
                variant="ghost"
                size="icon-sm"
                aria-label="Clear selected folder"
                disabled={isCreating}
                onClick={() => setFolder(undefined)}
              >
                <XIcon />
              </Button>
            </div>
          </div>
        )}
        <FieldError>{error}</FieldError>
      </div>
      <DialogFooter>
        <Button variant="outline" disabled={isCreating} onClick={onCancel}>
          Cancel
        </Button>
        <Button type="submit" aria-label="Create workspace" disabled={isCreating}>
          {isCreating && <Spinner aria-hidden />}
          {isCreating ? 'Creating workspace' : 'Create workspace'}
        </Button>
      </DialogFooter>
    </form>
  )
}
