import { createExtension } from '@blocknote/core'
import { Plugin, TextSelection } from 'prosemirror-state'

/**
 * What is typed takes the place of what is selected. The kit would look only at what stands before that: behind a "1." that
 * was meant as text it made a list, and lost the letter. And Enter over several lines would only delete them.
 */
export const typedOver = createExtension(() => ({
  key: 'typedOver',
  prosemirrorPlugins: [
    new Plugin({
      props: {
        handleKeyDown({ dispatch, editable, state }, { isComposing, key }) {
          const { $from, $to } = state.selection
          const isOverLines = state.selection instanceof TextSelection && !$from.sameParent($to)
          if (key === 'Enter' && editable && !isComposing && isOverLines) dispatch(state.tr.deleteSelection())
          // The new line itself comes as always.
          return false
        },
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
