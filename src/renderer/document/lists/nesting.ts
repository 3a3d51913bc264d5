import type { EditorState } from 'prosemirror-state'
import { fenceOf } from '../blocks/block-kinds.ts'
import { isListItemType } from '../blocks/document-defaults.ts'
import { keyExtension } from '../key-extension.ts'

/** Markdown keeps what is nested in these. Below anything else it would stand beside it after the next opening. */
const hasPlaceInside = (type: string) =>
  isListItemType(type) || type === 'quote' || fenceOf(type)?.holdsBlocks === true

export function canNestSelection({ selection: { $from, $to } }: EditorState): boolean {
  const range = $from.blockRange($to, node => node.type.name === 'blockGroup')
  const above = range && range.startIndex > 0 ? range.parent.child(range.startIndex - 1) : undefined
  return above?.firstChild != null && hasPlaceInside(above.firstChild.type.name)
}

/** The Tab key indents only where that stays. It never leaves the text: Escape does. */
export const lastingNesting = keyExtension(
  'lastingNesting',
  (_editor, { state }, { altKey, ctrlKey, key, metaKey, shiftKey }) => {
    if (key !== 'Tab' || altKey || ctrlKey || metaKey || shiftKey) return false
    const { parent } = state.selection.$from
    // Code and tables have a use of their own for it.
    const isOwn = parent.type.spec.code || parent.type.name === 'tableParagraph'
    return !isOwn && !canNestSelection(state)
  },
)
