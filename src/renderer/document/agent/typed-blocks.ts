import type { ResolvedPos } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import type { DocumentEditor } from '../document-schema.ts'
import { RESOURCE_LOAD } from '../resource-load.ts'

type Block = DocumentEditor['document'][number]

/** The Enter key has only set two parts of a text apart. */
function isCut($start: ResolvedPos, $end: ResolvedPos): boolean {
  const isBetweenTexts = $start.parent.isTextblock && $end.parent.isTextblock && !$start.sameParent($end)
  return isBetweenTexts && $start.doc.textBetween($start.pos, $end.pos, undefined, 'x') === ''
}

/** Remembers when the user last wrote in each block, for agents that put another text in its place. */
export class TypedBlocks {
  readonly #editor: DocumentEditor
  /** By the outermost blocks, with all that is nested in them. */
  readonly #times = new Map<string, number>()

  constructor(editor: DocumentEditor) {
    this.#editor = editor
    // Both end together.
    editor._tiptapEditor.on('transaction', ({ transaction }) => this.#follow(transaction))
  }

  #follow(transaction: Transaction): void {
    const { doc, docChanged, mapping } = transaction
    // What agents and other programs write is no typing, nor is taking that back.
    if (!docChanged || transaction.getMeta(RESOURCE_LOAD) || transaction.getMeta('history$')) return
    // By now every new block has its id.
    const shown = this.#editor._tiptapEditor.state.doc
    const blocks = shown.firstChild!
    const now = performance.now()
    for (const [index, map] of mapping.maps.entries()) {
      const later = mapping.slice(index + 1)
      map.forEach((oldStart, oldEnd, start, end) => {
        const [$start, $end] = [doc.resolve(later.map(start, -1)), doc.resolve(later.map(end, 1))]
        // Between two blocks nobody writes: there one has gone.
        const last = $end.depth > 1 ? $end.index(1) : $end.index(1) - 1
        const wasCut = oldStart === oldEnd && isCut($start, $end)
        for (let place = $start.index(1); place <= Math.min(last, blocks.childCount - 1); place++) {
          const block = blocks.child(place)
          if (!wasCut || block.textContent === '') this.#times.set(block.attrs.id, now)
        }
      })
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
