import type { OpenCell } from '../../multi-table/index.ts'
import type { BlockTable } from './block-table.ts'

/** Cells of tables in a document that are being edited, by the document's editor. */
const openCells = new WeakMap<object, Set<() => void>>()

/** Puts what stands in open cells into the text of their blocks. They stay open. */
export function storeOpenCells(editor: object): void {
  for (const store of openCells.get(editor) ?? []) store()
}

/** Until the answered function is called. What was taken back by then is taken out of the text again. */
export function holdOpenCell(editor: object, table: BlockTable, cell: OpenCell): (isKept: boolean) => void {
  let before = table.read()
  let stored = before
  const store = () =>
    table.change(document => {
      if (document !== stored) before = document
      stored = cell.apply(document)
      return stored
    })
  const ofEditor = openCells.get(editor) ?? new Set()
  openCells.set(editor, ofEditor.add(store))
  return isKept => {
    ofEditor.delete(store)
    if (!isKept && before) table.change(document => (document === stored ? before! : document))
  }
}
