import { memo, type RefObject } from 'react'
import type { MultiTableField, MultiTableView } from '../../shared/multi-table/index.ts'
import { MultiTableToolbar } from './editor-components.ts'
import type { EditorState } from './editor-state.ts'
import { reorderFields } from './field-changes.ts'
import type { MultiTableEditorProps } from './MultiTableEditor.tsx'
import type { TableEditor } from './table-editor.ts'
import { addFilter, joinFilters, removeFilter, showField, updateFilter } from './view-changes.ts'

export interface EditorToolbarProps
  extends Pick<EditorState, 'filterFieldId' | 'filterOpen'>,
    Pick<MultiTableEditorProps, 'canManageViews' | 'showTitle' | 'title' | 'titleClassName'> {
  editor: TableEditor
  host: RefObject<
    Pick<MultiTableEditorProps, 'document' | 'onTitleChange' | 'onTitleCommit' | 'saveDocument'>
  >
  ordered: MultiTableField[]
  selectedRowCount: number
  view: MultiTableView
  views: MultiTableView[]
  visible: readonly MultiTableField[]
}

/** Apart from the records: going through them and typing in them must not wait for all these buttons. */
export const EditorToolbar = memo(function EditorToolbar({
  canManageViews = false,
  editor,
  filterFieldId,
  filterOpen,
  host,
  ordered,
  selectedRowCount,
  showTitle = true,
  title,
  titleClassName,
  view,
  views,
  visible,
}: EditorToolbarProps) {
  return (
    <MultiTableToolbar
      activeViewId={view.id}
      canManageViews={canManageViews}
      fields={ordered}
      filterConjunction={view.filterConjunction ?? 'and'}
      filterFieldId={filterFieldId}
      filterOpen={filterOpen}
      filters={view.filters ?? []}
      globalFilter={view.search ?? ''}
      selectedRowCount={selectedRowCount}
      showTitle={showTitle}
      sorting={view.sorts ?? []}
      title={title}
      titleClassName={titleClassName}
      views={views}
      visibleFieldIds={visible.map(({ id }) => id)}
      onAddFilter={fieldId => editor.changeActiveView((view, document) => addFilter(view, document, fieldId))}
      onClearFilters={() => editor.changeActiveView(view => ({ ...view, filters: undefined }))}
      onClearSelection={() => editor.clearRowSelection()}
      onConjunctionChange={conjunction => editor.changeActiveView(view => joinFilters(view, conjunction))}
      onCreateView={type => editor.createView(type)}
      onDeleteSelectedRows={() => editor.deleteCheckedRows()}
      onDeleteView={viewId => editor.deleteView(viewId)}
      onFieldVisibilityChange={(fieldId, visible) =>
        editor.changeActiveView(view => showField(view, fieldId, visible))
      }
      onFilterOpenChange={open =>
        open ? editor.openFilter(undefined) : editor.set({ filterFieldId: undefined, filterOpen: false })
      }
      onGlobalFilterChange={search => editor.changeActiveView(view => ({ ...view, search }), 'search')}
      onRemoveFilter={filterId => editor.changeActiveView(view => removeFilter(view, filterId))}
      onRenameView={(viewId, name) => editor.renameView(viewId, name)}
      onReorderFields={(draggedId, targetId, side) =>
        editor.change(document => reorderFields(document, view.id, draggedId, targetId, side))
      }
      onSelectView={viewId => editor.selectView(viewId)}
      onSortingChange={sorts => {
        editor.anchorRowId = undefined
        editor.changeActiveView(view => ({ ...view, sorts }))
      }}
      onTitleChange={title => {
        editor.change(document => (document.title === title ? document : { ...document, title }), 'title')
        host.current.onTitleChange?.(title)
      }}
      onTitleCommit={title => {
        editor.history.endStep()
        const { document, saveDocument } = host.current
        Promise.resolve(saveDocument({ ...document, title })).then(
          () => host.current.onTitleCommit?.(title),
          error => console.error('Unable to save the multi table title.', error),
        )
      }}
      onUpdateFilter={(filterId, change) =>
        editor.changeActiveView(
          (view, document) => updateFilter(view, document, filterId, change),
          // A value that is being typed.
          'value' in change ? `filter ${filterId}` : undefined,
        )
      }
    />
  )
})
