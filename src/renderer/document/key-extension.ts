import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { DocumentEditor } from './document-schema.ts'

/** Keys of our own. `take` answers whether it has taken the key; else it goes on to the extensions behind this one. */
export const keyExtension = (
  key: string,
  take: (editor: DocumentEditor, view: EditorView, event: KeyboardEvent) => boolean,
  runsBefore: readonly string[] = [],
) =>
  createExtension(({ editor }: { editor: BlockNoteEditor }) => ({
    key,
    prosemirrorPlugins: [
      new Plugin({
        props: {
          handleKeyDown: (view, event) => take(editor as unknown as DocumentEditor, view, event),
        },
      }),
    ],
    runsBefore,
  }))
