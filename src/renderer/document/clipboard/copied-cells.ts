import { Fragment, type Node, type Schema, Slice } from 'prosemirror-model'
import { Selection, type Transaction } from 'prosemirror-state'
import { __pastedCells, CellSelection, handlePaste, selectedRect } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import type { DocumentEditor } from '../document-schema.ts'

export type Cells = NonNullable<ReturnType<typeof __pastedCells>>

/** What is a table, or part of one, and nothing else. */
export function cellsOf(copied: Slice): Cells | undefined {
  const { childCount, firstChild } = copied.content
  const isAround = firstChild?.type.name === 'blockGroup' || firstChild?.type.name === 'blockContainer'
  if (childCount === 1 && isAround) return cellsOf(new Slice(firstChild.content, 0, 0))
  return __pastedCells(copied) ?? undefined
}

export function tableOf({ rows }: Cells, { nodes }: Schema): Node {
  const lines = rows.map(cells => nodes.tableRow!.create(null, cells))
  return nodes.table!.create(null, lines)
}

export function isInCell(selection: Selection): boolean {
  return selection instanceof CellSelection || selection.$from.parent.type.name === 'tableParagraph'
}

/**
 * Puts a table into the cells from the cursor on, or words into all that are selected. The next letter goes on in the last
 * of them: the kit would leave them selected, and it would empty them all. `deletion` is what made room for it.
 */
export function fillCells(editor: DocumentEditor, filling: Fragment | Node, deletion?: Transaction): void {
  const { prosemirrorView: view } = editor
  const copied = new Slice(Fragment.from(filling), 0, 0)
  const cells = __pastedCells(copied)
  const { bottom, left, right, top } = selectedRect(view.state)
  // The kit would leave away what is more than was selected.
  if (cells && (cells.width > right - left || cells.height > bottom - top)) editor.transact(turnToFirstCell)
  const dispatch = (transaction: Transaction) =>
    view.dispatch(deletion ? transaction.setMeta('appendedTransaction', deletion) : transaction)
  handlePaste({ dispatch, state: view.state } as EditorView, new ClipboardEvent('paste'), copied)
  editor.transact(turnToLastCell)
}

function turnToFirstCell(transaction: Transaction): void {
  const { doc, selection } = transaction
  if (!(selection instanceof CellSelection)) return
  const first = Math.min(...selection.ranges.map(({ $from }) => $from.pos))
  transaction.setSelection(Selection.near(doc.resolve(first)))
}

function turnToLastCell(transaction: Transaction): void {
  const { doc, selection } = transaction
  if (!(selection instanceof CellSelection)) return
  const last = Math.max(...selection.ranges.map(({ $to }) => $to.pos))
  transaction.setSelection(Selection.near(doc.resolve(last), -1))
}
