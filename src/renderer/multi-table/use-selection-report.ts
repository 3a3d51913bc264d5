/*
 * Reports the selection of a table to its host from effects, and removes the stored one when the
 * key changes or the component goes. Without a `selectionKey` neither happens.
 */
import { useEffect, useRef } from 'react'
import type { EditorState } from './editor-state.ts'
import type { ShownCells } from './grid-cells.ts'
import type { TableSelection } from './selection-report.ts'
import { setMultiTableSelection } from './table-selections.ts'

export interface SelectionReporting extends ShownCells {
  document: TableSelection['document']
  onSelectionChange?: (selection: TableSelection) => void
  selectionKey?: string
  state: EditorState
}

/** Tells the host what is selected, after it was drawn: the next key doesn't wait for it. */
export function useSelectionReport({
  document,
  fields,
  onSelectionChange,
  rows,
  selectionKey,
  state: { cellRange, checkedRows, selectedColumnId },
}: SelectionReporting): void {
  const tell = useRef(onSelectionChange)
  // Runs after every render and has to stand before the reporting effect, which then calls the
  // newest callback. A new callback alone causes no report.
  useEffect(() => {
    tell.current = onSelectionChange
  })
  useEffect(() => {
    if (selectionKey === undefined) return
    tell.current?.({ cellRange, checkedRows, document, selectedColumnId, shown: { fields, rows } })
  }, [cellRange, checkedRows, document, fields, rows, selectedColumnId, selectionKey])
  useEffect(() => {
    if (selectionKey !== undefined) return () => setMultiTableSelection(selectionKey, undefined)
  }, [selectionKey])
}
