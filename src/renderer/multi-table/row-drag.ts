/*
 * Drags records by a handle, from the press to the drop. The press settles which records are
 * carried and ends other work in the table; each move then scrolls near the edges, looks for the
 * row to drop beside and publishes both in the rowDrag state. Only the end of the drag changes the
 * document, and rowDrag is cleared whether it ends or is cancelled.
 */
import type { PointerEvent } from 'react'
import { followPointer } from '../controls/follow-pointer.ts'
import type { RowDropTarget } from './editor-types.ts'
import { draggedRowIds, verticalDropSide } from './reorder.ts'
import { moveRows } from './row-changes.ts'
import type { TableEditor } from './table-editor.ts'
import { leaveCells } from './take-keyboard.ts'

export const GRID_DRAG_THRESHOLD_PX = 4
const AUTO_SCROLL_EDGE_PX = 48
const AUTO_SCROLL_STEP_PX = 20

/** Drags a record by its handle, together with the others when it is one of the checked. */
export function startRowDrag(editor: TableEditor, press: PointerEvent, rowId: string): void {
  if (press.button !== 0) return
  press.preventDefault()
  press.stopPropagation()
  const scrollArea = press.currentTarget.closest('[data-multi-table-scroll-area]')
  if (!scrollArea) return
  const { checkedRows } = editor.state.get()
  // Settled from the checks as they were before the press, because the grabbed record is itself
  // checked further down. The ids stay the same for the whole drag.
  const rowIds = draggedRowIds(
    editor.shown.rows.map(({ id }) => id),
    checkedRows,
    rowId,
  )
  // An open edit is stored before the drag takes over, so it is not left pending while records
  // move.
  editor.commitEdit()
  editor.clearCellSelection()
  leaveCells(press.currentTarget)
  editor.anchorRowId = rowId
  editor.set({ checkedRows: { ...checkedRows, [rowId]: true } })

  let target: RowDropTarget | undefined
  editor.ownGesture(
    followPointer(press, {
      // The longer of the two ways counts: 4 px across and 1 down is a drag, 3 px each way is
      // still a click.
      isDrag: ({ x, y }) => Math.max(x, y) >= GRID_DRAG_THRESHOLD_PX,
      onCancel: () => editor.set({ rowDrag: undefined }),
      onEnd: () => {
        // There is no target when the pointer never moved far enough or every row is being
        // carried; the document then stays as it is.
        if (target) {
          const { rowId: targetId, side } = target
          editor.change(document => moveRows(document, rowIds, targetId, side))
        }
        editor.set({ rowDrag: undefined })
      },
      onMove: ({ clientX, clientY }) => {
        // Scrolls first, so that the rows are measured below where they now stand.
        scrollAtEdge(scrollArea, clientY)
        target = rowAt(scrollArea, clientY, new Set(rowIds))
        editor.set({ rowDrag: { point: { x: clientX, y: clientY }, rowId, rowIds, target } })
      },
    }),
  )
}

function scrollAtEdge(scrollArea: Element, y: number): void {
  const { bottom, top } = scrollArea.getBoundingClientRect()
  // In an area from 100 to 500, a pointer at 147 scrolls up and one at 453 scrolls down, by one
  // step for each move.
  if (y < top + AUTO_SCROLL_EDGE_PX) scrollArea.scrollTop -= AUTO_SCROLL_STEP_PX
  else if (y > bottom - AUTO_SCROLL_EDGE_PX) scrollArea.scrollTop += AUTO_SCROLL_STEP_PX
}

/** The row under the pointer, else the one that is nearest to it. */
function rowAt(scrollArea: Element, y: number, carried: ReadonlySet<string>): RowDropTarget | undefined {
  let nearest: { distance: number; element: HTMLElement; rowId: string } | undefined
  for (const element of scrollArea.querySelectorAll<HTMLElement>('[data-multi-table-row-id]')) {
    const rowId = element.dataset.multiTableRowId
    // Carried rows are no targets, as moveRows looks for the target among the others.
    if (rowId === undefined || carried.has(rowId)) continue
    const { bottom, top } = element.getBoundingClientRect()
    // A row under the pointer gets -1 and so beats every distance. On an edge shared by two rows
    // both get -1, and the first one stays.
    const distance = y >= top && y <= bottom ? -1 : Math.min(Math.abs(y - top), Math.abs(y - bottom))
    if (!nearest || distance < nearest.distance) nearest = { distance, element, rowId }
  }
  return nearest && { rowId: nearest.rowId, side: verticalDropSide(y, nearest.element) }
}
