import { TextSelection } from 'prosemirror-state'
import type { DocumentEditor } from './document-schema.ts'

type Block = DocumentEditor['document'][number]

/** What Delete would reach next: a block's own first one, else the one that follows it, however deep it stands. */
function blockAfter(editor: DocumentEditor, block: Block): Block | undefined {
  if (block.children[0]) return block.children[0]
  let last: Block | undefined = block
  while (last && !editor.getNextBlock(last)) last = editor.getParentBlock(last)
  return last && editor.getNextBlock(last)
}

function blockBefore(editor: DocumentEditor, block: Block): Block | undefined {
  // Nested lines first come out, and others first become plain text.
  if (block.type !== 'paragraph' || editor.getParentBlock(block)) return undefined
  let last = editor.getPrevBlock(block)
  while (last?.children.length) last = last.children.at(-1)
  return last
}

/**
 * A table, picture or file that the key would remove whole, though nobody has chosen it: the cursor stands in a text
 * right beside it. From an empty line the kit goes to what is above.
 */
export function blockBesideCursor(editor: DocumentEditor, key: string): Block | undefined {
  const { selection } = editor.prosemirrorState
  if (!(selection instanceof TextSelection) || !selection.empty) return undefined
  const { parent, parentOffset } = selection.$from
  const isEmpty = parent.content.size === 0
  const isAtEdge = key === 'Backspace' ? parentOffset === 0 && !isEmpty : parentOffset === parent.content.size
  if (!isAtEdge || !parent.type.isInGroup('blockContent')) return undefined
  const { block } = editor.getTextCursorPosition()
  const beside = key === 'Backspace' ? blockBefore(editor, block) : blockAfter(editor, block)
  // A line across the page is quickly made again, and a callout leaves its text.
  const isRemovedWhole =
    beside &&
    editor.schema.blockSchema[beside.type].content !== 'inline' &&
    beside.type !== 'divider' &&
    beside.type !== 'callout'
  return isRemovedWhole ? beside : undefined
}
