import {
  cellOf,
  cellValueForEditor,
  changeMultiTableField,
  createPrefixedId,
  deleteMultiTableField,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableFieldChange,
  type MultiTableFieldType,
  type MultiTableView,
  type MultiTableViewType,
} from '../../shared/multi-table/index.ts'
import { ValueStore } from '../base/value-store.ts'
import { toast } from '../controls/toast.tsx'
import { type CellChange, countFilled, firstChange, isSameValue, writeCells } from './cell-changes.ts'
import { beginEdit, type CellEdit, sameOptionLists } from './cell-editing.ts'
import { countOf } from './cells/cell-problems.ts'
import { clampColumnWidth, columnWidthMap } from './column-widths.ts'
import { CELL_KINDS } from './editor-components.ts'
import { type EditorState, NO_CELLS, NOTHING_CHECKED } from './editor-state.ts'
import type { EditableCellValue, OpenCell } from './editor-types.ts'
import { addField, insertField, withField } from './field-changes.ts'
import {
  type CellPosition,
  cellBeside,
  isSameCell,
  isShown,
  rowIndexOf,
  type ShownCells,
  selectionBounds,
} from './grid-cells.ts'
import { addRow, deleteRows, insertRow, withRecord } from './row-changes.ts'
import { TableHistory } from './table-history.ts'
import { addView, deleteView } from './view-changes.ts'
import { activeViewOf, changeView } from './view-fields.ts'

/** What the editor needs of whoever keeps the table. */
export interface TableHost {
  document: MultiTableDocument
  setDocument: (change: MultiTableDocument | ((document: MultiTableDocument) => MultiTableDocument)) => void
  /** The answered function hears when the cell is closed, and whether what stood there is kept. */
  onCellOpen?: (cell: OpenCell) => (isKept: boolean) => void
  /** Something else stands in the open cell. The table hears of it only at the end of the edit. */
  onCellTyped?: () => void
}

export const HIDDEN_RECORD = 'The new record is there, but the search or filter hides it.'

/**
 * One open editor: what is selected and edited in it, and the changes that it asks its host for. It keeps no table of
 * its own. Several handlers of one event see each other's changes here at once, before anything is drawn.
 */
export class TableEditor {
  readonly state: ValueStore<EditorState>
  /** Apart from the rest, so that a letter typed in a cell draws that cell alone. */
  readonly edit = new ValueStore<CellEdit | undefined>(undefined)
  readonly history: TableHistory
  host: TableHost
  /** What the active view shows, as last drawn. */
  shown: ShownCells = { fields: [], rows: [] }
  /** From here a Shift-click checks. */
  anchorRowId: string | undefined
  /** The user has changed the table himself, and what is shown now came of that. */
  #isChangedHere = false
  #isOwnChange = false
  #closeCell: ((isKept: boolean) => void) | undefined
  #stopGesture: (() => void) | undefined
  /** The host's table with and without what stands in the open cell, once it had to keep that. */
  #stored: { after: MultiTableDocument; before: MultiTableDocument; edit: CellEdit } | undefined

  constructor(host: TableHost) {
    this.host = host
    this.history = new TableHistory(host.document)
    this.state = new ValueStore<EditorState>({
      activeViewId: activeViewOf(host.document.views, '').id,
      checkedRows: NOTHING_CHECKED,
      columnSizing: columnWidthMap(host.document.fields, {}),
      filterOpen: false,
      focusRequest: 0,
    })
  }

  /** Ends with the editor, should the pointer still be down then. */
  ownGesture(stop: () => void): void {
    this.#stopGesture?.()
    this.#stopGesture = stop
  }

  dispose(): void {
    this.#stopGesture?.()
    this.commitEdit()
  }

  set(change: Partial<EditorState>): void {
    const state = this.state.get()
    const isSame = Object.entries(change).every(([key, value]) => state[key as keyof EditorState] === value)
    if (!isSame) this.state.set({ ...state, ...change })
  }

  /** Changes with the same step name, one after the other, are taken back as one. */
  change(update: (document: MultiTableDocument) => MultiTableDocument, step?: string): void {
    this.history.nameStep(step)
    this.#isChangedHere = true
    this.host.setDocument(update)
  }

  undo(): boolean {
    return this.#putBack(this.history.undo())
  }

  redo(): boolean {
    return this.#putBack(this.history.redo())
  }

