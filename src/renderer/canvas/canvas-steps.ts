import { type Atom, type Editor, type RecordsDiff, squashRecordDiffs, type TLRecord } from 'tldraw'
import type { EditCommand } from '../../shared/window-records.ts'

/** One change of what is drawn, which the canvas can undo or redo. */
export interface CanvasStep {
  diff: RecordsDiff<TLRecord>
  drawn: string[]
  /** The stopping point that it began with: its ID has the name in it. */
  mark: string
  /** How many undos it takes from the step before: some only select something. */
  presses: number
}

export type Entry = { diff: RecordsDiff<TLRecord>; type: 'diff' } | { id: string; type: 'stop' }

/** A linked list, which is never changed in place. The newest entry is its head. */
export interface Stack {
  head: Entry | null
  push: (entry: Entry) => Stack
  tail: Stack
}

/** Private to the canvas kit, which tells otherwise only whether there is anything to undo. */
interface KitHistory {
  debug: () => {
    pendingDiff: { diff: RecordsDiff<TLRecord>; isEmpty: boolean }
    redos: Entry[]
    undos: Entry[]
  }
  stacks: Atom<{ redos: Stack; undos: Stack }>
}

const kitHistoryOf = (editor: Editor) => (editor as unknown as { history: KitHistory }).history
const historyOf = (editor: Editor) => kitHistoryOf(editor).debug()
export const stacksOf = (editor: Editor) => kitHistoryOf(editor).stacks

/**
 * To be called with what somebody else has changed. What the user goes on with there is a step of its own: the kit keeps of
 * each step only how a shape was before and after it.
 */
export function endStepIn(editor: Editor, { removed, updated }: RecordsDiff<TLRecord>): void {
  const { pendingDiff, undos } = historyOf(editor)
  const { diff, isEmpty } = pendingDiff
  const met = Object.keys({ ...removed, ...updated })
  if (isEmpty || !met.some(id => id in diff.updated || id in diff.added)) return
  const begin = undos.find(entry => entry.type === 'stop')
  editor.markHistoryStoppingPoint(/^\[(.*)\]_/.exec(begin?.id ?? '')?.[1])
}

/** The IDs of all that a change makes, changes or deletes in the drawing, and not in selection or view. */
export function drawnIn(editor: Editor, { added, removed, updated }: RecordsDiff<TLRecord>): string[] {
  const { document } = editor.store.scopedTypes
  return [added, removed, updated]
    .flatMap(records => Object.keys(records))
    .filter(id => document.has(id.split(':', 1)[0] as TLRecord['typeName']))
}

/** What the canvas undoes or redoes next, and after that. Only of what it undoes the marks are known. */
export function* canvasSteps(editor: Editor, command: EditCommand): Generator<CanvasStep> {
  const { pendingDiff, redos, undos } = historyOf(editor)
  const isUndo = command === 'undo'
  const pending: Entry[] = isUndo && !pendingDiff.isEmpty ? [{ diff: pendingDiff.diff, type: 'diff' }] : []
  const end: Entry = { id: '', type: 'stop' }
  let diffs: RecordsDiff<TLRecord>[] = []
  let presses = 0
  for (const entry of [...pending, ...(isUndo ? undos : redos), end]) {
    if (entry.type === 'diff') {
      diffs.push(entry.diff)
    } else if (diffs.length > 0) {
      presses++
      const diff = squashRecordDiffs(isUndo ? diffs.reverse() : diffs)
      diffs = []
      const drawn = drawnIn(editor, diff)
      if (drawn.length === 0) continue
      yield { diff, drawn, mark: entry.id, presses }
      presses = 0
    }
  }
}
