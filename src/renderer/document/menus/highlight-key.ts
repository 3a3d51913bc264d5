import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { Plugin } from 'prosemirror-state'
import type { DocumentEditor } from '../document-schema.ts'
import { highlightColor, rememberHighlightColor } from './colors.ts'

/** Marks what is selected in the colour that a background was given last. */
export const highlightKey = createExtension(({ editor: anyEditor }: { editor: BlockNoteEditor }) => {
  const editor = anyEditor as unknown as DocumentEditor
  return {
    key: 'highlightKey',
    prosemirrorPlugins: [
      new Plugin({
        props: {
          handleKeyDown(_, { altKey, ctrlKey, isComposing, key, metaKey, shiftKey }) {
            const isHighlight = key.toLowerCase() === 'h' && (ctrlKey || metaKey) && shiftKey && !altKey
            if (!isHighlight || isComposing || !editor.isEditable) return false
            const backgroundColor = highlightColor()
            editor.addStyles({ backgroundColor })
            rememberHighlightColor(backgroundColor)
            return true
          },
        },
      }),
    ],
    runsBefore: ['default'],
  }
})
