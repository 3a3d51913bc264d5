import type { MultiTableDocument, MultiTableView } from '../../shared/multi-table/index.ts'
import { cellElementOf, cellPositionOf } from './grid-targets.ts'
import type { TableEditor } from './table-editor.ts'

/** What the user writes in, or would with the next key. No agent takes it away. */
export interface TableCursor {
  rowId?: string
  fieldIds: readonly string[]
  viewId: string
  /** The conditions of the view are open. */
  isFiltering: boolean
}

/** In each table of the page, under the id that its selection has, too. */
const CURSORS = new Map<string, () => TableCursor | undefined>()

/** The answered function ends it. */
export function reportTableCursor(key: string, read: () => TableCursor | undefined): () => void {
  CURSORS.set(key, read)
  return () => {
    if (CURSORS.get(key) === read) CURSORS.delete(key)
  }
}

/** `focused` is what has the keyboard in the table, if anything has. */
export function tableCursorOf(editor: TableEditor, focused: Element | undefined): TableCursor | undefined {
  const { activeViewId, filterOpen } = editor.state.get()
  const cell = editor.edit.get()?.cell ?? (focused && cellPositionOf(cellElementOf(focused)))
  if (!cell && !focused) return undefined
  const named = focused?.closest<HTMLElement>('[data-multi-table-named-field]')?.dataset.multiTableNamedField
  const view = editor.host.document.views.find(({ id }) => id === activeViewId)
  const filtered = filterOpen ? (view?.filters ?? []) : []
  return {
    fieldIds: [cell?.fieldId, named, ...filtered.map(({ fieldId }) => fieldId)].filter(
      id => id !== undefined,
    ),
    isFiltering: filterOpen,
    rowId: cell?.rowId,
    viewId: activeViewId,
  }
}

/** Why an agent may not make this change: the user has the cursor in what would go. */
export function cursorBlocker(
  key: string,
  before: MultiTableDocument,
  after: MultiTableDocument,
): string | undefined {
  const cursor = before === after ? undefined : CURSORS.get(key)?.()
  if (!cursor) return undefined
  const isLost = (list: 'fields' | 'rows' | 'views', id: string | undefined) => {
    const has = (table: MultiTableDocument) => table[list].some(item => item.id === id)
    return has(before) && !has(after)
  }
  const filtersOf = ({ views }: MultiTableDocument): MultiTableView['filters'] =>
    views.find(({ id }) => id === cursor.viewId)?.filters
  const fieldId = cursor.fieldIds.find(id => isLost('fields', id))
  if (isLost('rows', cursor.rowId)) return refusal(`record ${cursor.rowId}`)
  if (fieldId !== undefined) return refusal(`column ${fieldId}`)
  if (isLost('views', cursor.viewId)) return refusal(`view ${cursor.viewId}`)
  if (cursor.isFiltering && filtersOf(before) !== filtersOf(after))
    return refusal(`the filters of view ${cursor.viewId}`)
  return undefined
}

const refusal = (what: string) =>
  `The user is at work in ${what}. Ask the user to leave it before deleting or replacing it.`
