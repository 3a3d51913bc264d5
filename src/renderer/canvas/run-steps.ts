import { type Editor, type RecordsDiff, squashRecordDiffs, type TLRecord } from 'tldraw'
import { isEqual } from '../../shared/merge-lists.ts'
import { ContentBeforeRuns } from '../surface/agent-reads.ts'
import { drawnIn, type Entry, endStepIn, type Stack, stacksOf } from './canvas-steps.ts'
import { mergeShapes } from './own-steps.ts'

type Diff = RecordsDiff<TLRecord>

/** Begins the name of a stopping point before the work of a run. */
const RUN_MARK = '[agent]_'

/**
 * What agents change on a canvas can be taken back like the user's own deeds. All that a run does is one step. It lies below
 * what the user has done since the run began, so that his own last deed comes first while the agent goes on. Only what has
 * changed the same thing comes in the order in which it was done.
 */
export class RunSteps {
  readonly #editor: Editor
  /** The marks that the history got then. */
  readonly #beginnings: ContentBeforeRuns<string | undefined>

  constructor(editor: Editor) {
    this.#editor = editor
    // A line that is being drawn while a run begins by itself stays one step.
    this.#beginnings = new ContentBeforeRuns(() =>
      editor.inputs.getIsPointing() ? undefined : editor.markHistoryStoppingPoint('run'),
    )
  }

  end(): void {
    this.#beginnings.end()
  }

  /** To be called with what a run has changed beside the history. */
  add(runId: string | undefined, changes: Diff): void {
    const editor = this.#editor
    const diff = drawingOf(editor, changes)
    if (drawnIn(editor, diff).length === 0) return
    endStepIn(editor, diff)
    const id = `${RUN_MARK}${runId}`
    const beginning = this.#beginnings.of(runId)
    const isOwn = ({ head, tail }: Stack) => head?.type === 'diff' && isMark(tail.head, id)
    const isMet = (entry: Entry) => entry.type === 'diff' && haveMet(entry.diff, diff)

    const stacks = stacksOf(editor)
    const above: Entry[] = []
    let below = stacks.get().undos
    while (below.head && !isOwn(below) && !isMark(below.head, beginning) && !isMet(below.head)) {
      above.push(below.head)
      below = below.tail
    }
    if (!below.head) {
      // The canvas was opened since, or the user has gone back to what was there before: all the rest is older.
      editor.markHistoryStoppingPoint()
      below = stacks.get().undos
      above.length = 0
    }
    if (below.head?.type === 'diff' && isOwn(below))
      below = below.tail.push({ diff: joined(below.head.diff, diff), type: 'diff' })
    else
      below = below
        .push({ id, type: 'stop' })
        .push({ diff, type: 'diff' })
        .push({ id: '[user]_', type: 'stop' })
    for (const entry of above.reverse()) below = below.push(entry)
    stacks.set({ redos: withoutOldRuns(stacks.get().redos, diff), undos: below })
  }
}

const isMark = (entry: Entry | null, id: string | undefined) => entry?.type === 'stop' && entry.id === id

/** Selection and view are no part of it. */
function drawingOf(editor: Editor, changes: Diff): Diff {
  const ids = new Set(drawnIn(editor, changes))
  const part = (records: object) => Object.fromEntries(Object.entries(records).filter(([id]) => ids.has(id)))
  return {
    added: part(changes.added),
    removed: part(changes.removed),
    updated: part(changes.updated),
  } as Diff
}

/** Their words are merged, whoever has written them. */
const WRITTEN_TOGETHER = new Set(['data', 'document', 'markdown'])

/** Whether somebody had changed the same before, or had touched what is deleted. */
function haveMet(former: Diff, { removed, updated }: Diff): boolean {
  if (Object.keys(removed).some(id => id in former.added || id in former.updated)) return true
  return entriesOf(updated).some(([id, change]) => {
    const own = former.updated[id]
    const members = own && changedMembers(own)
    return members !== undefined && changedMembers(change).some(member => members.includes(member))
  })
}

function changedMembers([before, after]: [TLRecord, TLRecord]): string[] {
  const [old, now] = [before, after].map(record =>
    'props' in record ? { ...record, ...record.props } : record,
  )
  const isChanged = (key: string) => !isEqual(old![key as keyof TLRecord], now![key as keyof TLRecord])
  return Object.keys(now!).filter(key => key !== 'props' && !WRITTEN_TOGETHER.has(key) && isChanged(key))
}

/** Both changes as one, without what others have made of the same shapes between them. */
function joined(first: Diff, second: Diff): Diff {
  const updated = Object.fromEntries(
    entriesOf(second.updated).map(([id, [base, theirs]]) => {
      const mine = first.updated[id]?.[1] ?? first.added[id]
      const isOthers = mine !== undefined && mine !== base
      const hasShapes = base.typeName === 'shape' && theirs.typeName === 'shape' && mine?.typeName === 'shape'
      return [id, isOthers && hasShapes ? [mine, mergeShapes({ base, mine, theirs })] : [base, theirs]]
    }),
  )
  return squashRecordDiffs([first, { ...second, updated } as Diff])
}

const entriesOf = (updated: Diff['updated']) =>
  Object.entries(updated) as [TLRecord['id'], [TLRecord, TLRecord]][]

/**
 * An agent's work that the user has taken back stays so once it was done anew: he would get a mixture of both. His own deeds
 * he can always make again.
 */
function withoutOldRuns(redos: Stack, diff: Diff): Stack {
  const { head, tail } = redos
  if (!head) return redos
  const run = head.type === 'stop' && head.id.startsWith(RUN_MARK) && tail.head?.type === 'diff' && tail.head
  const isAnew = run && Object.keys(run.diff.updated).some(id => id in diff.updated || id in diff.removed)
  return isAnew ? withoutOldRuns(tail.tail, diff) : withoutOldRuns(tail, diff).push(head)
}
