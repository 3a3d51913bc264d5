/*
 * Keeps the chosen folder, the name, the busy flag and the last error, with the calls that change
 * them. `choose` fills in the folder; `submit` creates a workspace with it as the parent and hands
 * that to onCreated. Both turn failures into `error` instead of throwing, so a caller may drop
 * their promises.
 */
import { useState } from 'react'
import { errorMessage } from '../../shared/error-message.ts'
import { ipc } from '../base/ipc.ts'

export interface FolderChoice {
  folder: string | undefined
  name: string
  isBusy: boolean
  error: string | undefined
  canSubmit: boolean
  setName(name: string): void
  choose(): Promise<void>
  clear(): void
  submit(): Promise<void>
}

/** The folder that the user is about to work in. It outlives its step, so that going back loses nothing. */
export function useFolderChoice(
  onCreated: (workspace: { name?: string; rootPath: string }) => Promise<void>,
): FolderChoice {
  const [folder, setFolder] = useState<string>()
  const [name, setName] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string>()
  const canSubmit = folder !== undefined && !isBusy

  async function choose() {
    setError(undefined)
    try {
      const chosen = await ipc.client.workspace.chooseWorkspaceFolder()
      // Null leaves an earlier choice as it was.
      if (chosen !== null) setFolder(chosen)
    } catch (failure) {
      console.warn('The folder picker failed.', failure)
      setError("Couldn't open the folder picker. Please try again.")
    }
  }

  // The name that was typed stays.
  function clear() {
    setFolder(undefined)
    setError(undefined)
  }

  async function submit() {
    if (!canSubmit) return
    setBusy(true)
    setError(undefined)
    try {
      // onCreated is awaited inside the same try, so a failure to open is reported like a failure
      // to create.
      await onCreated(
        await ipc.client.workspace.createWorkspace({
          name: name.trim(),
          parentPath: folder,
          template: 'empty',
        }),
      )
    } catch (failure) {
      setError(errorMessage(failure, "Couldn't open the folder. Please try again."))
    } finally {
      setBusy(false)
    }
  }

  return { canSubmit, choose, clear, error, folder, isBusy, name, setName, submit }
}
