import { createExtension } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, type Selection } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { isTextChange } from './changed-blocks.ts'

/** From here on it pays to draw only the blocks near the view. */
const LONG_DOCUMENT_BLOCKS = 300

const key = new PluginKey<DecorationSet>('longDocument')

const isLong = ({ firstChild }: Node) => (firstChild?.childCount ?? 0) > LONG_DOCUMENT_BLOCKS

/** The outermost block that the cursor is in. */
function markNewBlock(document: Node, { $head }: Selection): DecorationSet {
  const OUTERMOST = 2
  if (!isLong(document) || $head.depth < OUTERMOST) return DecorationSet.empty
  const mark = Decoration.node($head.before(OUTERMOST), $head.after(OUTERMOST), {
    class: 'document-new-block',
  })
  return DecorationSet.create(document, [mark])
}

/**
 * Tells the stylesheet which documents are long. The browser then draws a new block only with its next frame, and until
 * then no cursor can stand in it, so that a letter typed right after Enter would go astray: the block that was just made
 * is drawn at once. It keeps its mark while the cursor goes elsewhere, as a click must find the element it began on.
 */
export const longDocument = createExtension(() => ({
  key: 'longDocument',
  prosemirrorPlugins: [
    new Plugin<DecorationSet>({
      key,
      props: {
        attributes: ({ doc }): Record<string, string> => (isLong(doc) ? { 'data-long-document': '' } : {}),
        decorations: state => key.getState(state),
      },
      state: {
        init: () => DecorationSet.empty,
        apply(transaction, marks, before) {
          if (!transaction.docChanged) return marks
          const { doc, mapping, selection } = transaction
          return isTextChange(transaction, before.doc)
            ? marks.map(mapping, doc)
            : markNewBlock(doc, selection)
        },
      },
    }),
  ],
}))
