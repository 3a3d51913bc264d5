import type { RecordsDiff, TLRecord, TLShape, TLShapeId } from 'tldraw'
import { AgentReads } from '../../surface/agent-reads.ts'
import { mergeProps } from '../merge-props.ts'

const USER_HAS_WRITTEN = 'The user has written there since you last read it, and that stays as he has it.'

/** `isWhole` tells whether everything stands there that the agent has written. */
export const tellKeptWords = (message: string, isWhole: boolean) =>
  isWhole ? message : `${message} ${USER_HAS_WRITTEN}`

/**
 * What agents know of the shapes on a canvas: each as they have read it, with what they have changed since. A whole text or
 * tree that one writes is a change of that, and leaves what the user has corrected meanwhile.
 */
export class KnownShapes {
  readonly #reads = new Map<TLShapeId, AgentReads<TLShape['props']>>()

  /** A shape that no agent has read is known as it is by now, and so is one that the run's message has told. */
  propsOf<Shape extends TLShape>(shape: Shape, runId: string | undefined, isTold: boolean): Shape['props'] {
    const { content, time } = this.#readsOf(shape.id).of(runId)
    const isReadByRun = time > 0
    if (content && (isReadByRun || !isTold)) return content
    this.noteRead(shape, runId)
    return shape.props
  }

  noteRead({ id, props }: Pick<TLShape, 'id' | 'props'>, runId: string | undefined): void {
    this.#readsOf(id).note(props, runId)
  }

  noteChanges({ added, removed, updated }: RecordsDiff<TLRecord>, runId: string | undefined): void {
    for (const record of Object.values(added)) if (record.typeName === 'shape') this.noteRead(record, runId)
    for (const id of Object.keys(removed)) this.#reads.delete(id as TLShapeId)
    for (const [before, after] of Object.values(updated)) {
      if (before.typeName !== 'shape' || after.typeName !== 'shape') continue
      const { content } = this.#reads.get(after.id)?.of(runId) ?? {}
      if (!content) continue
      const versions = { base: before.props, mine: content, theirs: after.props }
      const props = content === before.props ? after.props : mergeProps(after.type, versions)
      this.noteRead({ id: after.id, props }, runId)
    }
  }

  #readsOf(id: TLShapeId): AgentReads<TLShape['props']> {
    const reads = this.#reads.get(id) ?? new AgentReads<TLShape['props']>()
    this.#reads.set(id, reads)
    return reads
  }
}
