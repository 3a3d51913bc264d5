/*
 * Edits the sort rules of a view: their fields, directions and priority, which is their order in
 * the list. SortPanel pairs each rule with its field, and SortRules builds a complete new list
 * from those pairs for every edit and hands it to onSortingChange. No rule is kept in state here;
 * the result comes back through the sorting prop. Dragging and the arrow keys share one move
 * function.
 */
import { ArrowDownIcon, ArrowUpDownIcon, ArrowUpIcon, XIcon } from 'lucide-react'
import { useRef } from 'react'
import {
  isSelectOrMultiSelect,
  type MultiTableField,
  type MultiTableFieldType,
  type MultiTableSortRule,
} from '../../../shared/multi-table/index.ts'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../controls/select.tsx'
import { moveBeside, reorderDropIndicatorClass } from '../reorder.ts'
import { usePointerListReorder } from '../use-pointer-list-reorder.ts'
import { ReorderHandle } from './ReorderHandle.tsx'
import { ToolbarIconButton } from './ToolbarIconButton.tsx'
import { AddConditionButton, EmptyPanelNote, PanelHeading, ToolbarPanel } from './ToolbarPanel.tsx'

export interface SortPanelProps {
  /** In the view's order, hidden ones included. */
  fields: MultiTableField[]
  open: boolean
  /**
   * The first rule has the highest priority.
   */
  sorting: MultiTableSortRule[]
  onOpenChange: (open: boolean) => void
  onSortingChange: (sorting: MultiTableSortRule[]) => void
}

export function SortPanel({ fields, onOpenChange, onSortingChange, open, sorting }: SortPanelProps) {
  // Rules whose field is gone are dropped by the next change.
  const rules = sorting.flatMap(rule => {
    // With rules for A and B and B's column gone, only A is left: the button says Sort 1, although
    // the stored list still has two rules.
    const field = fields.find(({ id }) => id === rule.fieldId)
    return field ? [{ field, rule }] : []
  })
  return (
    <ToolbarPanel
      button={
        <ToolbarIconButton
          className={rules.length > 0 ? 'bg-muted' : undefined}
          icon={<ArrowUpDownIcon />}
          label={rules.length > 0 ? `Sort ${rules.length}` : 'Sort'}
          title="Sort"
        />
      }
      className="w-[26rem]"
      label="Sort"
      open={open}
      onOpenChange={onOpenChange}
    >
      <PanelHeading canClear={rules.length > 0} onClear={() => onSortingChange([])}>
        Sort records
      </PanelHeading>
      <p className="text-muted-foreground text-xs">Rules higher up have higher priority.</p>
      <SortRules fields={fields} rules={rules} onSortingChange={onSortingChange} />
    </ToolbarPanel>
  )
}

interface SortRulesProps {
  fields: MultiTableField[]
  /**
   * Field and rule travel together, so that a row needs no lookup that could fail.
   */
  rules: { field: MultiTableField; rule: MultiTableSortRule }[]
  onSortingChange: (sorting: MultiTableSortRule[]) => void
}

