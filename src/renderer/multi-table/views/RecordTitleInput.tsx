/*
 * Edits the title of a record in a text area bound to the draft of the editor's current edit.
 * Typing changes that draft, and the keys that end the edit commit or cancel it, clear the
 * selection and the mark of a new row, and move the focus away.
 */
import { type KeyboardEvent, useState } from 'react'
import { useStoreValue } from '../../controls/value-store.ts'
import { gridCellKey } from '../grid-cells.ts'
import type { TableEditor } from '../table-editor.ts'
import { historyShortcut } from '../table-history.ts'
import { takeKeyboardAtEnd } from '../take-keyboard.ts'
import { UNTITLED } from './record-summary.ts'

/**
 * Stands in the place of a record's title while that is typed. The keyboard goes back to where it came from: to the
 * button that adds the next record.
 */
export function RecordTitleInput({ editor }: { editor: TableEditor }) {
  const edit = useStoreValue(editor.edit)
  // Read in the first render, before takeTitle moves the focus into the text area.
  const [origin] = useState(() => document.activeElement)
  if (!edit) return null
  const { cell, draftValue, id } = edit

  function followKey(event: KeyboardEvent<HTMLTextAreaElement>) {
    event.stopPropagation()
    if (event.nativeEvent.isComposing) return
    const isTakenBack = draftValue === '' && historyShortcut(event) === 'undo'
    const isEnd = event.key === 'Tab' || (event.key === 'Enter' && !event.shiftKey)
    if (!isTakenBack && !isEnd && event.key !== 'Escape') return
    event.preventDefault()
    // Looked up before the edit ends, since the text area may leave the document with it.
    const root = event.currentTarget.closest<HTMLElement>('[data-multi-table-editor]')
    const isNew = editor.state.get().newRow?.id === cell.rowId
    if (isEnd) editor.commitEdit()
    else editor.cancelEdit()
    editor.clearCellSelection()
    // Undo in an empty draft goes through the history, while Escape deletes a row that is still
    // new. Enter and Tab keep it.
    if (isTakenBack) editor.undo()
    else if (isNew && !isEnd) editor.deleteRows([cell.rowId])
    // Whoever opens it again renames it.
    editor.set({ newRow: undefined })
    const isButton = origin instanceof HTMLButtonElement && origin.isConnected
    if (isButton) origin.focus()
    else root?.focus({ preventScroll: true })
  }

  return (
    <textarea
      ref={takeTitle}
      aria-label="Record title"
      className="wrap-anywhere field-sizing-content block w-full resize-none bg-transparent outline-none placeholder:text-muted-foreground"
      data-field-id={cell.fieldId}
      data-multi-table-cell={gridCellKey(cell)}
      data-multi-table-row-id={cell.rowId}
      placeholder={UNTITLED}
      rows={1}
      value={String(draftValue)}
      onChange={event => editor.changeDraft(id, { value: event.target.value })}
      onKeyDown={followKey}
    />
  )
}

/**
 * Being the same function on every render, it is called as a ref only on mounting and, with null,
 * on unmounting. An inline one would take the keyboard again after each typed character.
 */
function takeTitle(element: HTMLTextAreaElement | null): void {
  takeKeyboardAtEnd(element)
  const card = element?.closest('article') ?? element
  card?.scrollIntoView({ block: 'nearest' })
}
