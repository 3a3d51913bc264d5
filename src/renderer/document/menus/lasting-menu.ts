import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { SuggestionMenu } from '@blocknote/core/extensions'
import { Extension } from '@tiptap/core'
import type { StateField } from 'prosemirror-state'

/** What the kit knows of a menu that a typed character has opened. */
type OpenMenu = { queryStartPos: () => number; triggerCharacter: string } | undefined

/**
 * The kit looks for what is typed after "/" where it stood before a change, so that a menu closes as soon as an agent adds
 * something above it, and Enter then breaks the line. Here that place moves along.
 */
export const lastingMenu = createExtension(({ editor }: { editor: BlockNoteEditor }) => ({
  key: 'lastingMenu',
  tiptapExtensions: [
    Extension.create({
      name: 'lastingMenu',
      addProseMirrorPlugins() {
        const [plugin] = editor.getExtension(SuggestionMenu)?.prosemirrorPlugins ?? []
        const field = plugin?.spec.state as StateField<OpenMenu> | undefined
        if (!field) return []
        const { apply } = field
        field.apply = (transaction, menu, before, now) => {
          if (!menu || !transaction.docChanged) return apply(transaction, menu, before, now)
          const { length } = menu.triggerCharacter
          const place = transaction.mapping.map(menu.queryStartPos() - length, -1) + length
          return apply(transaction, { ...menu, queryStartPos: () => place }, before, now)
        }
        return []
      },
    }),
  ],
}))
