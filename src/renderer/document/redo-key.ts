import { keyExtension } from './key-extension.ts'

/**
 * On a Mac, Shift leaves the letter small: with nothing left to do again the kit would take the key for the one without
 * Shift, and undo the last words.
 */
export const redoKey = keyExtension(
  'redoKey',
  (editor, { editable }, { altKey, ctrlKey, key, metaKey, shiftKey }) => {
    if (!editable || altKey || !shiftKey || !(ctrlKey || metaKey) || key.toLowerCase() !== 'z') return false
    editor.redo()
    return true
  },
  ['default'],
)
