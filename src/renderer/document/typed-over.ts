import { createExtension } from '@blocknote/core'
import { Plugin, TextSelection } from 'prosemirror-state'

/**
 * A letter takes the place of what is selected. The kit would look only at what stands before that: behind a "1." that was
 * meant as text it made a list, and lost the letter.
 */
export const typedOver = createExtension(() => ({
  key: 'typedOver',
  prosemirrorPlugins: [
    new Plugin({
      props: {
        handleTextInput({ dispatch, state }, from, to, _text, insert) {
          const isOver = state.selection instanceof TextSelection && from < to
          if (isOver) dispatch(insert())
          return isOver
        },
      },
    }),
  ],
  runsBefore: ['default'],
}))
