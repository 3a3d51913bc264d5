import { isRelativeMediaPath } from '../../shared/document/index.ts'
import { parentPath } from '../../shared/file-paths.ts'
import { toast } from '../controls/toast.tsx'
import { openMarkdownLinkTarget } from '../files/open-link.ts'
import { getWorkspace } from '../workspace/workspace-store.ts'
import { type BlockRecord, inlineText } from './blocks/block-record.ts'
import type { DocumentEditor } from './document-schema.ts'

/** Leads to a heading of the document, to a file beside it or to a page. */
export async function followLink(
  editor: DocumentEditor,
  href: string,
  documentFilePath: string | undefined,
): Promise<void> {
  if (href.startsWith('#')) {
    showHeading(editor, href.slice(1))
    return
  }
  const rootPath = getWorkspace()?.rootPath
  const baseDirectory = documentFilePath === undefined ? rootPath : parentPath(documentFilePath)
  await openMarkdownLinkTarget(href, {
    baseDirectory,
    onWebLink: () => {
      if (isRelativeMediaPath(href)) toast.error('This link leads to no file.', { description: href })
      else window.open(href, '_blank', 'noreferrer')
    },
    rootPath,
  })
}

function showHeading(editor: DocumentEditor, anchor: string): void {
  const blocks = editor.document as unknown as BlockRecord[]
  const heading = blocks.find(({ content, type }) => {
    return type === 'heading' && Array.isArray(content) && isAnchorOf(anchor, inlineText(content))
  })
  const element = heading && editor.prosemirrorView.dom.querySelector(`[data-id="${CSS.escape(heading.id)}"]`)
  element?.scrollIntoView({ behavior: 'smooth', block: 'start' })
}

/** GitHub names headings so in its links to them. */
function isAnchorOf(anchor: string, title: string): boolean {
  const name = title
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s_-]/gu, '')
    .replace(/\s/g, '-')
  return [name, encodeURIComponent(name).toLowerCase()].includes(anchor.toLowerCase())
}
