import { createExtension } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { blocksIn, changedRange, isTextChange } from './changed-blocks.ts'

const key = new PluginKey<DecorationSet>('nestedBlocks')

/** From here on a text counts as one line of a machine's rather than as somebody's paragraph. */
const LONG_TEXT = 50_000

/** Callouts are drawn as one box with what is in them, and toggles hide it. */
function marksOf(block: Node, position: number): Decoration[] {
  const content = block.firstChild!
  const type = content.type.name
  const end = position + block.nodeSize
  if (type === 'callout') return [Decoration.node(position, end, { class: 'document-callout-block' })]
  if (content.isTextblock && content.content.size > LONG_TEXT) {
    return [Decoration.node(position, end, { class: 'document-long-text' })]
  }
  if (type !== 'toggleListItem' || block.childCount < 2) return []
  const group = position + 1 + block.firstChild!.nodeSize
  return [Decoration.node(group, end - 1, { class: 'document-toggle-children' })]
}

function update(drawn: DecorationSet, document: Node, from: number, to: number): DecorationSet {
  const added: Decoration[] = []
  const removed: Decoration[] = []
  for (const { node, position } of blocksIn(document, from, to)) {
    const starts = [position, position + 1 + node.firstChild!.nodeSize]
    const ends = [position + node.nodeSize, position + node.nodeSize - 1]
    const isOwn = (mark: Decoration) =>
      starts.some((start, index) => mark.from === start && mark.to === ends[index])
    const old = drawn.find(position, position + node.nodeSize).filter(isOwn)
    const marks = marksOf(node, position)
    if (old.length === 0 && marks.length === 0) continue
    removed.push(...old)
    added.push(...marks)
  }
  const kept = removed.length > 0 ? drawn.remove(removed) : drawn
  return added.length > 0 ? kept.add(document, added) : kept
}

/** Marks blocks by what they are, for the stylesheet: to look up from below with `:has()` is slow in a long document. */
export const nestedBlocks = createExtension(() => ({
  key: 'nestedBlocks',
  prosemirrorPlugins: [
    new Plugin<DecorationSet>({
      key,
      props: { decorations: state => key.getState(state) },
      state: {
        init: (_, { doc }) => update(DecorationSet.empty, doc, 0, doc.content.size),
        apply(transaction: Transaction, drawn, before) {
          if (!transaction.docChanged) return drawn
          const { doc, mapping } = transaction
          const mapped = drawn.map(mapping, doc)
          const isLonger = doc.content.size - before.doc.content.size > LONG_TEXT
          if (!isLonger && isTextChange(transaction, before.doc)) return mapped
          const { from, to } = changedRange(transaction)
          return update(mapped, doc, from, to)
        },
      },
    }),
  ],
}))
