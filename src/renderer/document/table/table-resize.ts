/*
 * Finds the edge between two table columns under the pointer, draws it, and turns a drag of it
 * into stored column widths. Mouse moves put the cell left of the edge into the plugin's state,
 * from which the decorations are drawn. Pressing there adds a drag to that state and hands over to
 * listeners on the window, which write widths straight to the page's styles without changing the
 * document. Release works out the widths once more, stores them in one transaction and clears the
 * drag. Positions in the state are mapped through changes made to the document meanwhile.
 */
import { Fragment, type Node } from 'prosemirror-model'
import { type EditorState, Plugin, PluginKey, Selection, type Transaction } from 'prosemirror-state'
import { cellAround, TableMap } from 'prosemirror-tables'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'

import { alignRows } from './large-tables.ts'

/**
 * Pixels on the screen from a cell's side within which the pointer counts as being on the edge.
 */
const EDGE_ZONE = 3
const MIN_WIDTH = 35
const SCROLL_ZONE = 32
const MAX_SCROLL_STEP = 24
export const DEFAULT_COLUMN_WIDTH = 120

interface Drag {
  column: number
  startScrollLeft: number
  startWidths: readonly number[]
  startX: number
  tableStart: number
}

interface DocumentTableResizeState {
  /** The cell whose right edge the pointer is on, or -1. */
  activeHandle: number
  /**
   * Set from the press to the release. Its tableStart follows changes to the document, the rest
   * stays as measured at the press.
   */
  dragging: Drag | null
}

type ResizeMeta = { setDragging: Drag | null } | { setHandle: number }

const key = new PluginKey<DocumentTableResizeState>('corvanaDocumentTableResize')
const IDLE: DocumentTableResizeState = { activeHandle: -1, dragging: null }

/** The widths that a drag has led to: only the column left of the edge changes. */
export function resizedWidths(
  { column, startScrollLeft, startWidths, startX }: Omit<Drag, 'tableStart'>,
  { scrollLeft, x }: { scrollLeft: number; x: number },
): number[] {
  // Scrolling counts as travel as well: when the table moves left under a resting pointer, the
  // edge has to move on by the same amount.
  const travel = x - startX + scrollLeft - startScrollLeft
  return startWidths.map((width, index) => (index === column ? Math.max(MIN_WIDTH, width + travel) : width))
}

/** How far a table scrolls on while the pointer rests near its edge. */
export function edgeScroll(x: number, { left, right }: { left: number; right: number }): number {
  // With the right side at 500 the zone begins at 468: 478 gives 10, and anything from 492 on
  // gives the full 24.
  if (x > right - SCROLL_ZONE) return Math.min(MAX_SCROLL_STEP, x - (right - SCROLL_ZONE))
  return x < left + SCROLL_ZONE ? -Math.min(MAX_SCROLL_STEP, left + SCROLL_ZONE - x) : 0
}

/** The table around a cell, and the last column that the cell covers. */
function placeOf({ doc }: EditorState, cellPosition: number) {
  const $cell = doc.resolve(cellPosition)
  const table = $cell.node(-1)
  const map = TableMap.get(table)
  const tableStart = $cell.start(-1)
  // A cell that begins in column 1 and spans two ends in column 2, and that is the column whose
  // width changes.
  const column = map.colCount($cell.pos - tableStart) + ($cell.nodeAfter?.attrs.colspan ?? 1) - 1
  return { column, map, table, tableStart }
}

/**
 * Gives the position of the cell left of the edge under the pointer, or -1. Both sides of an edge
 * lead to the same cell, so moving across it does not change the handle.
 */
function edgeUnder(view: EditorView, { clientX, clientY, target }: MouseEvent): number {
  if (!view.editable || !(target instanceof Element) || !view.dom.contains(target)) return -1
  const box = target.closest('td, th')?.getBoundingClientRect()
  if (!box) return -1
  const isLeft = clientX - box.left <= EDGE_ZONE
  if (!isLeft && box.right - clientX > EDGE_ZONE) return -1
  // Looks up a point a little inside the cell, since one right on the border could be found in its
  // neighbour.
  const inside = isLeft ? box.left + EDGE_ZONE : box.right - EDGE_ZONE
  const found = view.posAtCoords({ left: inside, top: clientY })
  const $cell = found && cellAround(view.state.doc.resolve(found.pos))
  if (!$cell) return -1
  const { column, map, tableStart } = placeOf(view.state, $cell.pos)
  // The right side of the last column is no edge between two columns, and neither is the left side
  // of the first.
  if (!isLeft) return column === map.width - 1 ? -1 : $cell.pos
  const place = map.map.indexOf($cell.pos - tableStart)
  // The place before the cell's first one in the grid belongs to the neighbour on the left, even
  // if that is a merged cell that began in a row above.
  return place % map.width === 0 ? -1 : tableStart + map.map[place - 1]!
}

/**
 * The place before a cell lies directly in a row. A position that no longer does has lost its
 * cell.
 */
