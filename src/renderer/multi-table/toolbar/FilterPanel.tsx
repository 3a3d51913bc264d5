/*
 * Shows the filter button with its count, and in its panel the conditions and whether all or any
 * of them must match. The conditions belong to the caller, and edits go out through the callbacks.
 * Two refs in the panel's content remember which conditions were there at first and which column
 * has been served, so that new rows take the keyboard and a column's menu adds its condition just
 * once.
 */
import { ListFilterIcon } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { MultiTableFilterConjunction } from '../../../shared/multi-table/index.ts'
import { cn } from '../../controls/cn.ts'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../controls/select.tsx'
import type { MultiTableToolbarProps } from '../editor-types.ts'
import { FilterConditionRow } from './FilterConditionRow.tsx'
import { ToolbarIconButton } from './ToolbarIconButton.tsx'
import { AddConditionButton, EmptyPanelNote, PanelHeading, ToolbarPanel } from './ToolbarPanel.tsx'

export interface FilterPanelProps
  extends Pick<
    MultiTableToolbarProps,
    | 'fields'
    | 'filters'
    | 'onAddFilter'
    | 'onClearFilters'
    | 'onConjunctionChange'
    | 'onRemoveFilter'
    | 'onUpdateFilter'
  > {
  conjunction: MultiTableFilterConjunction
  /** The column whose menu has opened the panel. It gets a condition if it has none. */
  focusFieldId: string | undefined
  open: boolean
  onOpenChange: (open: boolean) => void
}

export function FilterPanel({ onOpenChange, open, ...conditions }: FilterPanelProps) {
  const count = conditions.filters.length
  // The badge is hidden from screen readers, so the number has to be in the label as well.
  const label = count === 0 ? 'Filter' : `Filter ${count}`
  return (
    <ToolbarPanel
      button={
        <ToolbarIconButton
          className={cn('relative', count > 0 && 'bg-muted')}
          icon={<ListFilterIcon />}
          label={label}
        >
          {count > 0 && (
            <span
              aria-hidden
              className="absolute -top-1 -right-1 flex h-4 min-w-4 items-center justify-center rounded-full bg-primary px-1 text-2xs text-primary-foreground tabular-nums"
            >
              {count}
            </span>
          )}
        </ToolbarIconButton>
      }
      className="w-[30rem]"
      label="Filter"
      open={open}
      onOpenChange={onOpenChange}
    >
      <FilterConditions {...conditions} />
    </ToolbarPanel>
  )
}

function FilterConditions(props: Omit<FilterPanelProps, 'onOpenChange' | 'open'>) {
  const { conjunction, fields, filters, focusFieldId, onAddFilter } = props
  // Only the set of the first render is kept. With f1 there at first and f2 added later, f2 counts
  // as new and its value takes the keyboard, while f1 leaves it alone.
  const first = useRef(new Set(filters.map(filter => filter.id)))

  const servedFieldId = useRef<string>(undefined)
  useEffect(() => {
    // The effect also runs when the filters change. Without this check, removing the condition of
    // the focused column would add it again at once.
    if (servedFieldId.current === focusFieldId) return
    // Noted before looking for a condition, so a column that already has one counts as served too,
    // and removing that one later doesn't bring it back.
    servedFieldId.current = focusFieldId
    // No column is given when the panel was opened from its own button.
    if (focusFieldId === undefined || filters.some(filter => filter.fieldId === focusFieldId)) return
    onAddFilter(focusFieldId)
  }, [filters, focusFieldId, onAddFilter])

  return (
    <>
      <PanelHeading canClear={filters.length > 0} onClear={() => props.onClearFilters()}>
        Set filter conditions
      </PanelHeading>
      <div className="flex items-center gap-1.5 text-muted-foreground text-xs">
        Match
        <Select
          value={conjunction}
          onValueChange={value => props.onConjunctionChange(value as MultiTableFilterConjunction)}
        >
          <SelectTrigger aria-label="Combine conditions" size="sm">
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            <SelectItem value="and">all</SelectItem>
            <SelectItem value="or">any</SelectItem>
          </SelectContent>
        </Select>
        of the conditions below
      </div>
      {filters.length === 0 ? (
        <EmptyPanelNote>No conditions yet. Records are not filtered.</EmptyPanelNote>
      ) : (
        <div className="-m-1 flex max-h-72 flex-col gap-1.5 overflow-y-auto p-1">
          {filters.map(filter => (
            <FilterConditionRow
              key={filter.id}
              fields={fields}
              filter={filter}
              isNew={!first.current.has(filter.id)}
              onRemove={() => props.onRemoveFilter(filter.id)}
              onUpdate={change => props.onUpdateFilter(filter.id, change)}
            />
          ))}
        </div>
      )}
      <AddConditionButton disabled={fields.length === 0} onClick={() => onAddFilter()} />
    </>
  )
}
