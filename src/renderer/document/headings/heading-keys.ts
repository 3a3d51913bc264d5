/*
 * Gives Enter, and in an empty title also the arrow down, a meaning of its own inside headings.
 * The key handler lets only plain presses through and then tells the cases apart by where the
 * cursor stands. A case that is dealt with answers true, which ends the handling of the key; false
 * leaves it to the handlers that come later.
 */
import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { blockPosition } from '../block-index.ts'
import type { DocumentEditor, PartialDocumentBlock } from '../document-schema.ts'
import { isHeadingCollapsed, sectionEnd } from './heading-sections.ts'
import { titleOf } from './title-info.ts'

type Block = DocumentEditor['document'][number]

/** The cursor goes to the line below an empty title, and makes one where there is none. */
function leaveEmptyTitle(editor: DocumentEditor, title: Block): void {
  const next = editor.getNextBlock(title)
  const hasText = next && editor.schema.blockSchema[next.type].content === 'inline'
  // In one transaction, so the new line and the cursor's move belong together.
  editor.transact(() => {
    const line = hasText ? next : editor.insertBlocks([{ type: 'paragraph' }], title, 'after')[0]!
    editor.setTextCursorPosition(line, 'start')
  })
}

/** Behind what a folded heading hides, another one of its kind. */
function addHeadingBehind(editor: DocumentEditor, heading: Block): void {
  const { doc } = editor.prosemirrorState
  const place = doc.resolve(blockPosition(doc, heading.id)!)
  // The end of a section is the index behind its last block: for a heading at 2 whose section ends
  // at 5, the new one goes behind child 4.
  const last = place.parent.child(sectionEnd(place.parent, place.index()) - 1)
  editor.transact(() => {
    // With the same props it gets the same level.
    const next = { type: 'heading', props: heading.props } as PartialDocumentBlock
    editor.setTextCursorPosition(editor.insertBlocks([next], last.attrs.id, 'after')[0]!, 'start')
  })
}

function pressInHeading(editor: DocumentEditor, { state }: EditorView, key: string): boolean {
  const { $from, empty } = state.selection
  if (!empty || $from.parent.type.name !== 'heading') return false
  const { block } = editor.getTextCursorPosition()
  const isTitle = titleOf(state.doc)?.id === block.id
  // The only case that the arrow down shares; any other one is for Enter alone.
  if (isTitle && $from.parent.content.size === 0) {
    leaveEmptyTitle(editor, block)
    return true
  }
  if (key !== 'Enter') return false
  // Asked before the start of the line, as in an empty heading the cursor is at both ends.
  if ($from.parentOffset === $from.parent.content.size && isHeadingCollapsed(editor, block.id)) {
    addHeadingBehind(editor, block)
    return true
  }
  if ($from.parentOffset > 0) return false
  // Enter before the first letter moves a heading down by an empty line. In a title the key is
  // used up without any change, so no line gets above it.
  if (!isTitle) editor.insertBlocks([{ type: 'paragraph' }], block, 'before')
  return true
}

export const headingEnter = createExtension(({ editor }: { editor: BlockNoteEditor }) => ({
  key: 'headingEnter',
  prosemirrorPlugins: [
    new Plugin({
      props: {
        handleKeyDown(view, { altKey, ctrlKey, isComposing, key, metaKey, shiftKey }) {
          // While letters are being composed, Enter only confirms them.
          const isPlain = !altKey && !ctrlKey && !isComposing && !metaKey && !shiftKey
          return (
            isPlain &&
            (key === 'Enter' || key === 'ArrowDown') &&
            pressInHeading(editor as unknown as DocumentEditor, view, key)
          )
        },
      },
    }),
  ],
  runsBefore: ['default', 'writeBelow'],
}))
