/*
 * Edits a cell's link in a popover with one input for the address and one for the name. Both
 * inputs report through `type`, which hands each keystroke to `onChange`, so the edit can end at
 * any time without a last write. Enter and the button pass through `add`, which holds the edit
 * open while the address isn't valid. The links of the cell are listed below the inputs, to be
 * opened or removed.
 */
import { XIcon } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { Button } from '../../controls/button.tsx'
import { Input } from '../../controls/input.tsx'
import type { CellEditorProps } from '../editor-types.ts'
import { takeKeyboardAtEnd, takeKeyboardSelecting } from '../take-keyboard.ts'
import { attachmentsOf, linkCell, normalizeLinkUrl } from './attachments.ts'
import { CellPopover } from './CellPopover.tsx'
import { openCellLink } from './cell-links.ts'
import { cellTextClass } from './cell-look.ts'
import { notRead } from './cell-problems.ts'
import { walkByArrows } from './walk-by-arrows.ts'

export function LinkCellEditor(props: CellEditorProps) {
  const { field, onChange, onRequestCancel, onRequestCommit, typeAhead, value } = props
  // All links are listed, but the inputs and the cell itself work with the first one.
  const links = attachmentsOf(value, 'link')
  const link = links[0]
  /** What the cell had before anything was typed. */
  const [former] = useState({ cell: typeof value === 'string' ? value : '', link })
  // The key that opened the cell is the first letter of another address.
  const [url, setUrl] = useState(typeAhead ?? link?.url ?? '')
  // Starts from the link's name even if a key opened the cell and replaced the address.
  const [name, setName] = useState(link?.name ?? '')
  const [error, setError] = useState<string>()

  // Opening a link also ends the edit; the outcome of opening isn't waited for.
  function follow() {
    if (!link) return
    void openCellLink(link.url)
    onRequestCommit()
  }

  /** What is typed is part of the cell at once: Tab and a press elsewhere end the edit without asking. */
  function type(typedUrl: string, typedName: string) {
    // The inputs keep the text as typed; only the cell gets the normalized address.
    setUrl(typedUrl)
    setName(typedName)
    setError(undefined)
    // There are three outcomes. A valid address is written as a link. Other text puts the former
    // cell back and adds a problem that names what was typed. An empty or blank address puts the
    // former cell back without a problem, so clearing the input doesn't remove the link.
    // `former.link` is used because `link` is read from `value`, which changes with the typing.
    const address = normalizeLinkUrl(typedUrl)
    if (address !== undefined) onChange(linkCell(address, typedName, former.link))
    else onChange(former.cell, typedUrl.trim() === '' ? undefined : notRead(typedUrl, 'web address'))
  }

  // Writes nothing itself and only decides whether the edit may end. The way to end it is passed
  // in: Enter commits and advances, the button just commits.
  function add(commit: () => void) {
    if (normalizeLinkUrl(url) === undefined) setError('Enter a valid URL')
    else commit()
  }

  function followKey(event: KeyboardEvent) {
    // While an input method is composing, Enter confirms its text and must not end the edit.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    add(props.onRequestCommitAndAdvance)
  }

  // The first button covers the whole cell, and the link's own button lies above it by being
  // `relative`. They are siblings, since a button can't contain another.
  return (
    <CellPopover
      anchor={
        <div className="relative">
          <button
            aria-label={link ? `Edit ${field.name}` : field.name}
            className="absolute inset-0 outline-none"
            data-multi-table-cell-editor=""
            tabIndex={-1}
            title={link?.url}
            type="button"
            onMouseDown={event => event.preventDefault()}
          />
          <div className={cellTextClass}>
            {link ? (
              <button
                aria-label={`Open ${link.name}`}
                className="relative max-w-full truncate text-blue hover:underline"
                tabIndex={-1}
                type="button"
                onClick={follow}
              >
                {link.name}
              </button>
            ) : (
              '\u00a0'
            )}
          </div>
        </div>
      }
      ariaLabel={`${field.name} link`}
      className="flex w-80 flex-col gap-2 p-3"
      onKeyDown={event => {
        // Keys pressed in the inputs bubble up to here, so Escape works from both of them.
        if (event.key === 'Escape') onRequestCancel()
        else walkByArrows(event)
      }}
      onLeave={onRequestCommit}
    >
      <h2 className="font-medium">Add link</h2>
      <Input
        ref={typeAhead === undefined ? takeKeyboardSelecting : takeKeyboardAtEnd}
        aria-invalid={error !== undefined}
        aria-label={`${field.name} link url`}
        data-multi-table-cell-editor=""
        placeholder="https://example.com"
        spellCheck={false}
        value={url}
        onChange={event => type(event.target.value, name)}
        onKeyDown={followKey}
      />
      <Input
        aria-label={`${field.name} link name`}
        placeholder="Link name (optional)"
        value={name}
        onChange={event => type(url, event.target.value)}
        // A name that only tells the address gives way to the first letter.
        onFocus={event => event.target.select()}
        onKeyDown={followKey}
      />
      {error && (
        <p className="text-destructive text-xs" role="alert">
          {error}
        </p>
      )}
      <Button disabled={url.trim() === ''} onClick={() => add(onRequestCommit)}>
        Add link
      </Button>
      {links.map(item => (
        <div key={item.id} className="flex min-h-8 items-center gap-1 border-t pt-2">
          <span className="min-w-0 flex-1 truncate" title={item.url}>
            {item.name}
          </span>
          <Button
            aria-label={`Open ${item.name}`}
            size="sm"
            variant="ghost"
            onClick={() => {
              void openCellLink(item.url)
              onRequestCommit()
            }}
          >
            Open
          </Button>
          <Button
            aria-label={`Remove ${item.name}`}
            size="icon-sm"
            title="Remove"
            variant="ghost"
            onClick={() => {
              // Empties the cell as a whole before the commit, which is the way to get rid of a
              // link here.
              onChange('')
              onRequestCommit()
            }}
          >
            <XIcon />
          </Button>
        </div>
      ))}
    </CellPopover>
  )
}
