/*
 * Draws a column header, a menu of field types and a title input for a table. None of them holds
 * state: what they show comes in as props, and what the user does goes out through callbacks.
 */
import { FIELD_TYPE_LABELS, FIELD_TYPES } from '../../shared/multi-table/index.ts'
import { DropdownMenuContent, DropdownMenuItem } from '../controls/dropdown-menu.tsx'
import type { ColumnHeaderProps, FieldTypeMenuContentProps, MultiTableToolbarProps } from './editor-types.ts'

/**
 * A press is reported at once, since only later movement can tell whether it is a drag. A
 * completed click selects the column.
 */
export function PlainColumnHeader({ field, onPointerReorderStart, onSelect }: ColumnHeaderProps) {
  return (
    <button
      aria-label={`Select the ${field.name} column`}
      className="block h-full w-full truncate px-2 text-left font-medium text-muted-foreground"
      type="button"
      onClick={onSelect}
      onPointerDown={onPointerReorderStart}
    >
      {field.name}
    </button>
  )
}

export function PlainFieldTypes({ onSelect }: FieldTypeMenuContentProps) {
  return (
    <DropdownMenuContent align="start">
      {FIELD_TYPES.map(type => (
        <DropdownMenuItem key={type} onSelect={() => onSelect(type)}>
          {FIELD_TYPE_LABELS[type]}
        </DropdownMenuItem>
      ))}
    </DropdownMenuContent>
  )
}

export function PlainToolbar({ onTitleChange, onTitleCommit, showTitle, title }: MultiTableToolbarProps) {
  if (!showTitle) return null
  return (
    <input
      aria-label="Table title"
      className="mb-2 w-full bg-transparent font-bold text-2xl outline-none placeholder:text-muted-foreground"
      placeholder="Untitled"
      value={title}
      onBlur={event => onTitleCommit(event.target.value)}
      onChange={event => onTitleChange(event.target.value)}
      onKeyDown={event => {
        // Enter only leaves the input, so the title is committed in one place, onBlur. An Enter
        // that ends a composition does not count.
        if (event.key === 'Enter' && !event.nativeEvent.isComposing) event.currentTarget.blur()
      }}
    />
  )
}
