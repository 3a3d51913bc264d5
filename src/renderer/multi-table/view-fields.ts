import type {
  MultiTableDocument,
  MultiTableField,
  MultiTableView,
  MultiTableViewType,
} from '../../shared/multi-table/index.ts'

export const VIEW_TYPE_LABELS: Readonly<Record<MultiTableViewType, string>> = {
  activity: 'Activity',
  calendar: 'Calendar',
  chart: 'Chart',
  form: 'Form',
  gallery: 'Gallery',
  kanban: 'Kanban',
  list: 'List',
  map: 'Map',
  table: 'Table',
  timeline: 'Timeline',
}

/** Shown for a table without views. It is stored with the first change that somebody makes to it. */
export const DEFAULT_TABLE_VIEW: MultiTableView = { id: 'view-table', name: 'Table', type: 'table' }

export function activeViewOf(views: readonly MultiTableView[], activeId: string): MultiTableView {
  return views.find(({ id }) => id === activeId) ?? views[0] ?? DEFAULT_TABLE_VIEW
}

/** The fields that the view names, in its order, and then the others. */
export function orderedFieldsOf(
  fields: readonly MultiTableField[],
  { fieldOrder = [] }: Pick<MultiTableView, 'fieldOrder'>,
): MultiTableField[] {
  const byId = new Map(fields.map(field => [field.id, field]))
  const named = new Set(fieldOrder.flatMap(id => byId.get(id) ?? []))
  return [...named, ...fields.filter(field => !named.has(field))]
}

export function visibleFieldsOf(
  ordered: readonly MultiTableField[],
  { hiddenFieldIds = [] }: Pick<MultiTableView, 'hiddenFieldIds'>,
): MultiTableField[] {
  const hidden = new Set(hiddenFieldIds)
  return ordered.filter(({ id }) => !hidden.has(id))
}

/** Changes one view. What a view can go without is left out of it when it is empty. */
export function changeView(
  document: MultiTableDocument,
  viewId: string,
  change: (view: MultiTableView) => MultiTableView,
): MultiTableDocument {
  const views = document.views.length > 0 ? document.views : [DEFAULT_TABLE_VIEW]
  const index = views.findIndex(({ id }) => id === viewId)
  const view = views[index]
  if (!view) return document
  const changed = withoutEmpty(change(view))
  if (JSON.stringify(changed) === JSON.stringify(view)) return document
  return { ...document, views: views.with(index, changed) }
}

function withoutEmpty({
  filterConjunction,
  filters,
  hiddenFieldIds,
  search,
  sorts,
  ...view
}: MultiTableView) {
  return {
    ...view,
    ...(filterConjunction && { filterConjunction }),
    ...(filters?.length && { filters }),
    ...(hiddenFieldIds?.length && { hiddenFieldIds }),
    ...(search && { search }),
    ...(sorts?.length && { sorts }),
  }
}
