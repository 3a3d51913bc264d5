import { createExtension } from '@blocknote/core'
import { commands, Extension } from '@tiptap/core'
import { Fragment } from 'prosemirror-model'
import { TextSelection } from 'prosemirror-state'
import { editingKey } from '../controls/system-keys.ts'
import { keyExtension } from './key-extension.ts'

/**
 * Backspace and Delete with Control, Shift or another such key remove a word or the rest of a line, which the browser
 * does. Over several blocks and at the edge of one it can't, and the kit knows these keys only alone.
 */
export const deleteAcrossBlocks = keyExtension(
  'deleteAcrossBlocks',
  (_editor, view, event) => {
    const { altKey, ctrlKey, isComposing, metaKey, shiftKey } = event
    const key = editingKey(event)
    // On some systems this one cuts.
    const isCut = key === 'Delete' && shiftKey
    if ((key !== 'Backspace' && key !== 'Delete') || isCut || isComposing || !view.editable) return false
    if (!(altKey || ctrlKey || metaKey || shiftKey)) return false
    const { selection } = view.state
    const isInText = selection instanceof TextSelection && selection.$from.sameParent(selection.$to)
    const hasText = !selection.empty || !view.endOfTextblock(key === 'Backspace' ? 'backward' : 'forward')
    if (isInText && hasText) return false
    const plain = new KeyboardEvent('keydown', { key })
    return view.someProp('handleKeyDown', handle => handle(view, plain)) === true
  },
  ['default'],
)

/** Words that are joined to a bold one stay as they are. The kit puts plain text in as if it was typed there. */
export const joinedWords = createExtension(() => ({
  key: 'joinedWords',
  tiptapExtensions: [
    Extension.create({
      name: 'joinedWords',
      // Below the kit's own commands, one of which it replaces.
      priority: 50,
      addCommands: () => ({
        insertContentAt: (position, value, options) => props => {
          const isText = typeof position === 'number' && value instanceof Fragment && value.firstChild?.isText
          if (!isText) return commands.insertContentAt(position, value, options)(props)
          if (props.dispatch) props.tr.insert(position, value)
          return true
        },
      }),
    }),
  ],
}))
