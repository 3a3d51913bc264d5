import { keyExtension } from '../key-extension.ts'
import { highlightColor, rememberHighlightColor } from './colors.ts'

/** Marks what is selected in the colour that a background was given last. */
export const highlightKey = keyExtension(
  'highlightKey',
  (editor, _, { altKey, ctrlKey, isComposing, key, metaKey, shiftKey }) => {
    const isHighlight = key.toLowerCase() === 'h' && (ctrlKey || metaKey) && shiftKey && !altKey
    if (!isHighlight || isComposing || !editor.isEditable) return false
    const backgroundColor = highlightColor()
    editor.addStyles({ backgroundColor })
    rememberHighlightColor(backgroundColor)
    return true
  },
  ['default'],
)
