import { closeHistory } from 'prosemirror-history'
import type { EditorView } from 'prosemirror-view'
import type { DocumentEditor } from './document-schema.ts'
import { keyExtension } from './key-extension.ts'

/** A third hyphen after two makes a divider of them, with a line below it. */
function typeDivider(editor: DocumentEditor, { state }: EditorView): boolean {
  const { $from, empty } = state.selection
  if (!empty || $from.parent.type.name !== 'paragraph' || $from.parentOffset !== 2) return false
  if ($from.parent.textContent !== '--' || $from.parent.content.size !== 2) return false
  const { block } = editor.getTextCursorPosition()
  editor.transact(transaction => {
    // Taking it back leaves the hyphens.
    closeHistory(transaction)
    editor.updateBlock(block, { type: 'divider', content: undefined })
    editor.setTextCursorPosition(editor.insertBlocks([{ type: 'paragraph' }], block, 'after')[0]!, 'start')
  })
  return true
}

function leaveDivider(editor: DocumentEditor): boolean {
  const { block, nextBlock } = editor.getTextCursorPosition()
  if (block.type !== 'divider') return false
  editor.transact(() => {
    const next = nextBlock ?? editor.insertBlocks([{ type: 'paragraph' }], block, 'after')[0]!
    editor.setTextCursorPosition(next, 'start')
  })
  return true
}

export const dividerEnter = keyExtension(
  'dividerEnter',
  (editor, view, { altKey, ctrlKey, isComposing, key, metaKey, shiftKey }) => {
    if (altKey || ctrlKey || isComposing || metaKey || shiftKey) return false
    if (key === '-') return typeDivider(editor, view)
    return key === 'Enter' && leaveDivider(editor)
  },
  ['default', 'nodeSelectionKeyboard', 'writeBelow'],
)
