import { Extension } from '@tiptap/core'
import { Plugin } from 'prosemirror-state'

/** By then the kit has set the cursor for the last time. */
const SETTLING_MS = 500

/**
 * The kit opens a text to be written in, and only after that selects it or sets the cursor, three times over. Whoever types
 * at once would see his first letters replaced by the next ones, or in another order.
 */
export const KeepFirstLetters = Extension.create({
  name: 'keepFirstLetters',

  addProseMirrorPlugins() {
    let isSettled = false
    // On a busy machine the kit's own timers are late, and come before this one all the same.
    setTimeout(() => {
      isSettled = true
    }, SETTLING_MS)
    let hasWritten = false
    const plugin = new Plugin({
      filterTransaction(transaction) {
        if (transaction.docChanged) hasWritten = true
        // The user's own keys bring the cursor into view, and his presses are marked.
        const isOwn = transaction.scrolledIntoView || transaction.getMeta('pointer')
        const isLate = hasWritten && !transaction.docChanged && transaction.selectionSet && !isOwn
        return !isLate || isSettled
      },
    })
    return [plugin]
  },
})