const isAtCell = ({ doc }: EditorState | Transaction, position: number) =>
  doc.resolve(position).parent.type.spec.tableRole === 'row'

/** The blue line along the edge. */
function drawEdge(state: EditorState): DecorationSet | null {
  const { activeHandle, dragging } = key.getState(state) ?? IDLE
  if (activeHandle < 0) return null
  const { column, map, table, tableStart } = placeOf(state, activeHandle)
  const drawn: Decoration[] = []
  for (let row = 0; row < map.height; row++) {
    const place = row * map.width + column
    const position = map.map[place]!
    const goesOn = column < map.width - 1 && position === map.map[place + 1]
    // A cell that reaches on into the next column has no edge here, and one that came down from
    // the row above is already drawn.
    if (goesOn || (row > 0 && position === map.map[place - map.width])) continue
    const start = tableStart + position
    const end = start + table.nodeAt(position)!.nodeSize
    const createHandle = () => {
      const handle = document.createElement('div')
      handle.className = 'column-resize-handle'
      return handle
    }
    // One before the end is still inside the cell, so the handle becomes part of it.
    drawn.push(Decoration.widget(end - 1, createHandle))
    const look = `document-table-edge${dragging ? ' column-resize-dragging' : ''}`
    drawn.push(Decoration.node(start, end, { class: look }))
  }
  return DecorationSet.create(state.doc, drawn)
}

function showWidths(table: HTMLElement, widths: readonly number[]): void {
  table.style.setProperty('width', `${widths.reduce((sum, width) => sum + width, 0)}px`, 'important')
  table.style.minWidth = ''
  for (const [index, column] of [...table.querySelectorAll('col')].entries()) {
    // A column without a width, or with zero, keeps the style it has.
    if (widths[index]) column.style.width = `${widths[index]}px`
  }
  alignRows(table)
}

/** One change that can be undone, and none when the edge is back where it was. */
function storeWidths({ state }: EditorView, drag: Drag, widths: readonly number[]): Transaction {
  const { tr } = state
  // Compared in whole pixels, as they are stored, so that a plain click or a fraction of a pixel
  // changes nothing.
  const isMoved = widths.some((width, index) => Math.round(width) !== Math.round(drag.startWidths[index]!))
  const table = state.doc.resolve(drag.tableStart).node()
  // Changes made during the drag may have left something else at this place.
  if (!isMoved || table.type.spec.tableRole !== 'table') return tr
  const { map, width } = TableMap.get(table)
  // The column in which each cell begins. A merged cell is in the grid several times, and in
  // reverse order its first place is written last and wins: for places 1, 2, 4 and 5 of a grid
  // three wide, that is column 1.
  const columns = new Map(map.map((position, place) => [position, place % width] as const).reverse())
  const rows: Node[] = []
  table.forEach((row, offset) => {
    const cells: Node[] = []
    row.forEach((cell, inRow) => {
      // The offset leads to the row and the 1 into it, which gives the position by which the grid
      // knows the cell.
      const first = columns.get(offset + 1 + inRow)!
      const colwidth = Array.from({ length: cell.attrs.colspan }, (_, index) =>
        Math.round(widths[first + index] ?? DEFAULT_COLUMN_WIDTH),
      )
      // Nothing but an attribute differs, so the cell keeps its size and all positions after it
      // hold.
      cells.push(cell.type.create({ ...cell.attrs, colwidth }, cell.content, cell.marks))
    })
    rows.push(row.copy(Fragment.from(cells)))
  })
  // Cell by cell, a large table would take minutes. All is where it was, and so is the cursor.
  tr.replaceWith(drag.tableStart, drag.tableStart + table.content.size, rows)
  // Mapped through the replacement, the selection would lose its place inside the table. Read anew
  // from its numbers, it is where it was.
  return tr.setSelection(Selection.fromJSON(tr.doc, state.selection.toJSON()))
}

