/*
 * Draws the header cell of one column and sorts out what a click, a double click, Enter or a press
 * on it means. The column menu and the property editor hang on the same element, the editor as a
 * popover anchored to it. What the menu opens is first put in `afterMenu` and run only when the
 * closing menu gives up the focus, so the two don't contend for it. Selecting, dragging, sorting
 * and filtering are left to the callbacks in the props.
 */
import { ArrowUpIcon, ChevronDownIcon } from 'lucide-react'
import { type SyntheticEvent, useRef, useState } from 'react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { DropdownMenu, DropdownMenuTrigger } from '../../controls/dropdown-menu.tsx'
import { Popover, PopoverAnchor } from '../../controls/popover.tsx'
import type { ColumnHeaderProps } from '../editor-types.ts'
import { leaveCells } from '../take-keyboard.ts'
import { ColumnMenu } from './ColumnMenu.tsx'
import { FieldPropertyEditor } from './FieldPropertyEditor.tsx'
import { fieldTypeIcon } from './field-type-icon.ts'

/** Names a column, shows how it is sorted, and opens what changes it. */
export function ColumnHeader(props: ColumnHeaderProps) {
  const { field, menuOpen, onMenuOpenChange, sortDirection, sortIndex } = props
  // Holds both whether the editor is open and since when: undefined means closed.
  const [openedAt, setOpenedAt] = useState<number>()
  // The step chosen in the menu, waiting for it to close. A ref will do, as nothing drawn depends
  // on it.
  const afterMenu = useRef<() => void>(undefined)
  const header = useRef<HTMLDivElement>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  const Icon = fieldTypeIcon(field.type, field.role)
  const openEditor = () => setOpenedAt(Date.now())

  /** The menu and the editor are drawn elsewhere, but their events pass through here too. */
  function isOwn(event: SyntheticEvent): boolean {
    // React passes events up along its component tree, even from content placed elsewhere in the
    // page, so only the DOM can tell whether the target lies in this header. The menu button and
    // text inputs are left to handle their own events.
    const target = event.target as Element
    return (
      event.currentTarget.contains(target) &&
      !target.closest('[data-multi-table-field-menu-trigger], input, textarea')
    )
  }

  // The menu is aligned to its trigger at the right end, but should start where the header does.
  // With the header at 200 and the trigger at 340 this gives -140.
  const menuOffset = () =>
    (header.current?.getBoundingClientRect().left ?? 0) - (trigger.current?.getBoundingClientRect().left ?? 0)

  return (
    <Popover open={openedAt !== undefined} onOpenChange={open => !open && setOpenedAt(undefined)}>
      <PopoverAnchor asChild>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the name in it is the button for the keyboard */}
        <div
          ref={header}
          className="group/header flex h-full w-full min-w-0 items-center gap-1.5 px-2"
          data-multi-table-column-drag-handle=""
          onClick={event => {
            if (!isOwn(event)) return
            props.onSelect()
            // A click made by a key has a detail of 0. Only a click of the pointer leaves the
            // cells, so the keyboard stays on the name button.
            if (event.detail > 0) leaveCells(event.currentTarget)
          }}
          onDoubleClick={event => {
            // The two clicks of a double click come first, so the column has been selected by
            // then.
            if (isOwn(event)) openEditor()
          }}
          onKeyDown={event => {
            if (event.key !== 'Enter' || !isOwn(event)) return
            // Without this, Enter would also click the name button and select the column. Space
            // still does that.
            event.preventDefault()
            event.stopPropagation()
            openEditor()
          }}
          onPointerDown={event => {
            if (isOwn(event)) props.onPointerReorderStart(event)
          }}
        >
          <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          <button
            aria-label={`Select the ${field.name} column`}
            className="focus-ring-inset min-w-0 truncate rounded-sm text-left font-medium text-muted-foreground"
            title={openedAt !== undefined || menuOpen ? undefined : field.name}
            type="button"
          >
            {field.name}
          </button>
          {sortDirection && (
            <span className="flex shrink-0 items-center text-(--multi-table-accent) text-2xs tabular-nums">
              <ArrowUpIcon
                aria-label={sortDirection === 'asc' ? 'Sorted ascending' : 'Sorted descending'}
                className={cn('size-3.5', sortDirection === 'desc' && 'rotate-180')}
                role="img"
              />
              {sortIndex + 1}
            </span>
          )}
          <DropdownMenu open={menuOpen} onOpenChange={onMenuOpenChange}>
            <DropdownMenuTrigger asChild>
              <Button
                ref={trigger}
                aria-label={`${field.name} property menu`}
                className="ml-auto opacity-0 focus-visible:opacity-100 group-hover/header:opacity-100 data-[state=open]:opacity-100"
                data-multi-table-field-menu-trigger=""
                size="icon-xs"
                title="Open column menu"
                variant="ghost"
              >
                <ChevronDownIcon />
              </Button>
            </DropdownMenuTrigger>
            {menuOpen && (
              <ColumnMenu
                alignOffset={menuOffset()}
                header={props}
                onCloseAutoFocus={event => {
                  const action = afterMenu.current
                  // With nothing waiting, as after Escape, the focus goes back to the trigger as
                  // usual.
                  if (!action) return
                  // Emptied before it runs, or the next closing of the menu would run it again.
                  afterMenu.current = undefined
                  // Keeps the focus from going back to the trigger and away from what the action
                  // opens.
                  event.preventDefault()
                  action()
                }}
                onCloseMenu={() => onMenuOpenChange(false)}
                onEditProperty={() => {
                  afterMenu.current = openEditor
                }}
                onFilter={() => {
                  afterMenu.current = () => {
                    // The property editor is closed first, so that it doesn't stay open beside the
                    // filter.
                    setOpenedAt(undefined)
                    props.onFilter()
                  }
                }}
              />
            )}
          </DropdownMenu>
        </div>
      </PopoverAnchor>
      {openedAt !== undefined && (
        <FieldPropertyEditor
          field={field}
          openedAt={openedAt}
          onChange={props.onChange}
          onClose={() => setOpenedAt(undefined)}
        />
      )}
    </Popover>
  )
}
