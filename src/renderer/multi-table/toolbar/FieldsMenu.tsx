/*
 * Lists the fields of a view with a checkbox for showing each and a handle for moving it. Dragging
 * and the arrow keys both end in onReorderFields, which thinks in columns, so the vertical sides
 * of the list are translated to left and right. The order and the ticks come from the props; the
 * only state here is that of a running drag.
 */
import { EyeIcon } from 'lucide-react'
import { useRef } from 'react'
import { Checkbox } from '../../controls/checkbox.tsx'
import { cn } from '../../controls/cn.ts'
import type { MultiTableToolbarProps } from '../editor-types.ts'
import { reorderDropIndicatorClass } from '../reorder.ts'
import { usePointerListReorder } from '../use-pointer-list-reorder.ts'
import { ReorderHandle } from './ReorderHandle.tsx'
import { ToolbarIconButton } from './ToolbarIconButton.tsx'
import { ToolbarPanel } from './ToolbarPanel.tsx'

export interface FieldsMenuProps
  extends Pick<
    MultiTableToolbarProps,
    'fields' | 'onFieldVisibilityChange' | 'onReorderFields' | 'visibleFieldIds'
  > {
  /**
   * Kept by the caller, so that opening one panel can close another.
   */
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** Which fields the view shows, and in which order. */
export function FieldsMenu({ onOpenChange, open, ...list }: FieldsMenuProps) {
  return (
    <ToolbarPanel
      button={<ToolbarIconButton icon={<EyeIcon />} label="Fields" />}
      className="w-64"
      label="Fields"
      open={open}
      onOpenChange={onOpenChange}
    >
      <h2 className="flex h-7 items-center font-medium">Field visibility</h2>
      <div className="-mx-3 h-px bg-border" />
      <FieldList {...list} />
    </ToolbarPanel>
  )
}

/**
 * Hidden fields stay in the list, unticked, and can be moved like the others.
 */
function FieldList({
  fields,
  onFieldVisibilityChange,
  onReorderFields,
  visibleFieldIds,
}: Omit<FieldsMenuProps, 'onOpenChange' | 'open'>) {
  const listRef = useRef<HTMLUListElement>(null)
  // The drag finds its rows through listRef and their reorder attribute, which carries the field
  // id.
  const { draggingId, dropTarget, startReorder } = usePointerListReorder({
    listRef,
    // Above a row in the list means left of that column in the table, below it means right.
    onReorder: (draggedId, targetId, side) =>
      onReorderFields(draggedId, targetId, side === 'top' ? 'left' : 'right'),
  })
  // Stands after the hooks, because React needs them called in the same order on every render.
  if (fields.length === 0) {
    return <p className="py-3 text-center text-muted-foreground text-xs">No fields</p>
  }
  return (
    <ul ref={listRef} className="-mx-1.5 -mb-1.5 flex max-h-96 flex-col gap-0.5 overflow-y-auto">
      {fields.map((field, index) => (
        <li
          key={field.id}
          className={cn(
            'relative flex min-h-8 items-center gap-1 rounded-md pr-1.5 hover:bg-accent',
            field.id === draggingId && 'opacity-50',
            reorderDropIndicatorClass(dropTarget, field.id),
          )}
          data-multi-table-reorder-item={field.id}
        >
          <ReorderHandle
            label={`Drag ${field.name} to reorder columns`}
            onMove={step => {
              // At either end there is no neighbour and the key does nothing: index 0 with step -1
              // looks up fields[-1], which is undefined. With A, B and C, ArrowDown on A asks for
              // A to the right of B.
              const target = fields[index + step]
              if (target) onReorderFields(field.id, target.id, step === 1 ? 'right' : 'left')
            }}
            onPointerDown={event => startReorder(event, field.id)}
          />
          <span className="min-w-0 flex-1 truncate" title={field.name}>
            {field.name}
          </span>
          <Checkbox
            aria-label={`Toggle ${field.name} field visibility`}
            checked={visibleFieldIds.includes(field.id)}
            onCheckedChange={checked => onFieldVisibilityChange(field.id, checked === true)}
          />
        </li>
      ))}
    </ul>
  )
}
