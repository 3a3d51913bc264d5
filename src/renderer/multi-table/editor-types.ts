import type { ComponentType, DragEvent, PointerEvent } from 'react'
import type {
  MultiTableCellValue,
  MultiTableDocument,
  MultiTableField,
  MultiTableFieldChange,
  MultiTableFieldType,
  MultiTableFilterCondition,
  MultiTableFilterConjunction,
  MultiTableRow,
  MultiTableSortRule,
  MultiTableView,
  MultiTableViewType,
} from '../../shared/multi-table/index.ts'

/** What the editor of a table hands to the pieces that it is made of. None of them changes the table itself. */

/** A cell as displays and editors get it (`cellValueForEditor`): a list where cells hold one, else text. */
export type EditableCellValue = string | string[]

export interface CellDisplayProps {
  field: MultiTableField
  value: EditableCellValue
}

/**
 * An editor is drawn only while its cell is edited. It takes the keyboard before the next paint, and its focusable
 * element carries `data-multi-table-cell-editor`. What opens outside the cell carries `data-multi-table-cell-popup`:
 * a press in there doesn't end the edit.
 *
 * Everything counts that `onChange` has been given when the edit ends, and it may end at any time: by Tab, by a press
 * elsewhere, or because the window closes. Tab and Escape are taken care of by the grid.
 */
export interface CellEditorProps {
  /** With the options that were made or deleted since the edit began. */
  field: MultiTableField
  value: EditableCellValue
  /** The key that opened the edit, if one did. In text, number and person fields it is the value already. */
  typeAhead: string | undefined
  /** With a problem, when that is not what was typed: it is told if the edit ends like this. */
  onChange: (value: EditableCellValue, problem?: string) => void
  onOptionsChange: (options: string[]) => void
  onOpenFile: OpenFile | undefined
  /** Takes everything back, options included. */
  onRequestCancel: () => void
  /** Stores the edit; the cell stays selected. It may be called right after `onChange`. */
  onRequestCommit: () => void
  /** Stores the edit and goes to the same field of the next record. */
  onRequestCommitAndAdvance: () => void
}

export type OpenFile = (relativePath: string, name: string) => void

/** A cell that is being edited, for the host that may have to store everything at any time. */
export interface OpenCell {
  /** A table with what stands in the cell now. Neither the host's table nor the edit changes. */
  apply: (document: MultiTableDocument) => MultiTableDocument
  /** Puts what stands there into the host's table. The edit goes on, and takes it out again when it is given up. */
  store: () => void
}

/** How the cells of one type are drawn and edited. */
export interface CellKind {
  /** One that may need more than one line has its place in `mayGrow` (column-window.ts), too. */
  display: ComponentType<CellDisplayProps>
  editor: ComponentType<CellEditorProps>
  /** Its text can be selected in place, so that it opens on a click that selected none. */
  isInline?: true
  /** A key on the cell is the first of its new text. The others take it up in their own way. */
  isTypedOver?: true
  /** An input method may write on the cell. Digits come sooner without one. */
  takesWords?: true
}

export interface ColumnHeaderProps {
  field: MultiTableField
  /** At most one column's menu is open. */
  menuOpen: boolean
  onMenuOpenChange: (open: boolean) => void
  sortDirection: 'asc' | 'desc' | false
  /** The place of the field's rule among the sort rules, or -1. */
  sortIndex: number
  onChange: (change: MultiTableFieldChange) => void
  onClearSort: () => void
  onDelete: () => void
  /** Opens the filter panel with a condition on this field. */
  onFilter: () => void
  onHide: () => void
  onInsertLeft: (type: MultiTableFieldType) => void
  onInsertRight: (type: MultiTableFieldType) => void
  onPointerReorderStart: (event: PointerEvent) => void
  /** Selects the whole column. */
  onSelect: () => void
  onSortAscending: () => void
  onSortDescending: () => void
}

/** The content of a menu that offers the types of a new field. */
export interface FieldTypeMenuContentProps {
  onSelect: (type: MultiTableFieldType) => void
}

export interface MultiTableToolbarProps {
  activeViewId: string
  canManageViews: boolean
  /** In the view's order, hidden ones included. */
  fields: MultiTableField[]
  visibleFieldIds: string[]
  views: MultiTableView[]
  showTitle: boolean
  title: string
  titleClassName: string | undefined
  /** The text that the view is searched for. */
  globalFilter: string
  filters: MultiTableFilterCondition[]
  filterConjunction: MultiTableFilterConjunction
  filterOpen: boolean
  /** The field whose menu opened the filter panel. */
  filterFieldId: string | undefined
  sorting: MultiTableSortRule[]
  /** Checked records that pass the filters. */
  selectedRowCount: number
  /** With no field, or one that is gone, the condition is on the first one. */
  onAddFilter: (fieldId?: string) => void
  onClearFilters: () => void
  onClearSelection: () => void
  onConjunctionChange: (conjunction: MultiTableFilterConjunction) => void
  onCreateView: (type: MultiTableViewType) => void
  onDeleteSelectedRows: () => void
  onDeleteView: (viewId: string) => void
  onFieldVisibilityChange: (fieldId: string, visible: boolean) => void
  onFilterOpenChange: (open: boolean) => void
  onGlobalFilterChange: (search: string) => void
  onRemoveFilter: (filterId: string) => void
  onRenameView: (viewId: string, name: string) => void
  onReorderFields: (draggedId: string, targetId: string, side: 'left' | 'right') => void
  onSelectView: (viewId: string) => void
  onSortingChange: (sorting: MultiTableSortRule[]) => void
  onTitleChange: (title: string) => void
  onTitleCommit: (title: string) => void
  onUpdateFilter: (filterId: string, change: Partial<Omit<MultiTableFilterCondition, 'id'>>) => void
}

export type CellsByField = Record<string, MultiTableCellValue>

export interface RowDropTarget {
  rowId: string
  side: 'top' | 'bottom'
}

/** What every layout but the grid gets: the records that pass the filters and the search, in their stored order. */
export interface ViewLayoutProps {
  /** In the view's order. Lists and galleries get the visible fields, the others all. */
  fields: MultiTableField[]
  rows: MultiTableRow[]
  view: MultiTableView
  /** Adds a record at the end. */
  onAddRow: (cells?: CellsByField) => void
}

export interface CalendarViewProps extends ViewLayoutProps {
  onAddField: (type: MultiTableFieldType) => void
}

export interface KanbanViewProps extends ViewLayoutProps {
  /** The record of this table that is being dragged. */
  draggingRowId: string | undefined
  rowDropTarget: RowDropTarget | undefined
  onClearRowDragState: () => void
  /** Moves the record beside the target and gives it the value, in one step. No value, or a blank one, empties the cell. */
  onMoveRow: (
    draggedId: string,
    targetId: string,
    side: RowDropTarget['side'],
    fieldId: string,
    value: MultiTableCellValue | undefined,
  ) => void
  onRowDragStart: (event: DragEvent, rowId: string) => void
  onRowDropTargetChange: (target: RowDropTarget | undefined) => void
  /** The value is read by the field's type. A text that is no option of a Select field becomes one. */
  onUpdateCell: (rowId: string, fieldId: string, value: MultiTableCellValue | undefined) => void
}
