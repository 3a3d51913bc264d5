import type { OpenCell } from '../../multi-table/index.ts'

/** Cells of tables in a document that are being edited, by the document's editor. */
const openCells = new WeakMap<object, Set<OpenCell>>()

const listeners = new WeakMap<object, () => void>()

/** Tells of every letter that is typed in such a cell. The answered function ends it. */
export function followOpenCells(editor: object, listener: () => void): () => void {
  listeners.set(editor, listener)
  return () => void listeners.delete(editor)
}

export function openCellTyped(editor: object): void {
  listeners.get(editor)?.()
}

/** Puts what stands in open cells into the text of their blocks. They stay open. */
export function storeOpenCells(editor: object): void {
  for (const cell of openCells.get(editor) ?? []) cell.store()
}

/** The answered function is to be called when the cell is closed. */
export function holdOpenCell(editor: object, cell: OpenCell): () => void {
  const ofEditor = openCells.get(editor) ?? new Set()
  openCells.set(editor, ofEditor.add(cell))
  return () => ofEditor.delete(cell)
}
