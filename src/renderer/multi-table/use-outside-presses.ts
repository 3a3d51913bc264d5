import { type RefObject, useEffect } from 'react'
import { type CellPosition, isSameCell } from './grid-cells.ts'
import { cellElementOf, cellPositionOf, isInCellPopup } from './grid-targets.ts'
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
      const isOpenCell = rootRef.current?.contains(cell ?? null) && isSameCell(cellPositionOf(cell), openCell)
      if (isOpenCell || isInCellPopup(target)) return
      editor.commitEdit()
      editor.clearCellSelection()
    }
    window.addEventListener('pointerdown', followPress, true)
    return () => window.removeEventListener('pointerdown', followPress, true)
  }, [editor, openCell, rootRef])
}
