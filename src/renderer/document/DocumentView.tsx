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

export interface DocumentViewProps {
  className?: string
  editor: DocumentEditor
  /** Where its menus open, if the document is drawn larger or smaller than it is. It stays the same. */
  menuContainer?: HTMLElement
  /** False while nobody can write in it. */
  hasMenus?: boolean
  /** Light in a dark window, too, like everything on a canvas. */
  isPaper?: boolean
}

/** A document's text with its menus, for an editor of `createLiveEditor`. What is around it scrolls. */
export function DocumentView({
  className,
  editor,
  hasMenus = true,
  isPaper = false,
  menuContainer,
}: DocumentViewProps) {
  const options = {
    ...(isPaper && { theme: 'light' as const }),
    ...(menuContainer && { portalElements: { default: menuContainer } }),
  }
  return (
    <BlockNoteView className={className} editor={editor} {...replacedKitMenus} {...options}>
      {hasMenus && Object.entries(documentMenus).map(([name, Menu]) => <Menu key={name} />)}
    </BlockNoteView>
  )
}
