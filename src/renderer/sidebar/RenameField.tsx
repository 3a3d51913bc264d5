/*
 * Edits the name of one row and carries the rename through. What is typed is checked against the
 * names beside it on every render, and for a file it is also sent out as a draft. A commit goes to
 * `renameTarget` or `renameFolder`, then either ends the renaming in the panel or shows why it was
 * refused. The panel holds whether a save is under way, this field the text and the last failure.
 */
import { useState } from 'react'
import { parentPath } from '../../shared/file-paths.ts'
import { displayNameWithoutExtension, fileTypeFromName } from '../../shared/file-types.ts'
import { awaitChange } from '../base/keyboard.ts'
import { useStoreValue } from '../base/value-store.ts'
import { useDirectoryListing } from '../files/directory-listings.ts'
import { checkNewName, refusalOf } from '../files/file-title-check.ts'
import { renameFolder } from '../files/project-files.ts'
import { renameTarget } from '../files/rename-target.ts'
import { InlineRenameInput } from '../surface/InlineRenameInput.tsx'
import { dispatchTitleDraftEvent } from '../workspace/title-drafts.ts'
import type { FileRowRef, FilesPanel } from './files-panel.ts'

/**
 * Shared by all fields, so no two of them send drafts under the same id.
 */
let lastOperationId = 0

/** Renames a file or folder in its row. A file's name is a title too, so what is typed shows wherever the file is open. */
export function RenameField({ entry, id, panel }: FileRowRef & { panel: FilesPanel }) {
  const { kind, name, path } = entry
  const fileType = kind === 'file' ? fileTypeFromName(name) : undefined
  // A recognized extension is left out of the text to edit. Folders and files of unknown type show
  // their whole name.
  const shownName = fileType ? displayNameWithoutExtension(name, fileType) : name
  const siblings = useDirectoryListing(parentPath(path))
  // Drawn once when the field mounts and kept while typing, so draft, cancel and rename of one
  // edit carry the same id.
  const [operationId] = useState(() => ++lastOperationId)
  const [typed, setTyped] = useState(shownName)
  const isSaving = useStoreValue(panel.state, ({ renamingRow }) => renamingRow?.isSaving ?? false)
  const [failure, setFailure] = useState<string>()
  // Built for folders as well, but used only behind a check that `kind` is 'file'.
  const target = { filePath: path, kind: 'file' } as const

  // Until the listing is there the name is checked against an empty list.
  const check = checkNewName(path, typed, siblings ?? [], kind)
  // A name that is being saved is taken by itself, as soon as the disk shows it.
  const isUsable = isSaving || check.kind === 'available' || check.kind === 'unchanged'

  function cancel() {
    if (kind === 'file') dispatchTitleDraftEvent('corvana:workspace-title-cancel', { operationId, target })
    panel.endRename(id)
  }

  async function commit(title: string) {
    // Goes through `cancel` so that a file's draft is withdrawn elsewhere too.
    if (check.kind === 'unchanged') {
      cancel()
      return
    }
    setFailure(undefined)
    // The message shows only if the panel accepts the refusal for this row.
    const refuse = (problem: string) => panel.refuseName(id, problem) && setFailure(problem)
    try {
      const renaming =
        kind === 'file' ? renameTarget({ operationId, target, title }) : renameFolder(path, title)
      panel.saveName(id)
      // The system may tell of the new name first, and this field goes with the old one.
      const refused = await awaitChange(renaming)
      // Undefined means the rename went through. A string is the reason it didn't.
      if (refused === undefined) panel.endRename(id)
      else refuse(refused)
    } catch (error) {
      console.warn('Failed to rename a folder.', error)
      refuse((error instanceof Error && error.message) || 'Operation failed. Please try again.')
    }
  }

  return (
    <InlineRenameInput
      ariaLabel={`Rename ${shownName}`}
      canSubmit={isUsable}
      cancelOnEmptyBlur
      error={isUsable ? failure : typed.trim() ? refusalOf(check) : undefined}
      pending={isSaving}
      value={shownName}
      onCancel={cancel}
      onCommit={text => void commit(text)}
      onDraft={text => {
        setTyped(text)
        // The old failure was about the old text.
        setFailure(undefined)
        if (kind !== 'file') return
        dispatchTitleDraftEvent('corvana:workspace-title-draft', { operationId, target, title: text })
      }}
    />
  )
}
