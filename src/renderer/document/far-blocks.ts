import type { Node, ResolvedPos } from 'prosemirror-model'
import { type EditorState, Plugin } from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'
import { changedPart } from '../../shared/changed-part.ts'
import { changeInPlace } from './blocks/reading-place.ts'
import { readCursor } from './read-cursor.ts'

/**
 * Most of a very long text is never looked at, and to draw it all takes longer than to read it. So an empty box stands for
 * each of its blocks until that comes near the view or the selection.
 */

/** From a text that is longer, only the beginning is drawn at once. */
const MANY_BLOCKS = 1000
const DRAWN_AT_ONCE = 100

/** What a block will be high, more or less: lines of so many letters, in pixels. */
const LINE_LENGTH = 80
const LINE_HEIGHT = 22
const MARGIN = 6

const far = new WeakSet<Node>()

/** Only an empty box stands for it. */
export const isFarBlock = (block: Node): boolean => far.has(block)

const outermostBlocks = (document: Node): readonly Node[] => document.firstChild?.children ?? []

function leaveMostFar(before: readonly Node[], now: readonly Node[]): void {
  const { end, start } = changedPart(before, now)
  if (end - start <= MANY_BLOCKS) return
  for (const block of now.slice(start + DRAWN_AT_ONCE, end)) far.add(block)
}

/** The outermost blocks that a place is in or between. */
const blocksBeside = (place: ResolvedPos): (Node | null)[] =>
  place.depth > 1 ? [place.node(2)] : [place.nodeBefore, place.nodeAfter]

/** Where blocks are that are no longer far. The editor draws anew what has got a mark. */
function markBlocks(document: Node, blocks: readonly Node[]): DecorationSet {
  const marks: Decoration[] = []
  const marked = new Set(blocks)
  document.firstChild!.forEach((block, offset) => {
    if (marked.has(block)) marks.push(Decoration.node(offset + 1, offset + 1 + block.nodeSize, {}))
  })
  return DecorationSet.create(document, marks)
}

export class FarBlocks {
  readonly #blockOf = new WeakMap<Element, Node>()
  #near: readonly Node[] = []

  readonly plugin: Plugin = new Plugin({
    state: {
      init: (_, { doc }) => leaveMostFar([], outermostBlocks(doc)),
      apply(transaction, _, before) {
        if (transaction.docChanged) {
          leaveMostFar(outermostBlocks(before.doc), outermostBlocks(transaction.doc))
        }
      },
    },
    props: {
      // Asked for right before the editor draws.
      decorations: state => this.#bringNear(state),
      nodeViews: {
        // Without an answer the editor draws a block as ever, which the kit's types don't know.
        blockContainer: block => (far.has(block) ? this.#drawBox(block) : (undefined as never)),
      },
    },
  })

  /** Draws the first blocks that these elements stand for, and keeps what is read in its place. */
  draw(view: EditorView, elements: Iterable<Element>): void {
    const all = [...elements].flatMap(element => this.#blockOf.get(element) ?? [])
    const blocks = all.slice(0, MANY_BLOCKS)
    if (blocks.length === 0) return
    changeInPlace(view.dom, () => {
      if (view.isDestroyed) return
      readCursor(view)
      this.#near = blocks
      for (const block of blocks) far.delete(block)
      view.updateState(view.state)
      this.#near = []
    })
  }

  /** Whatever has led there, a cursor needs a text to stand in. */
  #bringNear({ doc, selection: { $anchor, $head } }: EditorState): DecorationSet | null {
    const ends = [...blocksBeside($anchor), ...blocksBeside($head)]
    const blocks = [...this.#near, ...ends.filter(block => block !== null && far.delete(block))] as Node[]
    return blocks.length > 0 ? markBlocks(doc, blocks) : null
  }

  #drawBox(block: Node) {
    const dom = document.createElement('div')
    dom.className = 'bn-block-outer document-far-block'
    dom.setAttribute('data-id', block.attrs.id)
    const lineCount = Math.ceil(block.content.size / LINE_LENGTH)
    dom.style.height = `${lineCount * LINE_HEIGHT + MARGIN}px`
    this.#blockOf.set(dom, block)
    return { dom, update: (next: Node) => next === block && far.has(block) }
  }
}
