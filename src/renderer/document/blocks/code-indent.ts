import { keyExtension } from '../key-extension.ts'

/** A new line of code begins below the one before it. Enter in a line of nothing but blanks takes these away. */
export const codeIndent = keyExtension(
  'codeIndent',
  (editor, { editable, state }, { altKey, ctrlKey, isComposing, key, metaKey, shiftKey }) => {
    const { $from, $to } = state.selection
    const isPlain = !(altKey || ctrlKey || isComposing || metaKey || shiftKey)
    if (key !== 'Enter' || !isPlain || !editable || !$from.parent.type.spec.code || !$from.sameParent($to))
      return false
    const before = $from.parent.textBetween(0, $from.parentOffset).split('\n').at(-1)!
    const [indent] = /^[ \t]*/.exec(before)!
    if (!indent) return false
    const isBlank = before === indent && !/^[^\n]/.test($from.parent.textContent.slice($to.parentOffset))
    editor.transact(transaction => {
      if (isBlank) transaction.delete($from.pos - indent.length, $to.pos)
      else transaction.insertText(`\n${indent}`, $from.pos, $to.pos).scrollIntoView()
    })
    return !isBlank
  },
  ['default', 'code-block-keyboard-shortcuts'],
)
