import { createExtension } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, type Selection } from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'
import { changedRange } from '../changed-blocks.ts'

/**
 * The browser lays out and paints a text as a whole at every letter, which is slow in thousands of lines. What stands
 * between two parts of long code makes each a text of its own.
 */

const PART_LENGTH = 3000
/** Shorter code is drawn as it is. */
const LONG_CODE = 4 * PART_LENGTH

const key = new PluginKey<DecorationSet>('codeParts')

interface Range {
  from: number
  to: number
}

/** The lines that a selection touches, with one more on either side: an edit may reach into these. */
function linesAround(text: string, { from, to }: Range): Range {
  const startOfLine = (offset: number) => (offset > 0 ? text.lastIndexOf('\n', offset - 1) + 1 : 0)
  const endOfLine = (offset: number) => text.indexOf('\n', offset) + 1 || text.length
  return { from: startOfLine(startOfLine(from) - 1), to: endOfLine(endOfLine(to)) }
}

/**
 * Where the parts of a text end, as near as possible to where they have ended. None ends among the lines that are being
 * written in: there the browser would show no cursor, and take away what stands between the parts.
 */
export function codePartEnds(text: string, known: readonly number[], written?: Range): number[] {
  if (text.length < LONG_CODE) return []
  const isFree = (end: number) => !written || end <= written.from || end >= written.to
  const ends: number[] = []
  let start = 0
  const add = (end: number) => {
    ends.push(end)
    start = end
  }
  for (const next of [...known, text.length]) {
    while (next - start > 3 * PART_LENGTH) {
      let end = text.indexOf('\n', start + PART_LENGTH) + 1
      if (!isFree(end)) end = written!.to
      if (end <= start || end >= next) break
      add(end)
    }
    const isPart = next - start >= PART_LENGTH / 2 && next < text.length
    if (isPart && text[next - 1] === '\n' && isFree(next)) add(next)
  }
  return ends
}

/** What stands between two parts, other than the line feed above it. */
const isEdge = ({ from, to }: Decoration) => from === to

const drawEnd = () => {
  const end = document.createElement('span')
  end.className = 'document-code-part-end'
  return end
}

function updateParts(drawn: DecorationSet, document: Node, block: Node, start: number, selection: Selection) {
  const old = drawn.find(start, start + block.content.size)
  const text = block.textContent
  const written = { from: selection.from - start, to: selection.to - start }
  const isWritten = written.from >= 0 && written.to <= text.length
  const known = old.filter(isEdge).map(({ from }) => from - start)
  const ends = codePartEnds(text, known, isWritten ? linesAround(text, written) : undefined)
  const edges = new Set(ends)
  const lineFeeds = new Set(ends)
  const removed = old.filter(drawn => !(isEdge(drawn) ? edges : lineFeeds).delete(drawn.to - start))
  const added = [
    ...[...edges].map(end => Decoration.widget(start + end, drawEnd, { ignoreSelection: true, side: -1 })),
    // As a text of its own. Going up from the next part, the browser looks for the end of the text above, and would leave
    // the code when it finds no place for a cursor there.
    ...[...lineFeeds].map(end => Decoration.inline(start + end - 1, start + end, {})),
  ]
  return removed.length + added.length > 0 ? drawn.remove(removed).add(document, added) : drawn
}

function updateRange(drawn: DecorationSet, document: Node, { from, to }: Range, selection: Selection) {
  let updated = drawn
  document.nodesBetween(from, to, (node, position) => {
    if (node.type.name === 'codeBlock') {
      updated = updateParts(updated, document, node, position + 1, selection)
    }
    return !node.isTextblock
  })
  return updated
}

/** What the browser is about to change itself lies in one part. */
function beforeEdit(view: EditorView): boolean {
  if (view.state.selection.$from.parent.type.name === 'codeBlock') {
    view.dispatch(view.state.tr.setMeta(key, true))
  }
  return false
}

export const codeParts = createExtension(() => ({
  key: 'codeParts',
  prosemirrorPlugins: [
    new Plugin<DecorationSet>({
      key,
      props: {
        decorations: state => key.getState(state),
        handleDOMEvents: { beforeinput: beforeEdit, compositionstart: beforeEdit },
      },
      state: {
        init: (_, { doc, selection }) =>
          updateRange(DecorationSet.empty, doc, { from: 0, to: doc.content.size }, selection),
        apply(transaction, drawn) {
          const { doc, docChanged, mapping, selection, selectionSet } = transaction
          if (docChanged) {
            return updateRange(drawn.map(mapping, doc), doc, changedRange(transaction), selection)
          }
          const { empty, head } = selection
          const isBetween = selectionSet && empty && drawn.find(head, head).some(isEdge)
          return isBetween || transaction.getMeta(key) ? updateRange(drawn, doc, selection, selection) : drawn
        },
      },
    }),
  ],
}))
