import { useBlockNoteEditor } from '@blocknote/react'
import { BlockNoteView } from '@blocknote/shadcn'
import '@blocknote/shadcn/style.css'
import { documentMenus, replacedKitMenus } from './document-menus.ts'
import type { DocumentEditor } from './document-schema.ts'
import './kit-styles.css'
import './document.css'
import './headings/headings.css'
import './lists/lists.css'
import './selection/selection.css'

/** A document's text with its menus, for an editor of `createLiveEditor`. What is around it scrolls. */
export function DocumentView({ className, editor }: { className?: string; editor: DocumentEditor }) {
  return (
    <BlockNoteView className={className} editor={editor} {...replacedKitMenus}>
      {Object.entries(documentMenus).map(([name, Menu]) => (
        <Menu key={name} />
      ))}
    </BlockNoteView>
  )
}

/** The editor around a menu or a block. */
export function useDocumentEditor(): DocumentEditor {
  return useBlockNoteEditor() as unknown as DocumentEditor
}
