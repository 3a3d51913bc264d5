/*
 * Draws the menu of a column: its name as an input on top, then the entries for editing, type,
 * filter, sorting, inserting, hiding and deleting. It keeps no state; the entries call straight
 * into the callbacks of the header's props, except for editing and filtering, which go through the
 * menu's own props so that the header can delay them. Renaming and changing the type both report
 * through the same `onChange`, each with only what it changes. A field with a system source shows
 * the type entry disabled, and choosing the type a field already has changes nothing.
 */
import {
  ArrowDownIcon,
  ArrowLeftToLineIcon,
  ArrowRightToLineIcon,
  ArrowUpDownIcon,
  ArrowUpIcon,
  CheckIcon,
  EyeOffIcon,
  ListFilterIcon,
  PencilIcon,
  RefreshCwIcon,
  Trash2Icon,
  XIcon,
} from 'lucide-react'
import {
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '../../controls/dropdown-menu.tsx'
import type { ColumnHeaderProps } from '../editor-types.ts'
import { FieldTypeMenuItems, InsertFieldSubmenu } from './FieldTypeMenu.tsx'
import { RenameFieldInput } from './RenameFieldInput.tsx'

/**
 * What the menu needs beyond the column itself: where it stands, and how it works together with
 * the header that opened it.
 */
export interface ColumnMenuProps {
  /**
   * In pixels from the start of the trigger; a negative value moves the menu to the left.
   */
  alignOffset: number
  /**
   * The header's own props, passed on whole, so the menu and the header show the same field and
   * sorting.
   */
  header: ColumnHeaderProps
  /**
   * Called as the closed menu gives up the focus. Preventing the event's default keeps the focus
   * from returning to the trigger.
   */
  onCloseAutoFocus: (event: Event) => void
  /**
   * For the name input, which is no menu item and so doesn't close the menu when it is done.
   */
  onCloseMenu: () => void
  /** Both open something, and so wait until the menu has closed. */
  onEditProperty: () => void
  onFilter: () => void
}

export function ColumnMenu(props: ColumnMenuProps) {
  const { header } = props
  // A negative `sortIndex` means the column isn't sorted by, and the entry just says "Sort".
  // Otherwise it counts from 0, so 1 is shown as "Sort priority 2".
  const { field, sortDirection, sortIndex } = header
  return (
    <DropdownMenuContent
      align="start"
      alignOffset={props.alignOffset}
      className="w-56"
      onCloseAutoFocus={props.onCloseAutoFocus}
      // The grid around the header has meanings of its own for keys.
      onKeyDown={event => event.stopPropagation()}
      // A press beside the menu takes it away before its name field hears of that.
      onPointerDownOutside={() => (document.activeElement as HTMLElement | null)?.blur()}
    >
      <RenameFieldInput field={field} onChange={header.onChange} onDone={props.onCloseMenu} />
      <DropdownMenuItem onSelect={props.onEditProperty}>
        <PencilIcon />
        Edit property
      </DropdownMenuItem>
      {field.source.kind === 'system' ? (
        <DropdownMenuItem disabled>
          <RefreshCwIcon />
          Change type
        </DropdownMenuItem>
      ) : (
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>
            <RefreshCwIcon />
            Change type
          </DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <FieldTypeMenuItems
              selectedType={field.type}
              onSelect={type => type !== field.type && header.onChange({ type })}
            />
          </DropdownMenuSubContent>
        </DropdownMenuSub>
      )}
      <DropdownMenuSeparator />
      <DropdownMenuItem onSelect={props.onFilter}>
        <ListFilterIcon />
        Filter
      </DropdownMenuItem>
      <DropdownMenuSub>
        <DropdownMenuSubTrigger>
          <ArrowUpDownIcon />
          {sortIndex < 0 ? 'Sort' : `Sort priority ${sortIndex + 1}`}
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent>
          <DropdownMenuItem onSelect={header.onSortAscending}>
            <ArrowUpIcon />
            Ascending
            {sortDirection === 'asc' && <CheckIcon aria-label="Current order" className="ml-auto" />}
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={header.onSortDescending}>
            <ArrowDownIcon />
            Descending
            {sortDirection === 'desc' && <CheckIcon aria-label="Current order" className="ml-auto" />}
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuItem disabled={!sortDirection} onSelect={header.onClearSort}>
            <XIcon />
            Clear sorting
          </DropdownMenuItem>
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      <DropdownMenuSeparator />
      <InsertFieldSubmenu icon={ArrowLeftToLineIcon} label="Insert left" onSelect={header.onInsertLeft} />
      <InsertFieldSubmenu icon={ArrowRightToLineIcon} label="Insert right" onSelect={header.onInsertRight} />
      <DropdownMenuSeparator />
      <DropdownMenuItem onSelect={header.onHide}>
        <EyeOffIcon />
        Hide column
      </DropdownMenuItem>
      <DropdownMenuItem variant="destructive" onSelect={header.onDelete}>
        <Trash2Icon />
        Delete field
      </DropdownMenuItem>
    </DropdownMenuContent>
  )
}
