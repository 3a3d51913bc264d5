import { createExtension } from '@blocknote/core'
import { Plugin } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'

/** Where a document's own blocks stand below the node that holds them all. */
const TOP_LEVEL_DEPTH = 2

/**
 * Marks the block with the cursor, which the stylesheet always draws. The browser draws a new block only with its next
 * frame, and until then no cursor can stand in it: a letter typed right after Enter was lost, or went into the block below.
 */
export const writtenBlock = createExtension(() => ({
  key: 'writtenBlock',
  prosemirrorPlugins: [
    new Plugin({
      props: {
        decorations({ doc, selection: { $head } }) {
          if ($head.depth < TOP_LEVEL_DEPTH) return null
          const [start, end] = [$head.before(TOP_LEVEL_DEPTH), $head.after(TOP_LEVEL_DEPTH)]
          return DecorationSet.create(doc, [Decoration.node(start, end, { class: 'document-written-block' })])
        },
      },
    }),
  ],
}))
