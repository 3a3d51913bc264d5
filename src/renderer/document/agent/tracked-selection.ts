import { createExtension } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey } from 'prosemirror-state'
import type { DocumentEditor } from '../document-schema.ts'

/** Words that the chat was given. They are followed through edits, until somebody changes the words themselves. */
export interface TrackedSelection {
  from: number
  to: number
  text: string
}

const KEY = new PluginKey<TrackedSelection | null>('documentSelectionTracking')

export function selectedText(document: Node, from: number, to: number): string {
  const leafText = ({ attrs, type }: Node) =>
    type.name === 'hardBreak' ? '\n' : String(attrs.expression ?? '')
  return document.textBetween(from, to, '\n', leafText).trim()
}

export const documentSelectionTracking = createExtension(() => ({
  key: 'documentSelectionTracking',
  prosemirrorPlugins: [
    new Plugin<TrackedSelection | null>({
      key: KEY,
      state: {
        init: () => null,
        apply(transaction, tracked) {
          const given: TrackedSelection | null | undefined = transaction.getMeta(KEY)
          if (given !== undefined) return given
          if (!tracked || !transaction.docChanged) return tracked
          const from = transaction.mapping.map(tracked.from, 1)
          const to = transaction.mapping.map(tracked.to, -1)
          const isSame = to > from && selectedText(transaction.doc, from, to) === tracked.text
          return isSame ? { ...tracked, from, to } : null
        },
      },
    }),
  ],
}))

export function trackedDocumentSelection({ prosemirrorState }: DocumentEditor): TrackedSelection | null {
  return KEY.getState(prosemirrorState) ?? null
}

export function setTrackedDocumentSelection(editor: DocumentEditor, tracked: TrackedSelection | null): void {
  if (trackedDocumentSelection(editor) === tracked) return
  editor.transact(transaction => transaction.setMeta(KEY, tracked).setMeta('addToHistory', false))
}