function startDrag(view: EditorView, event: MouseEvent): boolean {
  const { activeHandle, dragging } = key.getState(view.state) ?? IDLE
  // The handle in the state may be older than this press, so the edge is looked up again and must
  // be the same.
  if (event.button !== 0 || activeHandle < 0 || dragging || edgeUnder(view, event) !== activeHandle)
    return false
  const { column, map, tableStart } = placeOf(view.state, activeHandle)
  const { node } = view.domAtPos(tableStart)
  const table = (node as HTMLElement).closest('table')
  const wrapper = table?.closest<HTMLElement>('.tableWrapper')
  const columns = [...(table?.querySelectorAll('col') ?? [])]
  // Widths go by column number, so there must be a col element for each column of the grid.
  if (!table || !wrapper || columns.length < map.width) return false
  // A document on a canvas may be drawn larger or smaller than it is.
  const scale = table.getBoundingClientRect().width / table.offsetWidth || 1
  // Measured sizes are divided by the scale to get the page's own pixels: a column seen 60 wide at
  // half size is 120. Where nothing can be measured, the style's width counts, then the default.
  const startWidths = columns.map(
    ({ style }, index) =>
      columns[index]!.getBoundingClientRect().width / scale ||
      Number.parseFloat(style.width) ||
      DEFAULT_COLUMN_WIDTH,
  )
  const drag = {
    column,
    startScrollLeft: wrapper.scrollLeft,
    startWidths,
    startX: event.clientX / scale,
    tableStart,
  }
  const content = table.closest('.bn-block-content')
  let pointer = event.clientX
  let frame = 0
  // The pointer is scaled like startX, because scrollLeft and the widths are in unscaled pixels
  // and are added to it.
  const widths = () => resizedWidths(drag, { scrollLeft: wrapper.scrollLeft, x: pointer / scale })

  // Draws the widths, scrolls if the pointer is near a side, and tells whether the table did
  // scroll. Scrolling adds to the travel, so the widths are then drawn again.
  const resize = () => {
    showWidths(table, widths())
    const before = wrapper.scrollLeft
    wrapper.scrollLeft += edgeScroll(pointer, wrapper.getBoundingClientRect())
    // The browser stops scrollLeft at its limits. When it stays the same, the loop of frames can
    // end.
    if (wrapper.scrollLeft === before) return false
    showWidths(table, widths())
    return true
  }
  const scrollOn = () => {
    frame = resize() ? requestAnimationFrame(scrollOn) : 0
  }
  const move = (moved: MouseEvent) => {
    pointer = moved.clientX
    resize()
    // One loop at most: a frame that is already waiting is kept.
    frame ||= requestAnimationFrame(scrollOn)
  }
  const end = (released: MouseEvent) => {
    pointer = released.clientX
    window.removeEventListener('mousemove', move, true)
    window.removeEventListener('mouseup', end, true)
    cancelAnimationFrame(frame)
    content?.removeAttribute('data-document-table-resizing')
    // The editor may have been closed during the drag. The listeners are gone by then, and a
    // destroyed view takes no transaction.
    if (view.isDestroyed) return
    view.dom.classList.remove('document-table-resize-cursor')
    // Taken from the state and not from the drag above, because its tableStart has followed
    // changes made meanwhile.
    const now = key.getState(view.state)?.dragging
    const stored = now ? storeWidths(view, now, widths()) : view.state.tr
    // Sent even when no width changed, since it also ends the drag in the state.
    view.dispatch(stored.setMeta(key, { setDragging: null } satisfies ResizeMeta))
  }
  view.dispatch(view.state.tr.setMeta(key, { setDragging: drag } satisfies ResizeMeta))
  content?.setAttribute('data-document-table-resizing', '')
  // Fixes all columns at what was measured, including those that had no width of their own.
  showWidths(table, startWidths)
  // On the window, so that the drag goes on and ends properly with the pointer outside the table.
  window.addEventListener('mousemove', move, true)
  window.addEventListener('mouseup', end, true)
  event.preventDefault()
  return true
}

function hover(view: EditorView, position: number): void {
  const { activeHandle, dragging } = key.getState(view.state) ?? IDLE
  // A new handle would end the drag, as the state drops it along with the old one.
  if (dragging) return
  view.dom.classList.toggle('document-table-resize-cursor', position >= 0)
  // The mouse moves often, and a transaction is sent just when another edge, or none, is under it.
  if (position !== activeHandle)
    view.dispatch(view.state.tr.setMeta(key, { setHandle: position } satisfies ResizeMeta))
}

/** Lets the edge between two columns be dragged. */
export const documentTableResize = () =>
  new Plugin<DocumentTableResizeState>({
    key,
    props: {
      decorations: drawEdge,
      handleDOMEvents: {
        mousedown: startDrag,
        mouseleave: view => hover(view, -1),
        mousemove: (view, event) => hover(view, edgeUnder(view, event)),
      },
    },
    state: {
      init: () => IDLE,
      apply(transaction, state) {
        const meta = transaction.getMeta(key) as ResizeMeta | undefined
        if (meta && 'setHandle' in meta) return { activeHandle: meta.setHandle, dragging: null }
        const dragging = meta ? meta.setDragging : state.dragging
        let { activeHandle } = state
        if (transaction.docChanged && activeHandle >= 0) {
          // Follows the cell through the change, and gives the edge up if the cell is gone.
          activeHandle = transaction.mapping.map(activeHandle, -1)
          if (!isAtCell(transaction, activeHandle)) activeHandle = -1
        }
        const isSame = activeHandle === state.activeHandle && dragging === state.dragging
        // Without this, the release would look for the table at its old place once something above
        // it had changed.
        const tableStart =
          dragging && transaction.docChanged ? transaction.mapping.map(dragging.tableStart) : undefined
        // The same object is returned when nothing differs.
        if (isSame && tableStart === undefined) return state
        return {
          activeHandle,
          dragging: dragging && { ...dragging, tableStart: tableStart ?? dragging.tableStart },
        }
      },
    },
  })
