import type { RecordsDiff, TLRecord, TLShape, TLShapeId } from 'tldraw'
import type { PlainRecord } from '../../../shared/canvas/snapshot.ts'
import type { Versions } from '../../../shared/merge-lists.ts'
import { AgentReads } from '../../surface/agent-reads.ts'
import { mergeProps } from '../merge-props.ts'

const USER_HAS_WRITTEN = 'The user has written there since you last read it, and that stays as he has it.'

/** `isWhole` tells whether everything stands there that the agent has written. */
export const tellKeptWords = (message: string, isWhole: boolean) =>
  isWhole ? message : `${message} ${USER_HAS_WRITTEN}`

/** What was made larger says the same. The blocks of a document follow from its text. */
function contentOf(props: object): unknown {
  const { h: _h, w: _w, ...content } = props as PlainRecord
  return content.markdown ?? content
}

/**
 * What agents know of the shapes on a canvas: each as they have read it, with what they have changed since. A whole text or
 * tree that one writes is a change of that, and leaves what the user has corrected meanwhile.
 */
export class KnownShapes {
  readonly #reads = new Map<TLShapeId, AgentReads<TLShape['props']>>()

  /**
   * What the run knows of a shape, and what it knew before, the newest first. One that no agent has read is known as it is
   * by now, and so is one that the run's message has told.
   */
  propsOf<Shape extends TLShape>(
    shape: Shape,
    runId: string | undefined,
    isTold: boolean,
  ): [Shape['props'], ...Shape['props'][]] {
    const reads = this.#readsOf(shape)
    if (isTold && !reads.isMetBy(runId)) this.noteRead(shape, runId)
    const [known, ...older] = reads.knownTo(runId, shape.props)
    if (known) return [known, ...older]
    this.noteRead(shape, runId)
    return [shape.props]
  }

  noteRead(shape: TLShape, runId: string | undefined): void {
    this.#readsOf(shape).noteRead(runId, shape.props)
  }

  /** The run has written these props anew. */
  noteWritten(shape: TLShape, runId: string | undefined): void {
    this.#readsOf(shape).noteKnown(runId, shape.props)
  }

  noteChanges({ added, removed, updated }: RecordsDiff<TLRecord>, runId: string | undefined): void {
    for (const record of Object.values(added)) if (record.typeName === 'shape') this.noteRead(record, runId)
    for (const id of Object.keys(removed)) this.#reads.delete(id as TLShapeId)
    for (const [before, after] of Object.values(updated)) {
      if (before.typeName !== 'shape' || after.typeName !== 'shape' || before.props === after.props) continue
      this.#reads.get(after.id)?.noteChange(runId, { after: after.props, before: before.props })
    }
  }

  #readsOf({ id, type }: TLShape): AgentReads<TLShape['props']> {
    const merge = (versions: Versions<TLShape['props']>) => mergeProps(type, versions)
    const reads = this.#reads.get(id) ?? new AgentReads<TLShape['props']>({ contentOf, merge })
    this.#reads.set(id, reads)
    return reads
  }
}
