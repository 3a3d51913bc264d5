import { isNodeBlock } from '@blocknote/core'
import type { Node, ResolvedPos } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import type { DocumentEditor } from '../document-schema.ts'
import { RESOURCE_LOAD } from '../resource-load.ts'

type Block = DocumentEditor['document'][number]

function blockAround(place: ResolvedPos): Node | undefined {
  for (let depth = place.depth; depth > 0; depth--) {
    if (isNodeBlock(place.node(depth))) return place.node(depth)
  }
  return undefined
}

/** Remembers when the user last wrote in each block, for agents that put another text in its place. */
export class TypedBlocks {
  readonly #editor: DocumentEditor
  /** By the outermost blocks, with all that is nested in them. */
  readonly #times = new Map<string, number>()
  /** By the blocks whose own text it is. */
  readonly #ownTimes = new Map<string, number>()

  constructor(editor: DocumentEditor) {
    this.#editor = editor
    // Both end together.
    editor._tiptapEditor.on('transaction', ({ transaction }) => this.#follow(transaction))
  }

  #follow(transaction: Transaction): void {
    const { doc, docChanged, mapping } = transaction
    // What agents and other programs write is no typing, nor is taking that back.
    if (!docChanged || transaction.getMeta(RESOURCE_LOAD) || transaction.getMeta('history$')) return
    const blocks = this.#editor._tiptapEditor.state.doc.firstChild!
    const now = performance.now()
    for (const [index, map] of mapping.maps.entries()) {
      const later = mapping.slice(index + 1)
      map.forEach((_oldStart, _oldEnd, start, end) => {
        const [$start, $end] = [doc.resolve(later.map(start, -1)), doc.resolve(later.map(end, 1))]
        // Between two blocks nobody writes: there one has gone.
        const last = $end.depth > 1 ? $end.index(1) : $end.index(1) - 1
        for (let place = $start.index(1); place <= Math.min(last, blocks.childCount - 1); place++) {
          this.#times.set(blocks.child(place).attrs.id, now)
        }
        for (const place of [$start, $end]) {
          const block = blockAround(place)
          if (block) this.#ownTimes.set(block.attrs.id, now)
        }
      })
    }
  }

  /** Whether the user has written in this very block since. */
  isNew({ id }: { id?: string }, time: number): boolean {
    return id !== undefined && (this.#ownTimes.get(id) ?? 0) > time
  }

  /** What the user has written in one block stands in another one from now on. */
  move(from: string, to: string): void {
    for (const times of [this.#times, this.#ownTimes]) {
      const time = times.get(from)
      if (time !== undefined) times.set(to, time)
      times.delete(from)
    }
  }

  /** The blocks below the title that hold what the user wrote since, and the line where he is about to write. */
  since(time: number): Block[] {
    const atCursor = this.#editor.transact(({ selection }) =>
      selection.$from.depth > 1 ? selection.$from.node(2).attrs.id : undefined,
    )
    const isEmpty = ({ children, content }: Block) =>
      Array.isArray(content) && content.length === 0 && children.length === 0
    return this.#editor.document
      .slice(1)
      .filter(block => (this.#times.get(block.id) ?? 0) > time && (!isEmpty(block) || block.id === atCursor))
  }
}
