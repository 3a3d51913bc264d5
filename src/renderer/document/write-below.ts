import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { NodeSelection, Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { DocumentEditor } from './document-schema.ts'

type Block = DocumentEditor['document'][number]

/** An empty line right below a block, where there is one already or a new one. */
export function lineBelow(editor: DocumentEditor, block: Block): Block {
  const next = editor.getNextBlock(block)
  if (next?.type === 'paragraph' && next.content.length === 0) return next
  return editor.insertBlocks([{ type: 'paragraph' }], block, 'after')[0]!
}

/** In these, Enter makes another line inside. */
const CLOSED_TYPES = new Set(['callout', 'codeBlock', 'table'])

/** The last block of the document, when the cursor is in its last line and no key would lead out of it. */
function blockWithoutExit(editor: DocumentEditor, view: EditorView): Block | undefined {
  const { $from, empty } = view.state.selection
  const last = editor.document.at(-1)
  if (!empty || !last || !CLOSED_TYPES.has(last.type) || !view.endOfTextblock('down')) return undefined
  for (let depth = 0; depth < $from.depth; depth++) {
    const { childCount, type } = $from.node(depth)
    // The cells beside this one are no way down.
    if (type.name !== 'tableRow' && $from.index(depth) < childCount - 1) return undefined
  }
  return last
}

/**
 * Typing goes on below a picture or a divider that has the cursor, as one does that was just added: the kit would drop
 * the letters. And the arrow key leads out of what ends the document.
 */
export const writeBelow = createExtension(({ editor: anyEditor }: { editor: BlockNoteEditor }) => {
  const editor = anyEditor as unknown as DocumentEditor
  const INPUT_METHOD = 229
  return {
    key: 'writeBelow',
    prosemirrorPlugins: [
      new Plugin({
        props: {
          handleKeyDown(view, { altKey, ctrlKey, key, keyCode, metaKey, shiftKey }) {
            if (!view.editable) return false
            if (key === 'ArrowDown' && !altKey && !ctrlKey && !metaKey && !shiftKey) {
              const block = blockWithoutExit(editor, view)
              if (block) editor.setTextCursorPosition(lineBelow(editor, block), 'start')
              return block !== undefined
            }
            const isWriting = (key.length === 1 && !ctrlKey && !metaKey) || keyCode === INPUT_METHOD
            if (!isWriting || !(view.state.selection instanceof NodeSelection)) return false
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
