import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { Plugin } from 'prosemirror-state'
import { hostFallbackTitle } from './link-preview.ts'

/**
 * Titles of pages that a document's links show. Looking at a document doesn't change it: they are written into it along
 * with the next thing that somebody edits.
 */
const found = new WeakMap<object, Map<string, string>>()

export function rememberPageTitle(editor: object, url: string, title: string): void {
  const titles = found.get(editor) ?? new Map<string, string>()
  found.set(editor, titles.set(url, title))
}

/** A title that somebody wrote stays. */
export const hasOwnTitle = ({ title, url }: { title: string; url: string }): boolean =>
  title !== '' && title !== hostFallbackTitle(url)

export const foundTitles = createExtension(({ editor }: { editor: BlockNoteEditor }) => ({
  key: 'foundTitles',
  prosemirrorPlugins: [
    new Plugin({
      appendTransaction(transactions, _before, { doc, tr }) {
        const titles = found.get(editor)
        if (!titles || !transactions.some(({ docChanged }) => docChanged)) return null
        found.delete(editor)
        doc.descendants((node, position) => {
          const { title, url } = node.attrs as { title: string; url: string }
          const pageTitle = node.type.name === 'linkPreview' ? titles.get(url) : undefined
          if (pageTitle && !hasOwnTitle({ title, url })) tr.setNodeAttribute(position, 'title', pageTitle)
          return !node.isTextblock
        })
        return tr.docChanged ? tr.setMeta('addToHistory', false) : null
      },
    }),
  ],
}))
