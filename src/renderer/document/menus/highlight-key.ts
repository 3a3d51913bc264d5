/*
 * Gives the selection the remembered highlight colour on Shift+H with the command key, and leaves
 * other keys alone.
 */
import { hasCommand } from '../../controls/system-keys.ts'
import { keyExtension } from '../key-extension.ts'
import { highlightColor, rememberHighlightColor } from './colors.ts'

/** Marks what is selected in the colour that a background was given last. */
export const highlightKey = keyExtension(
  'highlightKey',
  (editor, _, event) => {
    const { altKey, isComposing, key, shiftKey } = event
    // Shift can turn the letter into "H", hence the lower case.
    const isHighlight = key.toLowerCase() === 'h' && hasCommand(event) && shiftKey && !altKey
    if (!isHighlight || isComposing || !editor.isEditable) return false
    const backgroundColor = highlightColor()
    editor.addStyles({ backgroundColor })
    // On first use this stores the fallback colour too.
    rememberHighlightColor(backgroundColor)
    return true
  },
  ['default'],
)
