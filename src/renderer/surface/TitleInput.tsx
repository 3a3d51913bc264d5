import { useEffect, useState } from 'react'
import type { FileNameCheck } from '../../shared/entry-names.ts'
import { useStoreValue } from '../base/value-store.ts'
import type { TitleTarget } from '../base/window-events.ts'
import { directoryListings } from '../files/directory-listings.ts'
import { checkFileTitle, checkNewName, readNamesBeside, refusalOf } from '../files/file-title-check.ts'
import { dispatchTitleDraftEvent } from '../workspace/title-drafts.ts'
import { useWorkspace } from '../workspace/workspace-store.ts'
import { InlineRenameInput } from './InlineRenameInput.tsx'

const MAX_LENGTH = 80

export interface TitleInputProps {
  target: TitleTarget
  /** The title to start from. */
  title: string
  /** Names the field, when it doesn't start from the whole title. */
  label?: string
  placeholder?: string
  /** An empty title gives the naming back to the Task. */
  canBeEmpty?: boolean
  source?: 'header'
  /** The edit has ended, one way or the other. */
  onDone: () => void
}

/**
 * Edits the title of a Task, a group or a file in place. Every other view of the title follows what is typed. A
 * file's title is its name on disk: one that can't be used is refused here, before anyone sees it.
 */
export function TitleInput({
  canBeEmpty = false,
  label,
  onDone,
  placeholder,
  source,
  target,
  title,
}: TitleInputProps) {
  const checkName = useFileNameCheck(target)
  const [startedFrom, setStartedFrom] = useState(title)
  const [typed, setTyped] = useState<string>()
  // Somebody else may give it a title meanwhile. What the user has typed stays.
  if (typed === undefined && startedFrom !== title) setStartedFrom(title)
  const shown = typed ?? startedFrom
  const name = checkName(shown)
  const isUsable = ({ kind }: FileNameCheck) => kind === 'available' || kind === 'unchanged'

  function cancel() {
    dispatchTitleDraftEvent('corvana:workspace-title-cancel', { target })
    onDone()
  }

  return (
    <InlineRenameInput
      ariaLabel={`Rename ${label ?? title}`}
      canSubmit={isUsable(name)}
      cancelOnEmptyBlur={!canBeEmpty}
      commitEmpty={canBeEmpty}
      endsOnRow={target.kind === 'group'}
      error={shown.trim() ? refusalOf(name) : undefined}
      maxLength={MAX_LENGTH}
      placeholder={placeholder}
      value={startedFrom}
      onCancel={cancel}
      onCommit={text => {
        if (target.kind === 'file' && name.kind === 'unchanged') return cancel()
        dispatchTitleDraftEvent('corvana:workspace-title-commit', { target, title: text })
        onDone()
      }}
      onDraft={text => {
        setTyped(text)
        if (!isUsable(checkName(text))) return
        dispatchTitleDraftEvent('corvana:workspace-title-draft', { source, target, title: text })
      }}
    />
  )
}

/** Judges a title as its file's name; others are all free. Until the names beside it are known the disk refuses taken ones. */
function useFileNameCheck(target: TitleTarget): (value: string) => FileNameCheck {
  const rootPath = useWorkspace(workspace => workspace?.rootPath)
  const filePath = target.kind === 'file' ? target.filePath : undefined
  const listings = useStoreValue(directoryListings)

  useEffect(() => {
    if (filePath !== undefined && rootPath !== undefined) void readNamesBeside(filePath, rootPath)
  }, [filePath, rootPath])

  return value =>
    filePath === undefined
      ? { candidateName: value, kind: 'available' }
      : (checkFileTitle(filePath, value, listings) ?? checkNewName(filePath, value, []))
}
