import type { AgentBlock } from '../../../shared/document/index.ts'
import { isEqual } from '../../../shared/merge-lists.ts'
import type { MultiTableRow } from '../../../shared/multi-table/index.ts'
import { isRecord } from '../../../shared/unknown-values.ts'
import { AgentReads, contextOf } from '../../surface/agent-reads.ts'
import { inlineText, toInlineItems } from '../blocks/block-record.ts'
import { findTable } from './embedded-table.ts'

/** What one can lose with a block: its text, whatever that looks like, each cell of a table, or a picture. */
function wordsOf(block: AgentBlock): string[] {
  const { content, id, props, type } = block
  if (type === 'multiTable') {
    const cellsOf = ({ cells, id }: MultiTableRow) => Object.entries(cells).map(cell => [id, ...cell])
    const cells = findTable([block], id!)?.table?.rows.flatMap(cellsOf) ?? []
    return cells.filter(cell => cell[2]).map(cell => JSON.stringify(cell))
  }
  if (content === undefined || isRecord(content)) return [JSON.stringify(content ?? props)]
  return [inlineText(toInlineItems(content))].filter(text => text !== '')
}

const hasSameWords = (one: AgentBlock, other: AgentBlock) => isEqual(wordsOf(one), wordsOf(other))

/** The user has selected all of the block for his message, which tells it then. */
function isSelected(block: AgentBlock, runId: string | undefined): boolean {
  const tells = ({ text }: { text: string }) =>
    text.endsWith(`Block ID: ${block.id}`) && wordsOf(block).every(words => text.includes(`\n${words}\n`))
  return contextOf(runId).some(tells)
}

export const withNested = (blocks: readonly AgentBlock[]): AgentBlock[] =>
  blocks.flatMap(block => [block, ...withNested(block.children ?? [])])

/** What agents know of single blocks: each as they have last read or written it. */
export class KnownBlocks {
  readonly #reads = new Map<string, AgentReads<AgentBlock>>()

  /**
   * Of the blocks from which a change takes something away, those in which the user has written since the agent has read
   * them. Undefined when it has to be told first what stands there.
   */
  writtenSince(
    runId: string | undefined,
    before: readonly AgentBlock[],
    after: readonly AgentBlock[],
  ): AgentBlock[] | undefined {
    const changed = new Map(withNested(after).map(block => [block.id, block]))
    const written: AgentBlock[] = []
    for (const block of withNested(before)) {
      const now = changed.get(block.id)
      if (now === block) continue
      const left = new Set(now && wordsOf(now))
      const lost = wordsOf(block).filter(words => !left.has(words))
      if (lost.length === 0) continue
      const known = this.#knownTo(runId, block)
      if (!known) return undefined
      const read = new Set(wordsOf(known))
      if (lost.some(words => !read.has(words))) written.push(block)
    }
    return written
  }

  noteRead(runId: string | undefined, blocks: readonly AgentBlock[]): void {
    for (const block of withNested(blocks)) this.#note(runId, block)
  }

  /** The run has made other words of some blocks. Of a table it may have written one cell, and know no other. */
  noteChange(runId: string | undefined, before: readonly AgentBlock[], after: readonly AgentBlock[]): void {
    const old = new Map(withNested(before).map(block => [block.id, block]))
    for (const block of withNested(after)) {
      const former = old.get(block.id)
      if (former === block || (former && hasSameWords(former, block))) continue
      const known = this.#knownTo(runId, former ?? block)
      const isKnown = former?.type !== 'multiTable' || (known && hasSameWords(known, former))
      if (isKnown) this.#note(runId, block)
    }
  }

  /** The agent was told of all blocks. What the user has made of them since its run began stays his. */
  noteTold(
    runId: string | undefined,
    blocks: readonly AgentBlock[],
    before: readonly AgentBlock[] = blocks,
  ): void {
    const former = new Map(withNested(before).map(block => [block.id, block]))
    for (const block of withNested(blocks)) {
      if (!this.#knownTo(runId, block))
        this.#note(runId, former.get(block.id) ?? { content: [], id: block.id })
    }
  }

  #knownTo(runId: string | undefined, block: AgentBlock): AgentBlock | undefined {
    return this.#reads.get(block.id!)?.knownTo(runId, block) ?? (isSelected(block, runId) ? block : undefined)
  }

  #note(runId: string | undefined, block: AgentBlock): void {
    const reads = this.#reads.get(block.id!) ?? new AgentReads<AgentBlock>(({ theirs }) => theirs, wordsOf)
    this.#reads.set(block.id!, reads)
    reads.noteRead(runId, block)
  }
}
