/*
 * Drives a real TableEditor through a small host that keeps the document in memory. Each
 * setDocument stores the change and draws at once, so the editor has followed the new table before
 * the call returns. Changes through the editor stand for those of its user, and direct calls of
 * the host's setDocument for those of others. The last test draws by hand, because it needs rows
 * held in place.
 */
import { expect, test } from 'vitest'
import { createDefaultMultiTableDocument, type MultiTableDocument } from '../../shared/multi-table/index.ts'
import { copyCells } from './copy-paste.ts'
import type { OpenCell } from './editor-types.ts'
import { heldRows } from './grid-cells.ts'
import { TableEditor } from './table-editor.ts'
import { withoutStep } from './table-history.ts'

type Row = MultiTableDocument['rows'][number]

/** An editor whose host draws it again after every change. */
function openEditor() {
  // Replaced at each opening, which is why the tests read it through a function and not as a
  // value.
  let cell: OpenCell | undefined
  const host = {
    document: createDefaultMultiTableDocument(),
    onCellOpen: (opened: OpenCell) => {
      cell = opened
      return () => undefined
    },
    setDocument: (change: MultiTableDocument | ((document: MultiTableDocument) => MultiTableDocument)) => {
      host.document = typeof change === 'function' ? change(host.document) : change
      draw()
    },
  }
  const editor = new TableEditor(host)
  // The document goes first: followDocument settles whether the change was the user's own, and
  // followShownCells uses that to place the active cell.
  const draw = () => {
    editor.followDocument(host.document)
    editor.followShownCells({ fields: host.document.fields, rows: host.document.rows })
  }
  // Until the first draw the editor shows no records, and openCell would return without opening
  // anything.
  draw()
  const texts = () => host.document.rows.map(row => row.cells['field-text'] ?? '')
  const type = (rowId: string, text: string) => {
    editor.openCell({ fieldId: 'field-text', rowId }, text)
    editor.commitEdit()
  }
  return { cell: () => cell!, editor, host, texts, type }
}

test('sixty edits leave fifty steps to take back, and an edit after that none to bring back', () => {
  const { editor, texts, type } = openEditor()
  for (let edit = 0; edit < 60; edit++) type('row-blank', `${edit}`)
  let steps = 0
  while (editor.undo()) steps++
  // The edits write 0 to 59. Taking back fifty of them, 59 down to 10, leaves 9.
  expect([steps, texts()[0]]).toEqual([50, '9'])
  expect(editor.redo()).toBe(true)
  type('row-blank-2', 'new')
  expect(editor.redo()).toBe(false)
})

test('undo leads to the cell, or the record, that it has brought back', () => {
  const { editor, host, type } = openEditor()
  const away = () => editor.selectCell({ fieldId: 'field-date', rowId: 'row-blank-3' })
  type('row-blank', 'typed')
  // Typing leaves its own cell active, so without this step the check below would pass even if
  // undo selected nothing.
  away()
  editor.undo()
  expect(editor.state.get().activeCell).toEqual({ fieldId: 'field-text', rowId: 'row-blank' })
  type('row-blank-2', 'kept')
  editor.toggleRow('row-blank-2', false)
  editor.deleteCheckedRows()
  // Checking a record clears the active cell, and undo moves the selection only when there is one.
  away()
  editor.undo()
  expect(host.document.rows).toHaveLength(3)
  expect(editor.state.get().activeCell?.rowId).toBe('row-blank-2')
})

test('a title is one step as long as it is typed, and a name from outside is none', () => {
  const { editor, host, type } = openEditor()
  type('row-blank', 'a')
  // The shared step name joins the three changes, so a single undo goes from Plan back to Untitled
  // and leaves the typed cell alone.
  for (const title of ['P', 'Pl', 'Plan']) editor.change(document => ({ ...document, title }), 'title')
  editor.undo()
  expect(host.document.title).toBe('Untitled')
  host.setDocument(withoutStep({ ...host.document, title: 'File' }, host.document))
  editor.undo()
  // The undo takes back the typed letter and keeps the title from outside. Nothing is left after
  // it.
  expect([host.document.title, host.document.rows[0]!.cells]).toEqual(['File', {}])
  expect(editor.undo()).toBe(false)
})

