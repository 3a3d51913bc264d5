/*
 * Chooses the layout component by the view's type and ties its callbacks to the editor. The
 * simpler layouts get the shared props and a list of fields; the board also gets callbacks for a
 * card's drag. Such a drag runs through the editor's `rowDrag` state: the start sets it, each new
 * drop target is added to it, and the clearing callback removes it. The board's changes to the
 * document go through `fillBoardColumn`, so the column that is written to is taken care of in the
 * same change.
 */
import type {
  MultiTableDocument,
  MultiTableField,
  MultiTableRow,
  MultiTableView,
} from '../../shared/multi-table/index.ts'
import { writeCells } from './cell-changes.ts'
import { VIEW_LAYOUTS } from './editor-components.ts'
import type { EditorState } from './editor-state.ts'
import type { CellsByField } from './editor-types.ts'
import { addRow, moveCard } from './row-changes.ts'
import type { TableEditor } from './table-editor.ts'
import { VIEW_TYPE_LABELS } from './view-fields.ts'
import { fillBoardColumn } from './views/kanban-groups.ts'

/** The step that takes back a card's way together with the order that gave way to it. */
const CARD_MOVED = 'card'

interface ViewLayoutInput {
  editor: TableEditor
  ordered: MultiTableField[]
  rows: MultiTableRow[]
  state: EditorState
  view: MultiTableView
  visible: MultiTableField[]
}

/** Every layout but the grid. */
export function ViewLayout({ editor, ordered, rows, state, view, visible }: ViewLayoutInput) {
  // The board spreads this too, but names its own `onAddRow` after it, and the later prop wins.
  const shared = {
    onAddRow: (cells?: CellsByField) => editor.addCard((document, id) => addRow(document, cells, id)),
    rows,
    view,
  }
  const { calendar: Calendar, gallery: Gallery, kanban: Kanban, list: List } = VIEW_LAYOUTS
  if (view.type === 'calendar')
    return <Calendar {...shared} fields={ordered} onAddField={type => editor.addField(type)} />
  if (view.type === 'gallery') return <Gallery {...shared} fields={visible} />
  if (view.type === 'list') return <List {...shared} fields={visible} />
  if (view.type !== 'kanban') return <ViewPlaceholder view={view} />
  const { rowDrag } = state
  // A missing value becomes an empty string in the cells for `fillBoardColumn`, while the change
  // itself still gets the bare `value`.
  const fill = (cells: CellsByField, change: (document: MultiTableDocument) => MultiTableDocument) =>
    editor.change(document => fillBoardColumn(document, cells, change), CARD_MOVED)
  return (
    <Kanban
      {...shared}
      draggingRowId={rowDrag?.rowId}
      fields={ordered}
      rowDropTarget={rowDrag?.target}
      onClearRowDragState={() => editor.set({ rowDrag: undefined })}
      onAddRow={(cells = {}) =>
        editor.addCard((document, id) =>
          fillBoardColumn(document, cells, current => addRow(current, cells, id)),
        )
      }
      onMoveRow={(draggedId, targetId, side, fieldId, value) =>
        fill({ [fieldId]: value ?? '' }, document =>
          moveCard(document, draggedId, targetId, side, fieldId, value),
        )
      }
      onRowDragStart={(event, rowId) => {
        editor.clearCellSelection()
        // Ends the step before, because an earlier drag used the same step name and this one would
        // otherwise run on with it.
        editor.history.endStep()
        // A sorted view would put the card back in its sorted place, so the sorts go before the
        // card moves.
        editor.changeActiveView(view => ({ ...view, sorts: undefined }), CARD_MOVED)
        editor.set({ rowDrag: { rowId, rowIds: [rowId] } })
        event.dataTransfer.effectAllowed = 'move'
        // The browser lets drag data be written only while the drag starts.
        event.dataTransfer.setData('application/x-multi-table-row-id', rowId)
        event.dataTransfer.setData('text/plain', rowId)
      }}
      onRowDropTargetChange={target => {
        // Reads the state of this moment, not that of the last render. A target reported after the
        // drag was cleared finds no `rowDrag` and can't bring it back.
        const { rowDrag } = editor.state.get()
        if (rowDrag) editor.set({ rowDrag: { ...rowDrag, target } })
      }}
      onUpdateCell={(rowId, fieldId, value) =>
        fill({ [fieldId]: value ?? '' }, document => writeCells(document, [{ fieldId, rowId, value }]))
      }
    />
  )
}

export function ViewPlaceholder({ view }: { view: MultiTableView }) {
  return (
    <div className="flex h-full min-h-40 flex-col items-center justify-center gap-1 text-center">
      <p className="font-medium">{view.name}</p>
      <p className="text-muted-foreground">
        {VIEW_TYPE_LABELS[view.type]} view created. A dedicated layout can be added here later.
      </p>
    </div>
  )
}
