/*
 * Computes what a view or a document becomes when its fields are hidden, its filters or sorting
 * change, or views are added and deleted. Nothing passed in is altered: a change comes back as a
 * copy, and several functions return the same object when there is nothing to do.
 */
import {
  canAddViewType,
  createPrefixedId,
  FIELD_TYPES,
  getFilterOperatorsForField,
  type MultiTableDocument,
  type MultiTableFilterCondition,
  type MultiTableFilterConjunction,
  type MultiTableSortRule,
  type MultiTableView,
  type MultiTableViewType,
} from '../../shared/multi-table/index.ts'
import { VIEW_TYPE_LABELS } from './view-fields.ts'

/** Changes of one view, each answering what the view becomes. */

export function showField(view: MultiTableView, fieldId: string, visible: boolean): MultiTableView {
  const hidden = view.hiddenFieldIds ?? []
  // `visible` differs from being hidden exactly when the view is already as asked. Without this
  // check, hiding a hidden field would list its id twice.
  if (visible !== hidden.includes(fieldId)) return view
  return { ...view, hiddenFieldIds: visible ? hidden.filter(id => id !== fieldId) : [...hidden, fieldId] }
}

export function addFilter(
  view: MultiTableView,
  { fields }: MultiTableDocument,
  fieldId: string | undefined,
): MultiTableView {
  // An unknown or missing id falls back to the first field, so only a table without fields gets no
  // filter.
  const field = fields.find(({ id }) => id === fieldId) ?? fields[0]
  if (!field) return view
  const condition = {
    fieldId: field.id,
    id: createPrefixedId('filter'),
    operator: getFilterOperatorsForField(field)[0]!,
    value: '',
  }
  return { ...view, filters: [...(view.filters ?? []), condition] }
}

export type FilterChange = Partial<Omit<MultiTableFilterCondition, 'id'>>

/** Another field brings its own first operator. */
export function updateFilter(
  view: MultiTableView,
  { fields }: MultiTableDocument,
  filterId: string,
  change: FilterChange,
): MultiTableView {
  const filters = view.filters?.map(filter => {
    if (filter.id !== filterId) return filter
    const changed = { ...filter, ...change }
    if (changed.fieldId === filter.fieldId) return changed
    const field = fields.find(({ id }) => id === changed.fieldId)
    // The old operator may not exist for the new field, so it is replaced even if `change` names
    // one. The value stays unless `change` brings another.
    return { ...changed, operator: getFilterOperatorsForField(field)[0]! }
  })
  return filters ? { ...view, filters } : view
}

export function removeFilter(view: MultiTableView, filterId: string): MultiTableView {
  return { ...view, filters: view.filters?.filter(({ id }) => id !== filterId) }
}

export function joinFilters(view: MultiTableView, conjunction: MultiTableFilterConjunction): MultiTableView {
  // Joining by "and" is stored as no conjunction, the same as in a view where none was ever
  // chosen.
  return { ...view, filterConjunction: conjunction === 'and' ? undefined : 'or' }
}

/** Keeps the field's place among the rules. */
export function sortBy(view: MultiTableView, fieldId: string, desc: boolean): MultiTableView {
  const sorts: MultiTableSortRule[] = view.sorts ?? []
  const isSorted = sorts.some(rule => rule.fieldId === fieldId)
  const rule = { desc, fieldId }
  return {
    ...view,
    sorts: isSorted ? sorts.map(other => (other.fieldId === fieldId ? rule : other)) : [...sorts, rule],
  }
}

export function clearSort(view: MultiTableView, fieldId: string): MultiTableView {
  return { ...view, sorts: view.sorts?.filter(rule => rule.fieldId !== fieldId) }
}

export function addView(
  document: MultiTableDocument,
  id: string,
  type: MultiTableViewType,
): MultiTableDocument {
  if (!canAddViewType(document, type)) return document
  // Without a groupable field a kanban view is still added, only without `groupByFieldId`.
  const groupBy = document.fields.find(field => FIELD_TYPES[field.type].isGroupable)
  const view: MultiTableView = {
    ...(type === 'kanban' && groupBy && { groupByFieldId: groupBy.id }),
    id,
    name: nextViewName(document.views, type),
    type,
  }
  return { ...document, views: [...document.views, view] }
}

export function nextViewName(views: readonly MultiTableView[], type: MultiTableViewType): string {
  // The first view of a type gets the bare label. With two kanban views the count is 2, and the
  // next one is called "Kanban 3".
  const count = views.filter(view => view.type === type).length
  return count === 0 ? VIEW_TYPE_LABELS[type] : `${VIEW_TYPE_LABELS[type]} ${count + 1}`
}

/** The grid stays. */
export function deleteView(document: MultiTableDocument, viewId: string): MultiTableDocument {
  // A view of type "table" passes the filter even when its id is the one to delete. The length
  // then stays the same and the document comes back as it was, as it does for an unknown id.
  const views = document.views.filter(({ id, type }) => id !== viewId || type === 'table')
  return views.length === document.views.length ? document : { ...document, views }
}
