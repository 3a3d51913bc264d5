import type { Editor, RecordsDiff, TLRecord, TLShape, TLShapeId, TLStore } from 'tldraw'
import { mergeMembers, type Versions } from '../../shared/merge-lists.ts'
import { mergeProps } from './merge-props.ts'

/**
 * By itself the kit would put back each record whole, as it was before the step, though agents, programs and the user have
 * changed it since: here a step takes back its own changes, and leaves theirs. The answered function ends it.
 */
export function takeBackOwnChanges(editor: Editor): () => void {
  const store: Partial<TLStore> = editor.store
  const applyDiff = editor.store.applyDiff.bind(editor.store)
  const removed = new RemovedRecords(editor)
  editor.store.applyDiff = (diff, options) => {
    // Nobody but the history asks for this.
    if (!options?.ignoreEphemeralKeys) return applyDiff(diff, options)
    removed.note(diff)
    const added = addable(editor, diff, removed)
    applyDiff({ ...diff, added, updated: mergeable(editor, { ...diff, added }) }, options)
  }
  return () => void delete store.applyDiff
}

type Diff = RecordsDiff<TLRecord>

/** What a step has taken away, as it was then: others may have changed it since it was made. */
class RemovedRecords {
  readonly #editor: Editor
  readonly #records = new Map<string, TLRecord[]>()

  constructor(editor: Editor) {
    this.#editor = editor
  }

  note({ removed, updated }: Diff): void {
    const editor = this.#editor
    for (const id of Object.keys(removed) as TLRecord['id'][]) {
      const record = editor.store.get(id)
      // What others have deleted by then doesn't come back, either.
      this.#records.set(id, record ? [record] : [])
      if (record?.typeName !== 'shape') continue
      this.#records.get(id)!.push(...editor.getBindingsInvolvingShape(record))
      // What others have put into it isn't taken away with it.
      const isOwn = (child: TLShapeId) => child in removed || child in updated
      const theirs = editor.getSortedChildIdsForParent(record).filter(child => !isOwn(child))
      if (theirs.length > 0) editor.reparentShapes(theirs, record.parentId)
    }
  }

  take(id: string): TLRecord[] | undefined {
    const records = this.#records.get(id)
    this.#records.delete(id)
    return records
  }
}

function addable(editor: Editor, { added }: Diff, removed: RemovedRecords): Diff['added'] {
  const records = new Map<string, TLRecord>()
  for (const record of Object.values(added))
    for (const one of removed.take(record.id) ?? [record]) records.set(one.id, one)
  const isThere = (id: TLRecord['id']) => records.has(id) || editor.store.has(id)
  // Others may have deleted what it lay in, or what it was tied to.
  for (const [id, record] of records) {
    if (record.typeName === 'shape' && !isThere(record.parentId))
      records.set(id, { ...record, parentId: editor.getCurrentPageId() })
    if (record.typeName === 'binding' && ![record.fromId, record.toId].every(isThere)) records.delete(id)
  }
  return Object.fromEntries(records) as Diff['added']
}

function mergeable(editor: Editor, { added, updated }: Diff): Diff['updated'] {
  const { store } = editor
  const changes: Diff['updated'] = {}
  for (const [base, theirs] of Object.values(updated)) {
    const mine = store.get(theirs.id)
    if (!mine) continue
    const isShape = mine.typeName === 'shape' && theirs.typeName === 'shape' && base.typeName === 'shape'
    // What it lay in may be gone by now, or lie in it.
    if (isShape && !store.has(theirs.parentId) && !(theirs.parentId in added)) continue
    if (mine === base || !isShape) {
      changes[theirs.id] = [mine, theirs]
      continue
    }
    if (editor.hasAncestor(theirs.parentId as TLShapeId, theirs.id)) continue
    changes[theirs.id] = [mine, mergeShapes({ base, mine, theirs })]
  }
  return changes
}

export function mergeShapes(versions: Versions<TLShape>): TLShape {
  const { base, mine, theirs } = versions
  return {
    ...mergeMembers(versions),
    meta: mergeMembers({ base: base.meta, mine: mine.meta, theirs: theirs.meta }),
    props: mergeProps(mine.type, { base: base.props, mine: mine.props, theirs: theirs.props }),
  } as TLShape
}