test('what a host had to store of an open cell is one step with its end, and goes when it is given up', () => {
  const { cell, editor, host, texts, type } = openEditor()
  type('row-blank-2', 'kept')
  editor.openCell({ fieldId: 'field-text', rowId: 'row-blank' }, 'dr')
  cell().store()
  // Another user's change replaces the document between two stores. The editor knows its stored
  // table by identity, so from here on "dr" counts as part of the table, and the next store takes
  // it as the state without the open cell.
  host.setDocument(document => ({ ...document, rows: document.rows.slice(0, 2) }))
  editor.changeDraft(editor.edit.get()!.id, { value: 'draft' })
  cell().store()
  const { rows } = editor.withoutOpenCell(host.document)
  expect([texts()[0], rows[0]!.cells['field-text']]).toEqual(['draft', 'dr'])
  editor.commitEdit()
  expect(texts()).toEqual(['draft', 'kept'])

  editor.openCell({ fieldId: 'field-text', rowId: 'row-blank' }, 'x')
  cell().store()
  expect(texts()).toEqual(['x', 'kept'])
  // Giving up puts back the table from before the store, so "x" leaves no step and the undo below
  // goes from "draft" to "dr".
  editor.cancelEdit()
  expect(texts()).toEqual(['draft', 'kept'])
  editor.undo()
  expect(texts()[0]).toBe('dr')
})

test('the active cell stays on its record, and goes to the next one only when its user has taken that away', () => {
  const { editor, host } = openEditor()
  const cell = (rowId: string) => ({ fieldId: 'field-text', rowId })
  editor.selectCell(cell('row-blank-2'))
  host.setDocument(document => ({ ...document, rows: document.rows.toReversed() }))
  expect(editor.state.get().activeCell).toEqual(cell('row-blank-2'))
  // The reversed table holds row-blank-2 at index 1. With it gone, row-blank moves up to that
  // index and becomes active.
  editor.change(document => ({ ...document, rows: document.rows.toSpliced(1, 1) }))
  expect(editor.state.get().activeCell).toEqual(cell('row-blank'))
  // This time the record is taken away from outside, so no neighbour is chosen and the next letter
  // can't land in it.
  host.setDocument(document => ({ ...document, rows: document.rows.slice(0, 1) }))
  expect(editor.state.get().activeCell).toBeUndefined()
})

test('words that are marked in a cell are copied as long as it is the selected one', () => {
  const { editor } = openEditor()
  const rows = ['row-blank', 'row-blank-2']
  document.body.innerHTML = rows
    .map(
      id =>
        `<p data-multi-table-row-id="${id}"><b data-multi-table-cell data-field-id="field-text">one two</b></p>`,
    )
    .join('')
  const target = document.querySelector('b')!
  // Marks "one" in the first record's cell. The mark and the target stay there, and only the
  // selected cell changes between the two copies.
  document.getSelection()!.setBaseAndExtent(target.firstChild!, 0, target.firstChild!, 3)
  const clipboardData = { setData: () => undefined }
  const copied = rows.map(rowId => {
    editor.selectCell({ fieldId: 'field-text', rowId })
    return copyCells(editor, { clipboardData, type: 'copy' } as never, target)
  })
  expect(copied).toEqual([false, true])
})

test('whoever types in a cell keeps it, whatever others do to its record', () => {
  const { editor, host } = openEditor()
  const change = (rows: MultiTableDocument['rows']) => {
    host.document = { ...host.document, rows }
    // The rows shown last go in along with the filtered and the full ones, so each call builds on
    // the order that the one before it left.
    const shown = heldRows(
      editor.shown.rows,
      rows.filter(({ cells }) => !cells.hidden),
      rows,
    )
    editor.followDocument(host.document)
    editor.followShownCells({ fields: host.document.fields, rows: shown })
    return shown.map(({ id }) => id)
  }
  const [first, second, third] = host.document.rows as [Row, Row, Row]
  editor.openCell({ fieldId: 'field-text', rowId: second.id }, 'one')
  // The new record stands first in the table but is shown last, and the edited one keeps its place
  // when it is moved, filtered out and deleted.
  const places = [first.id, second.id, third.id, 'new']
  const added = { cells: {}, id: 'new' }
  expect(change([added, third, second, first])).toEqual(places)
  expect(change([added, third, { ...second, cells: { hidden: true } }, first])).toEqual(places)
  expect(change([added, third, first])).toEqual(places)
  editor.changeDraft(editor.edit.get()!.id, { value: 'one word' })
  editor.commitEdit()
  // The commit brings the deleted record back from the rows kept at the opening, so it has no
  // "hidden" cell, and it lands at the end.
  expect(host.document.rows).toEqual([
    added,
    third,
    first,
    { ...second, cells: { 'field-text': 'one word' } },
  ])
})