  #putBack(document: MultiTableDocument | undefined): boolean {
    if (!document) return false
    this.cancelEdit()
    const changed = firstChange(this.host.document, document, this.shown)
    this.#isChangedHere = true
    this.host.setDocument(document)
    // It may lie far away. Who doesn't see what came back takes back more.
    if (changed && this.state.get().activeCell) this.selectCell(changed)
    return true
  }

  // The open cell

  /** A checked box is opened unchecked, and the other way round: the next commit writes it. */
  openCell(cell: CellPosition, typed?: string): void {
    const field = this.fieldOf(cell)
    const row = this.shown.rows[rowIndexOf(this.shown.rows, cell.rowId)]
    if (!field || !row || field.source.kind === 'system') return
    if (!isSameCell(this.edit.get()?.cell, cell)) this.commitEdit()
    const { activeCell, cellRange } = this.state.get()
    const isAlone = isSameCell(cellRange?.anchor, cellRange?.focus)
    if (!isAlone || !isSameCell(activeCell, cell)) this.selectCell(cell)
    const value = cellValueForEditor(field, cellOf(row, cell.fieldId))
    const current = this.edit.get()
    const edit = beginEdit(current, {
      cell,
      draftValue: draftOf(field, value, typed),
      field,
      originalValue: value,
      rows: this.host.document.rows,
      typeAhead: typed,
    })
    if (edit === current) return
    this.edit.set(edit)
    this.#closeCell = this.host.onCellOpen?.({
      apply: document => {
        const current = this.edit.get()
        return current?.id === edit.id ? storeEdit(document, current) : document
      },
      store: () => this.#storeOpenEdit(edit.id),
    })
    if (!isSameValue(edit.draftValue, edit.originalValue)) this.host.onCellTyped?.()
  }

  /** An input method writes on the chosen cell. */
  compose(cell: CellPosition, composed: string): void {
    this.openCell(cell, '')
    const edit = this.edit.get()
    if (!edit) return
    const isValue = CELL_KINDS[edit.field.type].isTypedOver
    this.edit.set({ ...edit, composed, draftValue: isValue ? composed : edit.draftValue })
    this.host.onCellTyped?.()
  }

  endComposing(): void {
    const edit = this.edit.get()
    if (edit?.composed !== undefined)
      this.edit.set({ ...edit, composed: undefined, typeAhead: edit.composed })
  }

  /** What the host has to keep of an open cell, and the table without it. */
  #storeOpenEdit(editId: number): void {
    const edit = this.edit.get()
    if (edit?.id !== editId) return
    this.change(document => {
      const before = this.withoutOpenCell(document)
      const after = this.#withEdit(document, edit)
      if (after !== document) this.#stored = { after, before, edit }
      return after
    }, stepOf(edit))
  }

  /** Half a word that was stored must not stay behind as an option. */
  #withEdit(document: MultiTableDocument, edit: CellEdit): MultiTableDocument {
    const isStored = document === this.#stored?.after && edit === this.#stored.edit
    return isStored ? document : storeEdit(this.withoutOpenCell(document), edit)
  }

  /** The table as it was before the open cell. A record isn't sorted or filtered by half a word. */
  withoutOpenCell(document: MultiTableDocument): MultiTableDocument {
    return document === this.#stored?.after ? this.#stored.before : document
  }

  /** What a closed editor still has to say is dropped. */
  changeDraft(
    id: number,
    change: { options?: readonly string[]; problem?: string; value?: EditableCellValue },
  ): void {
    const edit = this.edit.get()
    if (edit?.id !== id) return
    this.edit.set({
      ...edit,
      draftOptions: change.options ?? edit.draftOptions,
      draftValue: change.value ?? edit.draftValue,
      problem: change.value === undefined ? edit.problem : change.problem,
    })
    this.host.onCellTyped?.()
  }

  commitEdit(): void {
    const edit = this.edit.get()
    if (!edit) return
    this.edit.set(undefined)
    this.change(document => this.#withEdit(document, edit), stepOf(edit))
    this.#endEdit(true)
    if (edit.problem) toast(edit.problem)
  }

  cancelEdit(): void {
    const edit = this.edit.get()
    if (!edit) return
    this.edit.set(undefined)
    this.change(document => this.withoutOpenCell(document), stepOf(edit))
    this.#endEdit(false)
  }

  #endEdit(isKept: boolean): void {
    this.#stored = undefined
    const close = this.#closeCell
    this.#closeCell = undefined
    close?.(isKept)
  }

  // Selections

  fieldOf({ fieldId }: CellPosition): MultiTableField | undefined {
    return this.shown.fields.find(({ id }) => id === fieldId)
  }

  selectCell(cell: CellPosition): void {
    if (!isSameCell(this.edit.get()?.cell, cell)) this.commitEdit()
    this.set({
      activeCell: cell,
      cellRange: { anchor: cell, focus: cell },
      checkedRows: NOTHING_CHECKED,
      selectedColumnId: undefined,
    })
  }

  /** The active cell takes the keyboard as soon as it is drawn. */
  focusActiveCell(): void {
    this.set({ focusRequest: this.state.get().focusRequest + 1 })
  }

  selectAndFocusCell(cell: CellPosition): void {
    this.selectCell(cell)
    this.focusActiveCell()
  }

  /** Stores the open cell and goes on from there, by what was shown before. */
  commitAndStep(cell: CellPosition, step: { fields?: number; rows?: number }): void {
    const next = cellBeside(cell, step, this.shown)
    this.commitEdit()
    this.selectAndFocusCell(next)
  }

  extendRange(focus: CellPosition): void {
    const { activeCell, cellRange } = this.state.get()
    const anchor = cellRange?.anchor ?? activeCell
    if (anchor) this.set({ cellRange: { anchor, focus }, selectedColumnId: undefined })
  }

  /** The cell with the keyboard keeps it. */
  selectAllCells(activeCell: CellPosition): void {
    const { fields, rows } = this.shown
    const [field, row] = [fields[0], rows[0]]
    if (!field || !row) return
    this.set({
      activeCell,
      cellRange: {
        anchor: { fieldId: field.id, rowId: row.id },
        focus: { fieldId: fields.at(-1)!.id, rowId: rows.at(-1)!.id },
        isInPlace: true,
      },
      checkedRows: NOTHING_CHECKED,
      selectedColumnId: undefined,
    })
  }

  clearCellSelection(): void {
    this.set(NO_CELLS)
  }

  clearRowSelection(): void {
    this.anchorRowId = undefined
    this.set({ checkedRows: NOTHING_CHECKED })
  }

  commitAndClearSelection(): void {
    this.commitEdit()
    this.clearCellSelection()
    this.clearRowSelection()
  }

  /** Takes back the checks first, and the selected cells when there are none. */
  escape(): boolean {
    const { activeCell, cellRange, checkedRows } = this.state.get()
    if (this.edit.get()) return false
    if (Object.keys(checkedRows).length > 0) this.clearRowSelection()
    else if (activeCell || cellRange) this.clearCellSelection()
    else return false
    return true
  }

  selectColumn(fieldId: string): void {
    this.commitEdit()
    this.set({ ...NO_CELLS, checkedRows: NOTHING_CHECKED, selectedColumnId: fieldId })
  }

  toggleRow(rowId: string, extend: boolean): void {
    this.commitEdit()
    this.clearCellSelection()
    const { rows } = this.shown
    const { checkedRows } = this.state.get()
    const ends = [this.anchorRowId ?? '', rowId].map(id => rowIndexOf(rows, id))
    if (extend && !ends.includes(-1)) {
      const between = rows.slice(Math.min(...ends), Math.max(...ends) + 1)
      this.set({ checkedRows: { ...checkedRows, ...checked(between) } })
      return
    }
    this.anchorRowId = rowId
    const { [rowId]: isChecked, ...others } = checkedRows
    this.set({ checkedRows: isChecked ? others : { ...checkedRows, [rowId]: true } })
  }

  toggleAllRows(): void {
    this.commitEdit()
    this.clearCellSelection()
    this.anchorRowId = undefined
    const { rows } = this.shown
    const { checkedRows } = this.state.get()
    const areChecked = rows.length > 0 && rows.every(({ id }) => checkedRows[id])
    this.set({ checkedRows: areChecked ? NOTHING_CHECKED : checked(rows) })
  }

  // Records, fields and views

  updateCells(changes: readonly CellChange[]): void {
    this.change(document => writeCells(document, changes))
  }

  emptySelectedCells(): void {
    const bounds = selectionBounds(this.state.get().cellRange, this.shown)
    if (!bounds) return
    const rows = this.shown.rows.slice(bounds.startRowIndex, bounds.endRowIndex + 1)
    const fields = this.shown.fields.slice(bounds.startFieldIndex, bounds.endFieldIndex + 1)
    this.updateCells(
      rows.flatMap(row => fields.map(field => ({ fieldId: field.id, rowId: row.id, value: undefined }))),
    )
  }

  /** Whoever asks for a new record goes on to fill it. */
  addRowToFill(): void {
    this.commitAndClearSelection()
    this.#addNewRow((document, id) => addRow(document, {}, id), false)
  }

  addCard(add: (document: MultiTableDocument, id: string) => MultiTableDocument): void {
    this.#addNewRow(add, true)
  }

  #addNewRow(add: (document: MultiTableDocument, id: string) => MultiTableDocument, isCard: boolean): void {
    const id = createPrefixedId('row')
    this.set({ newRow: { id, isCard, place: 'awaited' } })
    this.change(document => add(document, id))
  }

  insertRow(besideId: string, place: 'above' | 'below'): void {
    this.clearCellSelection()
    this.change(document => insertRow(document, besideId, place))
  }

  deleteRows(ids: readonly string[]): void {
    this.clearCellSelection()
    this.change(document => deleteRows(document, ids))
  }

  deleteCheckedRows(): void {
    const ids = Object.keys(this.state.get().checkedRows)
    if (ids.length === 0) return
    this.change(document => deleteRows(document, ids))
    this.clearRowSelection()
  }

  changeField(fieldId: string, change: MultiTableFieldChange): void {
    let lostCount = 0
    this.change(document => {
      const changed = changeMultiTableField(document, fieldId, change).document
      lostCount = countFilled(document, fieldId) - countFilled(changed, fieldId)
      return changed
    })
    if (lostCount > 0)
      toast(`${countOf(lostCount, 'value')} did not fit the new type. Undo brings them back.`)
  }

  /** Whoever adds a column thinks of its name, and not of the cell that was chosen before: what he types now is not for that. */
  addField(type: MultiTableFieldType): void {
    this.commitAndClearSelection()
    this.change(document => addField(document, type))
  }

  insertField(besideId: string, type: MultiTableFieldType, side: 'left' | 'right'): void {
    this.commitAndClearSelection()
    this.change(document => insertField(document, besideId, type, side))
  }

  deleteField(fieldId: string): void {
    this.closeMenuOf(fieldId)
    this.change(document => deleteMultiTableField(document, fieldId))
  }

  closeMenuOf(fieldId: string): void {
    if (this.state.get().menuFieldId === fieldId) this.set({ menuFieldId: undefined })
  }

  openFilter(fieldId: string | undefined): void {
    this.set({ filterFieldId: fieldId, filterOpen: true, menuFieldId: undefined })
  }

  resizeField(fieldId: string, width: number): void {
    const { columnSizing } = this.state.get()
    this.set({ columnSizing: { ...columnSizing, [fieldId]: clampColumnWidth(width) } })
  }

  endResize(fieldId: string, width: number): void {
    this.resizeField(fieldId, width)
    this.set({ resizingFieldId: undefined })
    this.changeField(fieldId, { width: clampColumnWidth(width) })
  }

  changeActiveView(
    change: (view: MultiTableView, document: MultiTableDocument) => MultiTableView,
    step?: string,
  ): void {
    const { activeViewId } = this.state.get()
    this.change(document => {
      const { id } = activeViewOf(document.views, activeViewId)
      return changeView(document, id, view => change(view, document))
    }, step)
  }

  createView(type: MultiTableViewType): void {
    const id = createPrefixedId('view')
    this.change(document => addView(document, id, type))
    this.selectView(id)
  }

  deleteView(viewId: string): void {
    this.change(document => deleteView(document, viewId))
  }

  renameView(viewId: string, name: string): void {
    this.change(document => changeView(document, viewId, view => ({ ...view, name })))
  }

  selectView(viewId: string): void {
    this.set({ activeViewId: viewId })
  }

  // What has to be put right when something else is shown

  /** Drops what the table doesn't hold any more. */
  followDocument(document: MultiTableDocument): void {
    this.history.follow(document)
    this.#isOwnChange = this.#isChangedHere
    this.#isChangedHere = false
    const { activeViewId, cellRange, checkedRows, columnSizing, selectedColumnId } = this.state.get()
    const hasField = (fieldId: string) => document.fields.some(({ id }) => id === fieldId)
    const has = (cell: CellPosition) => hasField(cell.fieldId) && rowIndexOf(document.rows, cell.rowId) !== -1
    const checkedIds = Object.keys(checkedRows)
    const remaining = checkedIds.filter(id => rowIndexOf(document.rows, id) !== -1)
    if (this.anchorRowId && rowIndexOf(document.rows, this.anchorRowId) === -1) this.anchorRowId = undefined
    this.set({
      activeViewId: activeViewOf(document.views, activeViewId).id,
      cellRange: cellRange && has(cellRange.anchor) && has(cellRange.focus) ? cellRange : undefined,
      checkedRows:
        remaining.length === checkedIds.length
          ? checkedRows
          : Object.fromEntries(remaining.map(id => [id, true as const])),
      columnSizing: columnWidthMap(document.fields, columnSizing),
      selectedColumnId: selectedColumnId && hasField(selectedColumnId) ? selectedColumnId : undefined,
    })
  }

  #goToNewRow({ fields, rows }: ShownCells): void {
    const { newRow } = this.state.get()
    if (newRow?.place !== 'awaited' || rowIndexOf(this.host.document.rows, newRow.id) === -1) return
    const isShown = rowIndexOf(rows, newRow.id) !== -1
    // What is typed next is for the new record, and must not go into the cell that was chosen before.
    this.set({ ...(!isShown && NO_CELLS), newRow: { ...newRow, place: isShown ? 'shown' : 'hidden' } })
    // Between the cards there is no room to say so.
    if (!isShown && newRow.isCard) toast(HIDDEN_RECORD)
    if (isShown && !newRow.isCard && fields[0])
      this.selectAndFocusCell({ fieldId: fields[0].id, rowId: newRow.id })
  }

  /**
   * The active cell stays on its record while that is shown. Who has taken it away himself goes on with what came into its
   * place; if others have, the next letter must not change a record that nobody has chosen.
   */
  followShownCells(shown: ShownCells): void {
    const before = this.shown
    this.shown = shown
    this.#goToNewRow(shown)
    const edit = this.edit.get()
    if (edit && !isShown(edit.cell, shown)) {
      // The rest of the word must not go into another one.
      this.commitEdit()
      this.clearCellSelection()
    }
    const { activeCell } = this.state.get()
    if (!activeCell || isShown(activeCell, shown)) return
    const row = this.#isOwnChange && sameOrNext(activeCell.rowId, before.rows, shown.rows)
    const field = sameOrNext(activeCell.fieldId, before.fields, shown.fields)
    if (row && field) this.selectCell({ fieldId: field.id, rowId: row.id })
    else this.clearCellSelection()
  }
}

