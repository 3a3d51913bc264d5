import { type FormEvent, useState } from 'react'
import { ipc } from '../base/ipc.ts'
import { Button } from '../controls/button.tsx'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../controls/dialog.tsx'
import { Field, FieldDescription, FieldError, FieldLabel } from '../controls/field.tsx'
import { Input } from '../controls/input.tsx'
import type { WorkspaceOpenRequest } from '../workspace/open-project.ts'

export interface NewProjectDialogProps {
  open: boolean
  onCreated: (request: WorkspaceOpenRequest) => Promise<void>
  onOpenChange: (open: boolean) => void
}

/** Asks for a name, and for a folder if the project shall not lie among the application's own. */
export function NewProjectDialog({ onCreated, onOpenChange, open }: NewProjectDialogProps) {
  const [busy, setBusy] = useState(false)
  return (
    // Closed in the middle, it would look as if nothing had been made.
    <Dialog open={open} onOpenChange={open => !busy && onOpenChange(open)}>
      <DialogContent>
        <NewProjectForm
          busy={busy}
          onBusyChange={setBusy}
          onCreated={onCreated}
          onDone={() => onOpenChange(false)}
        />
      </DialogContent>
    </Dialog>
  )
}

function NewProjectForm({
  busy,
  onBusyChange: setBusy,
  onCreated,
  onDone,
}: {
  busy: boolean
  onBusyChange: (busy: boolean) => void
  onCreated: NewProjectDialogProps['onCreated']
  onDone: () => void
}) {
  const [name, setName] = useState('')
  const [folder, setFolder] = useState<string>()
  const [failure, setFailure] = useState<string>()

  async function run(work: () => Promise<void>) {
    setBusy(true)
    setFailure(undefined)
    try {
      await work()
    } catch (error) {
      setFailure((error instanceof Error && error.message) || 'The project could not be created.')
    } finally {
      setBusy(false)
    }
  }

  function create(event: FormEvent) {
    event.preventDefault()
    void run(async () => {
      const created = await ipc.client.workspace.createWorkspace({ name: name.trim(), parentPath: folder })
      await onCreated(created)
      onDone()
    })
  }

  function chooseFolder() {
    void run(async () => setFolder((await ipc.client.workspace.chooseWorkspaceFolder()) ?? folder))
  }

  return (
    <form className="contents" onSubmit={create}>
      <DialogHeader>
        <DialogTitle>New project</DialogTitle>
        <DialogDescription>
          Give it a name. Everything you make in it is kept in one folder.
        </DialogDescription>
      </DialogHeader>
      <Field>
        <FieldLabel htmlFor="new-project-name">Name</FieldLabel>
        <Input
          autoFocus
          id="new-project-name"
          maxLength={200}
          placeholder="Untitled project"
          value={name}
          onChange={event => setName(event.target.value)}
        />
      </Field>
      <Field>
        <FieldLabel>Folder</FieldLabel>
        <div className="flex items-center gap-2">
          <FieldDescription className="min-w-0 flex-1 truncate" title={folder}>
            {folder ?? 'A new folder in Documents/Corvana'}
          </FieldDescription>
          <Button disabled={busy} size="sm" variant="outline" onClick={chooseFolder}>
            Choose…
          </Button>
        </div>
      </Field>
      {failure && <FieldError>{failure}</FieldError>}
      <DialogFooter>
        <Button disabled={busy} variant="outline" onClick={onDone}>
          Cancel
        </Button>
        <Button disabled={busy} type="submit">
          Create project
        </Button>
      </DialogFooter>
    </form>
  )
}
