import { afterEach, expect, test } from 'vitest'
import { FILE_ROW_ATTRIBUTE } from './file-drag.ts'
import { FilesPanel } from './files-panel.ts'

const entry = (path: string, kind: 'directory' | 'file' = 'file') => ({
  entry: { kind, name: path.split('/').at(-1)!, path },
  id: path,
})
const [box, inner, note] = [entry('/p/Box', 'directory'), entry('/p/Box/in.md'), entry('/p/note.md')]

afterEach(() => document.body.replaceChildren())

function savingNameOf(row: typeof box): FilesPanel {
  const panel = new FilesPanel({ projectId: 'p', rootPath: '/p' })
  panel.rename(row)
  panel.saveName(row.id)
  return panel
}

test.each([
  ['another row', box, note, note],
  ['the folder around it', inner, box, box],
  ['the same row, which is about to go', note, note, note],
  ['what lies in the folder, and goes with it', box, inner, box],
])('while a name is being saved, F2 at %s leaves no field that would vanish', (_, saved, next, named) => {
  const panel = savingNameOf(saved)
  panel.rename(next)
  const { renamingRow } = panel.state.get()
  expect([renamingRow?.id, renamingRow?.isSaving ?? false]).toEqual([named.id, named === saved])
})

test.each([
  ['stays in its field', note, true],
  ['is told above the tree to who has gone on to another row', box, false],
])('a refused name %s', (_, at, isOpen) => {
  const panel = savingNameOf(note)
  const row = document.body.appendChild(document.createElement('button'))
  row.setAttribute(FILE_ROW_ATTRIBUTE, at.id)
  row.focus()
  expect(panel.refuseName(note.id, 'Taken')).toBe(isOpen)
  const { problem, renamingRow } = panel.state.get()
  expect([problem, renamingRow?.id]).toEqual(isOpen ? [undefined, note.id] : ['Taken', undefined])
})