function sameOrNext<Item extends { id: string }>(
  id: string,
  before: readonly Item[],
  shown: readonly Item[],
): Item | undefined {
  const isItem = (item: Item) => item.id === id
  return shown.find(isItem) ?? shown[Math.min(before.findIndex(isItem), shown.length - 1)]
}

function checked(rows: ShownCells['rows']): EditorState['checkedRows'] {
  return Object.fromEntries(rows.map(({ id }) => [id, true as const]))
}

function draftOf(field: MultiTableField, value: EditableCellValue, typed?: string): EditableCellValue {
  if (field.type === 'boolean') return value === 'true' ? '' : 'true'
  return typed !== undefined && CELL_KINDS[field.type].isTypedOver ? typed : value
}

const stepOf = ({ id }: CellEdit) => `cell ${id}`

/**
 * An edit that changed nothing leaves what others have written there meanwhile. One that did brings back the record or the
 * column that they have deleted.
 */
function storeEdit(document: MultiTableDocument, edit: CellEdit): MultiTableDocument {
  const { cell, draftOptions, draftValue, field, originalOptions = [], originalValue, rows } = edit
  const written = isSameValue(draftValue, originalValue)
    ? document
    : writeCells(withField(withRecord(document, cell.rowId, rows), field), [{ ...cell, value: draftValue }])
  if (!draftOptions || sameOptionLists(draftOptions, originalOptions)) return written
  const { options = [] } = written.fields.find(({ id }) => id === cell.fieldId) ?? {}
  const ofOthers = options.filter(option => !originalOptions.includes(option))
  return changeMultiTableField(written, cell.fieldId, { options: [...draftOptions, ...ofOthers] }).document
}
