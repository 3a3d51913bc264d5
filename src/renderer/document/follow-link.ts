/*
 * Decides where a link in a document leads and goes there. An anchor is looked up among the
 * document's own headings; anything else goes to the opener of link targets, which calls back for
 * a web link. A plugin keeps the browser from following links by itself, so that none opens twice.
 */
import { createExtension } from '@blocknote/core'
import { Plugin } from 'prosemirror-state'
import { isRelativeMediaPath } from '../../shared/document/index.ts'
import { parentPath } from '../../shared/file-paths.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { toast } from '../controls/toast.tsx'
import { openMarkdownLinkTarget } from '../files/open-link.ts'
import { getWorkspace } from '../workspace/workspace-store.ts'
import { type BlockRecord, inlineText } from './blocks/block-record.ts'
import type { DocumentPlace } from './document-place.ts'
import type { DocumentEditor } from './document-schema.ts'
import { revealCollapsedBlock } from './headings/heading-sections.ts'
import { scrollToBlock } from './headings/scroll-to-block.ts'

/** Leads to a heading of the document, to a file beside it or to a page. */
export async function followLink(
  editor: DocumentEditor,
  href: string,
  { filePath, isPreview }: DocumentPlace,
): Promise<void> {
  if (href.startsWith('#')) {
    showHeading(editor, href.slice(1))
    return
  }
  const rootPath = getWorkspace()?.rootPath
  // Without a file of its own, a document's links start from the root of the workspace.
  const baseDirectory = filePath === undefined ? rootPath : parentPath(filePath)
  await openMarkdownLinkTarget(href, {
    baseDirectory,
    // A relative path that ends up here is reported, not opened as a page.
    onWebLink: () => {
      if (isRelativeMediaPath(href)) toast.error('This link leads to no file.', { description: href })
      else if (isPreview && filePath !== undefined) {
        // What shows the file has no place for a page beside it.
        sendWindowEvent('corvana:workspace-document-link-open', {
          source: { filePath, kind: 'file' },
          url: href,
        })
      } else window.open(href, '_blank', 'noreferrer')
    },
    rootPath,
  })
}

/** The browser would follow a link, too, while nobody is writing in the document. */
export const linksFollowedOnce = createExtension(() => ({
  key: 'linksFollowedOnce',
  prosemirrorPlugins: [
    new Plugin({
      props: {
        handleDOMEvents: {
          click(_, event) {
            if (event.target instanceof Element && event.target.closest('a')) event.preventDefault()
            return false
          },
        },
      },
    }),
  ],
}))

/**
 * Only outermost blocks are looked through, and of headings with the same name the first wins. The
 * section is unfolded before the scrolling, as a hidden heading has no place to scroll to.
 */
function showHeading(editor: DocumentEditor, anchor: string): void {
  const blocks = editor.document as unknown as BlockRecord[]
  const heading = blocks.find(({ content, type }) => {
    return type === 'heading' && Array.isArray(content) && isAnchorOf(anchor, inlineText(content))
  })
  const container = editor.domElement?.closest<HTMLElement>('.workspace-document-editor')
  if (!heading || !container) return
  revealCollapsedBlock(editor, heading.id)
  scrollToBlock(container, heading.id, () => undefined)
}

/** GitHub names headings so in its links to them. */
function isAnchorOf(anchor: string, title: string): boolean {
  // "What's new?" becomes "whats-new". Each space gives its own hyphen, so "A & B" becomes "a--b".
  const name = title
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s_-]/gu, '')
    .replace(/\s/g, '-')
  // A link may have its letters encoded: for "Größe" both "größe" and "gr%C3%B6%C3%9Fe" fit.
  return [name, encodeURIComponent(name).toLowerCase()].includes(anchor.toLowerCase())
}
