import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { NodeSelection, Plugin } from 'prosemirror-state'
import type { DocumentEditor } from './document-schema.ts'

type Block = DocumentEditor['document'][number]

/** An empty line right below a block, where there is one already or a new one. */
export function lineBelow(editor: DocumentEditor, block: Block): Block {
  const next = editor.getNextBlock(block)
  if (next?.type === 'paragraph' && next.content.length === 0) return next
  return editor.insertBlocks([{ type: 'paragraph' }], block, 'after')[0]!
}

/**
 * Typing goes on below a picture or a divider that has the cursor, as one does that was just added. The kit would drop
 * the letters.
 */
export const writeBelow = createExtension(({ editor: anyEditor }: { editor: BlockNoteEditor }) => {
  const editor = anyEditor as unknown as DocumentEditor
  const INPUT_METHOD = 229
  return {
    key: 'writeBelow',
    prosemirrorPlugins: [
      new Plugin({
        props: {
          handleKeyDown(view, { ctrlKey, key, keyCode, metaKey }) {
            const isWriting = (key.length === 1 && !ctrlKey && !metaKey) || keyCode === INPUT_METHOD
            if (!isWriting || !view.editable || !(view.state.selection instanceof NodeSelection)) return false
            editor.setTextCursorPosition(lineBelow(editor, editor.getTextCursorPosition().block), 'start')
            // The letter itself comes as always.
            return false
          },
        },
      }),
    ],
    runsBefore: ['nodeSelectionKeyboard'],
  }
})
