import { createExtension } from '@blocknote/core'
import { TableHandlesExtension } from '@blocknote/core/extensions'
import { Plugin } from 'prosemirror-state'

/** While somebody types, a table has no handles: they would be placed and drawn anew at every letter. */
export const quietTableHandles = createExtension(({ editor }) => ({
  key: 'quietTableHandles',
  prosemirrorPlugins: [
    new Plugin({
      props: {
        handleDOMEvents: {
          beforeinput: () => {
            editor.getExtension(TableHandlesExtension)?.hideHandlesIfNotFrozen()
            return false
          },
        },
      },
    }),
  ],
}))
