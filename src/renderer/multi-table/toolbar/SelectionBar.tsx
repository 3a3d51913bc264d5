/*
 * Shows how many rows are selected, with buttons to clear that selection or delete those rows; the
 * toolbar shows it only while the count is above zero.
 */
import { Trash2Icon } from 'lucide-react'
import { Button } from '../../controls/button.tsx'
import type { MultiTableToolbarProps } from '../editor-types.ts'

export type SelectionBarProps = Pick<
  MultiTableToolbarProps,
  'onClearSelection' | 'onDeleteSelectedRows' | 'selectedRowCount'
>

/**
 * Both callbacks are wrapped, so that the click event isn't passed on to them as an argument.
 */
export function SelectionBar({
  onClearSelection,
  onDeleteSelectedRows,
  selectedRowCount,
}: SelectionBarProps) {
  return (
    <div className="flex h-8 items-center gap-1 whitespace-nowrap rounded-md border px-1 text-xs">
      <span className="px-1.5 tabular-nums">{selectedRowCount} selected</span>
      <span className="h-4 w-px bg-border" />
      <Button
        aria-label="Clear selection"
        size="sm"
        title="Clear selection"
        variant="ghost"
        onClick={() => onClearSelection()}
      >
        Clear
      </Button>
      <Button
        aria-label="Delete selected records"
        size="icon-sm"
        title="Delete selected records"
        variant="ghost"
        onClick={() => onDeleteSelectedRows()}
      >
        <Trash2Icon />
      </Button>
    </div>
  )
}
