import { createExtension } from '@blocknote/core'
import { Plugin } from 'prosemirror-state'

/** From here on it pays to draw only the blocks near the view. */
const LONG_DOCUMENT_BLOCKS = 300

/**
 * Tells the stylesheet which documents are long. The browser then draws a new block only with its next frame, and until
 * then no cursor can stand in it: in a short document a letter that follows Enter at once must not pay for that.
 */
export const longDocument = createExtension(() => ({
  key: 'longDocument',
  prosemirrorPlugins: [
    new Plugin({
      props: {
        attributes: ({ doc }): Record<string, string> =>
          (doc.firstChild?.childCount ?? 0) > LONG_DOCUMENT_BLOCKS ? { 'data-long-document': '' } : {},
      },
    }),
  ],
}))
