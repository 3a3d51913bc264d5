import { BlockNoteView } from '@blocknote/shadcn'
import '@blocknote/shadcn/style.css'
import { documentMenus, replacedKitMenus } from './document-menus.ts'
import type { DocumentEditor } from './document-schema.ts'
import './kit-styles.css'
import './document.css'
import './blocks/code-block.css'
import './blocks/media.css'
import './blocks/small-blocks.css'
import './headings/headings.css'
import './lists/lists.css'
import './menus/menus.css'
import './selection/selection.css'
import './table/table.css'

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
