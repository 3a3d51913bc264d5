/*
 * Turns the state of the table editor and the active view into the props of the toolbar. Values
 * are read from the view with defaults for what it leaves out, and callbacks route their changes
 * through the editor. Only the title also goes to the host: while it is typed through
 * onTitleChange, and once it is committed through saveDocument and onTitleCommit.
 */
import type { MultiTableField, MultiTableRow, MultiTableView } from '../../shared/multi-table/index.ts'
import { type EditorState, NOTHING_CHECKED } from './editor-state.ts'
import type { MultiTableToolbarProps } from './editor-types.ts'
import { reorderFields } from './field-changes.ts'
import type { MultiTableEditorProps } from './MultiTableEditor.tsx'
import type { TableEditor } from './table-editor.ts'
import { addFilter, joinFilters, removeFilter, showField, updateFilter } from './view-changes.ts'

/**
 * The toolbar lists the ordered fields, while visible merely tells which ids are ticked.
 */
interface ShownView {
  ordered: MultiTableField[]
  rows: readonly MultiTableRow[]
  state: EditorState
  view: MultiTableView
  visible: readonly MultiTableField[]
}

export function toolbarProps(
  editor: TableEditor,
  {
    canManageViews = false,
    document,
    onTitleChange,
    onTitleCommit,
    saveDocument,
    showTitle = true,
    titleClassName,
  }: MultiTableEditorProps,
  { ordered, rows, state, view, visible }: ShownView,
): MultiTableToolbarProps {
  // Checked rows are counted against the rows given here: with three checked and two of them among
  // the rows, the count is 2. NOTHING_CHECKED spares that pass.
  const { checkedRows, filterFieldId, filterOpen } = state
  return {
    activeViewId: view.id,
    canManageViews,
    fields: ordered,
    filterConjunction: view.filterConjunction ?? 'and',
    filterFieldId,
    filterOpen,
    filters: view.filters ?? [],
    globalFilter: view.search ?? '',
    // The inner view and document hide the outer ones on purpose: the change works on what the
    // editor hands over at that time, not on what this render saw.
    onAddFilter: fieldId => editor.changeActiveView((view, document) => addFilter(view, document, fieldId)),
    onClearFilters: () => editor.changeActiveView(view => ({ ...view, filters: undefined })),
    onClearSelection: () => editor.clearRowSelection(),
    onConjunctionChange: conjunction => editor.changeActiveView(view => joinFilters(view, conjunction)),
    onCreateView: type => editor.createView(type),
    onDeleteSelectedRows: () => editor.deleteCheckedRows(),
    onDeleteView: viewId => editor.deleteView(viewId),
    onFieldVisibilityChange: (fieldId, visible) =>
      editor.changeActiveView(view => showField(view, fieldId, visible)),
    // The toolbar's button names no column, so no condition is added. Closing also forgets the
    // column whose menu opened the panel.
    onFilterOpenChange: open =>
      open ? editor.openFilter(undefined) : editor.set({ filterFieldId: undefined, filterOpen: false }),
    onGlobalFilterChange: search => editor.changeActiveView(view => ({ ...view, search }), 'search'),
    onRemoveFilter: filterId => editor.changeActiveView(view => removeFilter(view, filterId)),
    onRenameView: (viewId, name) => editor.renameView(viewId, name),
    onReorderFields: (draggedId, targetId, side) =>
      editor.change(document => reorderFields(document, view.id, draggedId, targetId, side)),
    onSelectView: viewId => editor.selectView(viewId),
    onSortingChange: sorts => {
      editor.anchorRowId = undefined
      editor.changeActiveView(view => ({ ...view, sorts }))
    },
    onTitleChange: title => {
      // An unchanged title returns the same document object instead of a copy.
      editor.change(document => (document.title === title ? document : { ...document, title }), 'title')
      onTitleChange?.(title)
    },
    onTitleCommit: title => {
      editor.history.endStep()
      // The title is put in explicitly, since the document of this render may still hold an older
      // one. The host hears of the commit only once the save has succeeded.
      Promise.resolve(saveDocument({ ...document, title })).then(
        () => onTitleCommit?.(title),
        error => console.error('Unable to save the multi table title.', error),
      )
    },
    onUpdateFilter: (filterId, change) =>
      editor.changeActiveView(
        (view, document) => updateFilter(view, document, filterId, change),
        // A value that is being typed.
        'value' in change ? `filter ${filterId}` : undefined,
      ),
    selectedRowCount: checkedRows === NOTHING_CHECKED ? 0 : rows.filter(({ id }) => checkedRows[id]).length,
    showTitle,
    sorting: view.sorts ?? [],
    title: document.title,
    titleClassName,
    views: document.views,
    visibleFieldIds: visible.map(({ id }) => id),
  }
}
