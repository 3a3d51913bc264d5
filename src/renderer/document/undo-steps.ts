import { createExtension } from '@blocknote/core'
import { closeHistory } from 'prosemirror-history'
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { writesCharacter } from '../base/early-keys.ts'
import { editingKey } from '../controls/system-keys.ts'

/** What goes on in the same step of undo: letters behind letters, and deletions behind deletions. */
type Deed = 'deletion' | 'typing'

const MODIFIERS = new Set(['Alt', 'AltGraph', 'CapsLock', 'Control', 'Meta', 'Shift'])

function deedOf(event: KeyboardEvent): Deed | undefined {
  const { ctrlKey, isComposing, metaKey } = event
  const key = editingKey(event)
  if (key === 'Backspace' || key === 'Delete') return 'deletion'
  const isLine = key === 'Enter' && !ctrlKey && !metaKey
  return isLine || isComposing || key === 'Process' || writesCharacter(event) ? 'typing' : undefined
}

/**
 * Undo takes back the last deed. The kit would count together whatever follows within half a second, and with the word that
 * was deleted too much the sentence would go that it stood in.
 */
export const undoSteps = createExtension(() => {
  let last: Deed | undefined
  const begin = (view: EditorView, deed?: Deed) => {
    const goesOn = deed !== undefined && deed === last && view.state.selection.empty
    if (!goesOn) view.dispatch(closeHistory(view.state.tr))
    last = deed
  }
  const beginAnew = (view: EditorView) => begin(view)
  return {
    key: 'undoSteps',
    prosemirrorPlugins: [
      new Plugin({
        props: {
          handleDOMEvents: {
            cut: beginAnew,
            drop: beginAnew,
            keydown(view, event) {
              const deed = deedOf(event)
              if (deed) begin(view, deed)
              // Who has moved the cursor, or done something else, begins anew.
              else if (!MODIFIERS.has(event.key)) last = undefined
            },
            paste: beginAnew,
            pointerdown() {
              last = undefined
            },
          },
        },
      }),
    ],
    runsBefore: ['default'],
  }
})
