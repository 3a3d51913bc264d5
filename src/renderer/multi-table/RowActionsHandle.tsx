import { ArrowDownToLineIcon, ArrowUpToLineIcon, GripVerticalIcon, Trash2Icon } from 'lucide-react'
import { type PointerEvent, useState } from 'react'
import { cn } from '../controls/cn.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'

export interface RowActionsHandleProps {
  canReorder: boolean
  isDragging: boolean
  isSelected: boolean
  onDeleteRow: () => void
  onInsertRowAbove: () => void
  onInsertRowBelow: () => void
  onPointerReorderStart: (event: PointerEvent) => void
  rowNumber: number
}

/** The number of a record, by which it is dragged. A right-click offers what can be done with it. */
export function RowActionsHandle({
  canReorder,
  isDragging,
  isSelected,
  onDeleteRow,
  onInsertRowAbove,
  onInsertRowBelow,
  onPointerReorderStart,
  rowNumber,
}: RowActionsHandleProps) {
  const [menuOpen, setMenuOpen] = useState(false)
  const cursor = !canReorder ? 'cursor-default' : isDragging ? 'cursor-grabbing' : 'cursor-grab'
  return (
    <>
      <button
        aria-label="Row actions"
        className={cn(
          'focus-ring absolute top-1 left-0 flex h-8 w-5 items-center justify-center rounded-sm text-muted-foreground hover:text-foreground',
          cursor,
        )}
        data-multi-table-row-drag-handle=""
        tabIndex={-1}
        title="Drag to reorder, right-click for row actions"
        type="button"
        onContextMenu={event => {
          event.preventDefault()
          event.stopPropagation()
          setMenuOpen(true)
        }}
        onPointerDown={event => {
          if (canReorder) onPointerReorderStart(event)
        }}
      >
        <GripVerticalIcon
          className={cn(
            'size-3.5 opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100',
            isDragging && 'opacity-100',
          )}
        />
      </button>
      <span
        className={cn(
          'pointer-events-none absolute top-1 right-0.5 min-w-5 text-center text-[11px] text-muted-foreground leading-8 tabular-nums group-focus-within/row:opacity-0 group-hover/row:opacity-0',
          (isDragging || isSelected) && 'invisible',
        )}
      >
        {rowNumber}
      </span>
      {menuOpen && (
        <DropdownMenu open onOpenChange={setMenuOpen}>
          <DropdownMenuTrigger asChild>
            <span
              aria-hidden="true"
              className="pointer-events-none absolute top-1 left-0 h-8 w-5"
              tabIndex={-1}
            />
          </DropdownMenuTrigger>
          <DropdownMenuContent align="start" className="w-44" side="right">
            <DropdownMenuItem onSelect={onInsertRowAbove}>
              <ArrowUpToLineIcon />
              Insert row above
            </DropdownMenuItem>
            <DropdownMenuItem onSelect={onInsertRowBelow}>
              <ArrowDownToLineIcon />
              Insert row below
            </DropdownMenuItem>
            <DropdownMenuSeparator />
            <DropdownMenuItem variant="destructive" onSelect={onDeleteRow}>
              <Trash2Icon />
              Delete row
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      )}
    </>
  )
}