function SortRules({ fields, onSortingChange, rules }: SortRulesProps) {
  // Edits start from this list and not from the stored one, which is how rules without a field
  // disappear.
  const sorting = rules.map(({ rule }) => rule)
  // Fields without a rule yet. The add button takes the first of them and is disabled when there
  // is none, which is why free[0] can be relied on there.
  const free = fields.filter(({ id }) => !sorting.some(rule => rule.fieldId === id))
  const listRef = useRef<HTMLDivElement>(null)
  // Gives -1 for a field without a rule. One rule per field is assumed here and in the row keys,
  // so the field select disables those that another rule uses.
  const indexOf = (fieldId: string) => sorting.findIndex(rule => rule.fieldId === fieldId)

  // Both ids are field ids of rules in the list, since they come from its own rows.
  function move(draggedId: string, targetId: string, side: 'top' | 'bottom') {
    const moved = moveBeside(sorting, indexOf(draggedId), indexOf(targetId), side)
    // Compares the rule objects place by place, so dropping a row where it already was writes
    // nothing.
    if (moved.some((rule, index) => rule !== sorting[index])) onSortingChange(moved)
  }
  const { draggingId, dropTarget, startReorder } = usePointerListReorder({ listRef, onReorder: move })

  // Copies both the list and the rule, leaving the props untouched. The index has to be one of the
  // rendered rows, as with() throws a RangeError outside the list. A changed field also changes
  // the row's key, so React builds that row anew.
  const change = (index: number, part: Partial<MultiTableSortRule>) =>
    onSortingChange(sorting.with(index, { ...sorting[index]!, ...part }))

  return (
    <>
      {rules.length === 0 ? (
        <EmptyPanelNote>No sort rules yet. Records keep their own order.</EmptyPanelNote>
      ) : (
        <div ref={listRef} className="-m-1 flex max-h-72 flex-col gap-1.5 overflow-y-auto p-1">
          {rules.map(({ field, rule }, index) => (
            <div
              key={field.id}
              className={cn(
                'relative grid grid-cols-[1.5rem_minmax(0,1fr)_9rem_1.75rem] items-center gap-1.5',
                field.id === draggingId && 'opacity-50',
                reorderDropIndicatorClass(dropTarget, field.id),
              )}
              data-multi-table-reorder-item={field.id}
            >
              <ReorderHandle
                label={`Drag ${field.name} priority`}
                onMove={step => {
                  // The first row has nothing above it and the last nothing below, so the lookup
                  // gives undefined and the key does nothing. With A before B, ArrowDown on A asks
                  // for the bottom side of B.
                  const target = rules[index + step]?.field
                  if (target) move(field.id, target.id, step === 1 ? 'bottom' : 'top')
                }}
                onPointerDown={event => startReorder(event, field.id)}
              />
              <span className="sr-only">Priority {index + 1}</span>
              <Select value={field.id} onValueChange={fieldId => change(index, { fieldId })}>
                <SelectTrigger aria-label="Sort field" className="w-full">
                  <SelectValue placeholder="Field" />
                </SelectTrigger>
                <SelectContent>
                  {fields.map(({ id, name }) => (
                    <SelectItem key={id} disabled={id !== field.id && indexOf(id) !== -1} value={id}>
                      {name}
                    </SelectItem>
                  ))}
                </SelectContent>
              </Select>
              <DirectionSelect
                desc={rule.desc}
                type={field.type}
                onChange={desc => change(index, { desc })}
              />
              <Button
                aria-label={`Remove ${field.name}`}
                size="icon"
                title={`Remove ${field.name}`}
                variant="ghost"
                onClick={() => onSortingChange(sorting.toSpliced(index, 1))}
              >
                <XIcon />
              </Button>
            </div>
          ))}
        </div>
      )}
      <AddConditionButton
        disabled={free.length === 0}
        onClick={() => onSortingChange([...sorting, { desc: false, fieldId: free[0]!.id }])}
      />
    </>
  )
}

interface DirectionSelectProps {
  desc: boolean
  /**
   * Only decides the wording of the two directions.
   */
  type: MultiTableFieldType
  onChange: (desc: boolean) => void
}

/**
 * A Select works with strings, so the boolean is turned into 'asc' or 'desc' and back.
 */
function DirectionSelect({ desc, onChange, type }: DirectionSelectProps) {
  const [ascending, descending] = sortDirectionLabels(type)
  return (
    <Select value={desc ? 'desc' : 'asc'} onValueChange={value => onChange(value === 'desc')}>
      <SelectTrigger aria-label="Sort direction" className="w-full">
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        <SelectItem value="asc">
          <span className="flex items-center gap-1.5">
            <ArrowUpIcon className="size-3.5" />
            {ascending}
          </span>
        </SelectItem>
        <SelectItem value="desc">
          <span className="flex items-center gap-1.5">
            <ArrowDownIcon className="size-3.5" />
            {descending}
          </span>
        </SelectItem>
      </SelectContent>
    </Select>
  )
}

/**
 * Select fields are described by the order of their options, because ascending would suggest the
 * alphabet. The pair is ordered: ascending first, as the caller unpacks it by position.
 */
function sortDirectionLabels(type: MultiTableFieldType): [ascending: string, descending: string] {
  return isSelectOrMultiSelect(type) ? ['Option order', 'Reverse options'] : ['Ascending', 'Descending']
}
