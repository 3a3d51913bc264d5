import { createExtension } from '@blocknote/core'
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from 'prosemirror-state'
import { RESOURCE_LOAD } from '../resource-load.ts'
import { isInTitle, titleOf } from './title-info.ts'

/** Of text in one of the outermost blocks. */
const TEXT_DEPTH = 3

const keepsTitle = (transaction: Transaction, { doc }: EditorState): boolean => {
  if (!transaction.docChanged || transaction.getMeta(RESOURCE_LOAD)) return true
  const before = titleOf(doc)
  if (!before) return true
  const after = titleOf(transaction.doc)
  // Taking back what an agent did may bring a title with another id.
  return after !== null && (after.id === before.id || Boolean(transaction.getMeta('history$')))
}

/**
 * Deletes what is selected from the title on, and leaves the title empty. Undefined where that isn't what is selected.
 * The kit would make the rest of the last block the title, or take the title away.
 */
export function deleteFromTitle(tr: Transaction): Transaction | undefined {
  const title = titleOf(tr.doc)
  const { empty, from, to } = tr.selection
  if (!title || empty || from > title.contentStart || to < title.contentEnd) return undefined
  const stepCount = tr.steps.length
  tr.delete(title.contentStart, title.contentEnd)
  const mapping = tr.mapping.slice(stepCount)
  const [start, end] = [mapping.map(title.afterPos), mapping.map(to)]
  if (to > title.afterPos && end > start) tr.deleteRange(start, end)
  return tr.setSelection(TextSelection.create(tr.doc, title.contentStart)).scrollIntoView()
}

/**
 * Whoever has deleted the last block below the title goes on writing there, and doesn't name the document anew. A line that
 * a key has joined to the title takes the cursor along.
 */
function keepLineBelow(before: EditorState, { doc, tr }: EditorState): Transaction | undefined {
  const title = titleOf(doc)
  if (!title || doc.firstChild!.childCount > 1 || before.doc.firstChild!.childCount === 1) return undefined
  const { blockContainer, paragraph } = doc.type.schema.nodes
  tr.insert(title.afterPos, blockContainer!.create(null, paragraph!.create()))
  const { $from, empty } = before.selection
  const isJoined = empty && $from.parentOffset === 0 && $from.depth === TEXT_DEPTH
  return isJoined || isInTitle(before.selection)
    ? tr
    : tr.setSelection(TextSelection.create(tr.doc, title.afterPos + 2))
}

/** A document's title stays its first block, whatever is typed, dropped or pasted. */
export const protectedDocumentTitle = createExtension(() => ({
  key: 'protectedDocumentTitle',
  prosemirrorPlugins: [
    new Plugin({
      key: new PluginKey('protectedDocumentTitle'),
      appendTransaction: (transactions, before, after) =>
        transactions.some(
          transaction =>
            transaction.docChanged && !transaction.getMeta(RESOURCE_LOAD) && !transaction.getMeta('history$'),
        )
          ? keepLineBelow(before, after)
          : undefined,
      filterTransaction: keepsTitle,
      props: {
        handleDOMEvents: {
          // What an input method then writes into the page would be refused with the loss of the title.
          compositionstart(view) {
            const deletion = view.editable ? deleteFromTitle(view.state.tr) : undefined
            if (deletion) view.dispatch(deletion)
            return false
          },
          cut(view) {
            // The kit copies and then fails to delete.
            queueMicrotask(() => {
              const deletion = view.editable ? deleteFromTitle(view.state.tr) : undefined
              if (deletion) view.dispatch(deletion)
            })
            return false
          },
        },
        handleKeyDown(view, event) {
          if (!['Backspace', 'Delete', 'Enter'].includes(event.key)) return false
          const deletion = deleteFromTitle(view.state.tr)
          if (!deletion) return false
          view.dispatch(deletion)
          // From the empty title it then leads to the line below.
          if (event.key === 'Enter') return false
          event.preventDefault()
          return true
        },
        handleTextInput(view, _from, _to, text) {
          const { $from, $to } = view.state.selection
          const deletion = deleteFromTitle(view.state.tr)
          if (deletion) view.dispatch(deletion.ensureMarks($from.marksAcross($to) ?? []).insertText(text))
          return deletion !== undefined
        },
      },
    }),
  ],
  runsBefore: ['default', 'headingEnter'],
}))
