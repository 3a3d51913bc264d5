import { CheckIcon } from 'lucide-react'
import type { MouseEvent } from 'react'
import { cn } from '../controls/cn.ts'
import { leaveCells } from './take-keyboard.ts'

export interface RowSelectCheckboxProps {
  checked: boolean
  hideUntilRowHover?: boolean
  isHeader?: boolean
  onToggle: (event: MouseEvent) => void
}

export function RowSelectCheckbox({
  checked,
  hideUntilRowHover = false,
  isHeader = false,
  onToggle,
}: RowSelectCheckboxProps) {
  return (
    <div className={cn('ml-5 flex w-6 items-center justify-end pr-2', isHeader ? 'h-9' : 'h-8')}>
      {/* biome-ignore lint/a11y/useSemanticElements: the platform's own box can't be drawn like this */}
      <button
        aria-checked={checked}
        aria-label={isHeader ? 'Select all records' : 'Select record'}
        className={cn(
          'focus-ring flex size-4 shrink-0 items-center justify-center rounded border',
          checked
            ? 'border-(--multi-table-accent) bg-(--multi-table-accent) text-background'
            : 'border-muted-foreground/70 bg-background hover:bg-muted',
          hideUntilRowHover &&
            !checked &&
            'opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100',
        )}
        role="checkbox"
        type="button"
        onClick={event => {
          onToggle(event)
          // Else the cell where the keyboard was would be chosen again, and the record no longer.
          if (event.detail > 0) leaveCells(event.currentTarget)
        }}
      >
        <CheckIcon className={cn('size-3', !checked && 'invisible')} strokeWidth={3} />
      </button>
    </div>
  )
}
