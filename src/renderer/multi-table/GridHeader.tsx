import { PlusIcon } from 'lucide-react'
import { memo } from 'react'
import type {
  MultiTableField,
  MultiTableFieldType,
  MultiTableSortRule,
} from '../../shared/multi-table/index.ts'
import { cn } from '../controls/cn.ts'
import { DropdownMenu, DropdownMenuTrigger } from '../controls/dropdown-menu.tsx'
import { ColumnResizeHandle } from './ColumnResizeHandle.tsx'
import type { ColumnDrag } from './column-drag.ts'
import { ColumnHeader, FieldTypeMenuContent } from './editor-components.ts'
import { type GridLook, PINNED_CLASS } from './GridRow.tsx'
import { RowSelectCheckbox } from './RowSelectCheckbox.tsx'
import type { TableEditor } from './table-editor.ts'
import { clearSort, showField, sortBy } from './view-changes.ts'

export interface GridHeaderProps {
  areAllChecked: boolean
  drag: ColumnDrag
  isScrolled: boolean
  look: GridLook
  menuFieldId: string | undefined
  resizingFieldId: string | undefined
  sorts: readonly MultiTableSortRule[]
}

/** Drawn only when something about a column has changed: there may be many, each with its menu. */
export const GridHeader = memo(function GridHeader(props: GridHeaderProps) {
  const { areAllChecked, drag, isScrolled, look, menuFieldId, resizingFieldId, sorts } = props
  const { actionsWidth, editor, fields, widths } = look
  return (
    <thead
      className={cn('sticky top-0 z-30 block bg-background', isScrolled && 'shadow-[0_2px_4px_#0000000f]')}
      onClickCapture={drag.guardClick}
    >
      <tr aria-rowindex={1} className="flex h-9">
        <th className={cn(PINNED_CLASS, 'bg-background')} data-multi-table-column-id="select">
          <RowSelectCheckbox checked={areAllChecked} isHeader onToggle={() => editor.toggleAllRows()} />
        </th>
        {fields.map((field, index) => (
          <th
            aria-label={field.name}
            className="relative shrink-0 border-r border-b p-0 font-normal"
            data-multi-table-column-id={field.id}
            key={field.id}
            style={{ width: widths[index] }}
            title="Double-click to edit this property"
          >
            <ColumnHeader {...headerProps(editor, drag, field, sorts, menuFieldId)} />
            <ColumnResizeHandle
              columnId={field.id}
              initialWidth={widths[index]!}
              isResizing={resizingFieldId === field.id}
              onResize={width => editor.resizeField(field.id, width)}
              onResizeEnd={width => editor.endResize(field.id, width)}
              onResizeStart={() => editor.set({ resizingFieldId: field.id })}
            />
          </th>
        ))}
        <th
          className="shrink-0 border-b p-0 font-normal"
          data-multi-table-column-id="actions"
          style={{ width: actionsWidth }}
        >
          <AddPropertyButton
            showLabel={showsAddPropertyLabel(fields.length)}
            onAddField={type => editor.addField(type)}
          />
        </th>
      </tr>
    </thead>
  )
})

function headerProps(
  editor: TableEditor,
  drag: ColumnDrag,
  field: MultiTableField,
  sorts: readonly MultiTableSortRule[],
  menuFieldId: string | undefined,
) {
  const { id } = field
  const sortIndex = sorts.findIndex(({ fieldId }) => fieldId === id)
  const rule = sorts[sortIndex]
  return {
    field,
    menuOpen: menuFieldId === id,
    onChange: change => editor.changeField(id, change),
    onClearSort: () => editor.changeActiveView(view => clearSort(view, id)),
    onDelete: () => editor.deleteField(id),
    onFilter: () => editor.openFilter(id),
    onHide: () => {
      editor.closeMenuOf(id)
      editor.changeActiveView(view => showField(view, id, false))
    },
    onInsertLeft: type => editor.insertField(id, type, 'left'),
    onInsertRight: type => editor.insertField(id, type, 'right'),
    onMenuOpenChange: open => (open ? editor.set({ menuFieldId: id }) : editor.closeMenuOf(id)),
    onPointerReorderStart: event => drag.start(event, id),
    onSelect: () => editor.selectColumn(id),
    onSortAscending: () => editor.changeActiveView(view => sortBy(view, id, false)),
    onSortDescending: () => editor.changeActiveView(view => sortBy(view, id, true)),
    sortDirection: rule ? (rule.desc ? 'desc' : 'asc') : false,
    sortIndex,
  } satisfies React.ComponentProps<typeof ColumnHeader>
}

/** A table that has few fields yet says how to get more. */
export function showsAddPropertyLabel(fieldCount: number): boolean {
  return fieldCount <= 2
}

export function AddPropertyButton({
  onAddField,
  showLabel,
}: {
  onAddField: (type: MultiTableFieldType) => void
  showLabel: boolean
}) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <button
          aria-label="Add property"
          className={cn(
            'focus-ring-inset flex h-9 w-full items-center gap-1.5 px-2 text-muted-foreground hover:bg-muted hover:text-foreground',
            !showLabel && 'max-w-11 justify-center',
          )}
          title="Add property"
          type="button"
        >
          <PlusIcon className="size-4 shrink-0" />
          {showLabel && <span className="truncate">Add property</span>}
        </button>
      </DropdownMenuTrigger>
      <FieldTypeMenuContent onSelect={onAddField} />
    </DropdownMenu>
  )
}
