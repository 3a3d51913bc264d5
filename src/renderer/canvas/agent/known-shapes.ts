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

/** Items may get other numbers. */
export const linesOf = (shape: TLShape | undefined): string[] =>
  shape?.type === 'blocknote'
    ? (shape.props.markdown ?? '').split('\n').map(line => line.replace(/^\d+/, ''))
    : []

/**
 * What agents know of the shapes on a canvas: each as they have read it, with what they have changed since. A whole text or
 * tree that one writes is a change of that, and leaves what the user has corrected meanwhile.
 */
export class KnownShapes {
  readonly #reads = new Map<TLShapeId, AgentReads<TLShape['props']>>()
  /** As they were when the user came to the canvas, with what agents have changed since: what he asked before told no more. */
  #told = new Map<TLShapeId, TLShape>()
  #cameAt = 0

  noteTold(shapes: readonly TLShape[]): void {
    this.#told = new Map(shapes.map(shape => [shape.id, shape]))
    this.#cameAt = performance.now()
  }

  /** What the user has written in a document since he is there. */
  linesWrittenIn(shape: TLShape | undefined): string[] {
    const told = shape && this.#told.get(shape.id)
    const known = new Set(linesOf(told))
    return told ? linesOf(shape).filter(line => !known.has(line)) : []
  }

  /**
   * What the run knows of a shape, and what it knew before, the newest first. One that no agent has read is known as it is
   * by now, and so is one that the run's message has told.
   */
  propsOf<Shape extends TLShape>(
    shape: Shape,
    runId: string | undefined,
    { isTold, runStartedAt = 0 }: { isTold: boolean; runStartedAt: number | undefined },
  ): [Shape['props'], ...Shape['props'][]] {
    const reads = this.#readsOf(shape)
    const former = runStartedAt < this.#cameAt ? this.#told.get(shape.id) : undefined
    const told = (former as Shape | undefined) ?? shape
    if (isTold && !reads.isMetBy(runId)) this.noteRead(told, runId)
    const [known, ...older] = reads.knownTo(runId, shape.props)
    if (known) return [known, ...older]
    this.noteRead(told, runId)
    return [told.props]
  }

  noteRead(shape: TLShape, runId: string | undefined): void {
    this.#readsOf(shape).noteRead(runId, shape.props)
  }

  noteChanges({ added, removed, updated }: RecordsDiff<TLRecord>, runId: string | undefined): void {
    for (const record of Object.values(added)) if (record.typeName === 'shape') this.noteRead(record, runId)
    for (const id of Object.keys(removed)) this.#reads.delete(id as TLShapeId)
    for (const [before, after] of Object.values(updated)) {
      if (before.typeName !== 'shape' || after.typeName !== 'shape' || before.props === after.props) continue
      this.#reads.get(after.id)?.noteChange(runId, { after: after.props, before: before.props })
      const told = this.#told.get(after.id)
      if (!told) continue
      const versions = { base: before.props, mine: told.props, theirs: after.props }
      const props = before.props === told.props ? after.props : mergeProps(after.type, versions)
      this.#told.set(after.id, { ...told, props } as TLShape)
    }
  }

  #readsOf({ id, type }: TLShape): AgentReads<TLShape['props']> {
    const merge = (versions: Versions<TLShape['props']>) => mergeProps(type, versions)
    const reads = this.#reads.get(id) ?? new AgentReads<TLShape['props']>({ contentOf, merge })
    this.#reads.set(id, reads)
    return reads
  }
}
