/*
 * Ends editing and selecting on presses outside, through two listeners on the window. One exists
 * only while a cell is open, the other while the table stands in a document editor. Both listen in
 * the capture phase, so they run before the handlers of the pressed element.
 */
import { type RefObject, useEffect } from 'react'
import { type CellPosition, isSameCell } from './grid-cells.ts'
import {
  cellElementOf,
  cellPositionOf,
  DOCUMENT_EDITOR_SELECTOR,
  isInCellPopup,
  isInOverlay,
} from './grid-targets.ts'
import type { TableEditor } from './table-editor.ts'

/** A press anywhere else in the page stores the open cell. */
export function useOutsidePresses(
  editor: TableEditor,
  rootRef: RefObject<HTMLElement | null>,
  openCell: CellPosition | undefined,
): void {
  useEffect(() => {
    if (!openCell) return
    const followPress = ({ target }: Event) => {
      const cell = cellElementOf(target)
      // `contains(null)` is false, so a press on no cell counts as outside. Checking the root
      // tells a cell at the same position in another table apart.
      const isOpenCell = rootRef.current?.contains(cell ?? null) && isSameCell(cellPositionOf(cell), openCell)
      if (isOpenCell || isInCellPopup(target)) return
      editor.commitEdit()
      editor.clearCellSelection()
    }
    window.addEventListener('pointerdown', followPress, true)
    return () => window.removeEventListener('pointerdown', followPress, true)
  }, [editor, openCell, rootRef])

  // In a document the selection is elsewhere after a press in the text.
  useEffect(() => {
    const root = rootRef.current
    // The search starts at the parent, so the root can't match as its own surroundings.
    const surrounding = root?.parentElement?.closest(DOCUMENT_EDITOR_SELECTOR)
    if (!root || !surrounding) return
    const followPress = ({ target }: Event) => {
      const isInDocument = target instanceof Node && surrounding.contains(target)
      if (isInDocument && !root.contains(target) && !isInOverlay(target)) editor.commitAndClearSelection()
    }
    window.addEventListener('pointerdown', followPress, true)
    return () => window.removeEventListener('pointerdown', followPress, true)
  }, [editor, rootRef])
}
