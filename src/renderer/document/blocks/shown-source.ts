import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { Plugin, TextSelection } from 'prosemirror-state'
import { codeStateOf } from './code-state.ts'

/** Where the cursor comes into code that only shows its drawing, what is written there can be seen. */
export const shownSource = createExtension(({ editor }: { editor: BlockNoteEditor }) => ({
  key: 'shownSource',
  prosemirrorPlugins: [
    new Plugin({
      view: () => ({
        update({ state: { doc, selection } }, before) {
          if (!(selection instanceof TextSelection) || !selection.empty) return
          const { $from } = selection
          if ($from.parent.type.name !== 'codeBlock') return
          if (before.doc.eq(doc) && before.selection.eq(selection)) return
          codeStateOf(editor).views.get($from.node(-1).attrs.id)?.showSource()
        },
      }),
    }),
  ],
}))
