/*
 * Lays out the title, the views and the panels that search, filter, sort and arrange the active
 * view. Table data and changes pass straight through the props. The toolbar's own part is to see
 * that one panel is open at most, although the filter panel's state lives in the editor and that
 * of the others lives here. The title field keeps its own draft while somebody types.
 */
import { useState } from 'react'
import { cn } from '../../controls/cn.ts'
import type { MultiTableToolbarProps } from '../editor-types.ts'
import { leaveCells } from '../take-keyboard.ts'
import { ViewBar } from '../views/ViewBar.tsx'
import { FieldsMenu } from './FieldsMenu.tsx'
import { FilterPanel } from './FilterPanel.tsx'
import { SearchBox } from './SearchBox.tsx'
import { SelectionBar } from './SelectionBar.tsx'
import { SortPanel } from './SortPanel.tsx'
import { ViewMenu } from './ViewMenu.tsx'

/**
 * The filter panel isn't among these, since its open state comes in as filterOpen.
 */
type Panel = 'sort' | 'fields' | 'view'

/** The head of a table: its title, its views, and what the active view is searched, narrowed and ordered with. */
export function MultiTableToolbar(props: MultiTableToolbarProps) {
  const { filterOpen, onFilterOpenChange } = props
  // Cleared during the render when the filters open. React then renders again before the page is
  // updated, so two open panels are never seen.
  const [openPanel, setOpenPanel] = useState<Panel>()
  // A column's menu can open the filters at any time. One panel is open at most.
  if (filterOpen && openPanel) setOpenPanel(undefined)

  const panel = (name: Panel) => ({
    open: openPanel === name,
    onOpenChange(open: boolean) {
      // The filters have to close as well, or the check made while rendering would shut the new
      // panel straight away.
      if (open && filterOpen) onFilterOpenChange(false)
      // A panel may clear only itself. If Fields opens before Sort reports that it closed, current
      // is already 'fields' and stays.
      setOpenPanel(current => (open ? name : current === name ? undefined : current))
    },
  })

  return (
    <div className="flex flex-col gap-2 pb-2">
      {props.showTitle && <TitleField {...props} />}
      <div className="flex flex-wrap items-center gap-1">
        <div className="mr-auto min-w-0">
          <ViewBar {...props} />
        </div>
        {props.selectedRowCount > 0 && <SelectionBar {...props} />}
        <SearchBox search={props.globalFilter} onSearch={props.onGlobalFilterChange} />
        <FilterPanel
          conjunction={props.filterConjunction}
          fields={props.fields}
          filters={props.filters}
          focusFieldId={props.filterFieldId}
          open={filterOpen}
          onAddFilter={props.onAddFilter}
          onClearFilters={props.onClearFilters}
          onConjunctionChange={props.onConjunctionChange}
          onOpenChange={onFilterOpenChange}
          onRemoveFilter={props.onRemoveFilter}
          onUpdateFilter={props.onUpdateFilter}
        />
        <SortPanel
          {...panel('sort')}
          fields={props.fields}
          sorting={props.sorting}
          onSortingChange={props.onSortingChange}
        />
        <FieldsMenu
          {...panel('fields')}
          fields={props.fields}
          visibleFieldIds={props.visibleFieldIds}
          onFieldVisibilityChange={props.onFieldVisibilityChange}
          onReorderFields={props.onReorderFields}
        />
        <ViewMenu
          {...panel('view')}
          fields={props.fields}
          onClearFilters={props.onClearFilters}
          onFieldVisibilityChange={props.onFieldVisibilityChange}
          onGlobalFilterChange={props.onGlobalFilterChange}
          onSortingChange={props.onSortingChange}
        />
      </div>
    </div>
  )
}

/**
 * The draft wins over the title prop while typing, so a change from elsewhere doesn't replace the
 * text under the cursor.
 */
function TitleField({ onTitleChange, onTitleCommit, title, titleClassName }: MultiTableToolbarProps) {
  /** Whatever others call the table meanwhile. */
  const [typed, setTyped] = useState<string>()
  return (
    <input
      aria-label="Table title"
      className={cn(
        'w-full truncate bg-transparent font-bold text-2xl outline-none placeholder:text-muted-foreground',
        titleClassName,
      )}
      placeholder="Untitled"
      spellCheck={false}
      value={typed ?? title}
      onBlur={event => {
        // Ends the draft; the input still holds the typed text when the next line reads it. The
        // commit happens on each blur, even if nothing was typed.
        setTyped(undefined)
        onTitleCommit(event.target.value)
      }}
      onChange={event => {
        setTyped(event.target.value)
        onTitleChange(event.target.value)
      }}
      onKeyDown={event => {
        // Enter commits by way of the blur that follows when the keyboard moves to the table.
        // During composition, Enter belongs to the input method.
        if (event.key === 'Enter' && !event.nativeEvent.isComposing) leaveCells(event.currentTarget)
      }}
    />
  )
}
