import type { BlockNoteEditorOptions } from '@blocknote/core'
import { addFiles, pastedFiles } from './added-files.ts'
import type { DocumentEditor, PartialDocumentBlock } from './document-schema.ts'
import { markdownToBlocks } from './markdown/markdown-reader.ts'

type PasteHandler = NonNullable<BlockNoteEditorOptions<never, never, never>['pasteHandler']>
type PasteContext = Pick<Parameters<PasteHandler>[0], 'defaultPasteHandler' | 'event'>

/** Puts what was copied into a document: files, Markdown, a page's text with its marks, or lines as they are. */
export function handleDocumentPaste(
  editor: DocumentEditor,
  { defaultPasteHandler, event }: PasteContext,
): boolean | undefined {
  const { clipboardData } = event
  const files = pastedFiles(clipboardData)
  if (files.length > 0) {
    void addFiles(editor, files, editor.getTextCursorPosition().block, { goesOnBelow: true })
    return true
  }
  const isCode = editor.transact(({ selection }) => selection.$from.parent.type.spec.code === true)
  const text = isCode || !clipboardData ? undefined : copiedText(clipboardData)
  // A page's own marks say more than what its text looks like.
  if (text === undefined) return defaultPasteHandler({ prioritizeMarkdownOverHTML: false })
  if (looksLikeMarkdown(text)) {
    const blocks = markdownToBlocks(editor, text, { stripFrontmatter: false })
    editor.pasteHTML(editor.blocksToFullHTML(blocks as PartialDocumentBlock[]), true)
  } else {
    editor.pasteHTML(linesAsHtml(text), true)
  }
  return true
}

/** Copied text that brings no marks of its own. */
export function copiedText(data: DataTransfer): string | undefined {
  const has = (type: string) => data.types.includes(type)
  if (has('blocknote/html') || has('vscode-editor-data')) return undefined
  const type = ['text/markdown', 'text/x-markdown', 'text/plain'].find(has)
  if (!type || (type === 'text/plain' && has('text/html') && hasMarks(data.getData('text/html'))))
    return undefined
  return data.getData(type).replace(/\r\n?|[\u2028\u2029]/g, '\n')
}

function hasMarks(html: string): boolean {
  return /<(?:a|code|em|h[1-6]|img|li|strong|table)\b/i.test(html)
}

const BLOCK_MARK =
  /^ {0,3}(?:#{1,6}(?:[ \t]|$)|(?:[-+*]|\d+[.)])[ \t]|>|`{3}|~{3}|([-*_])(?:[ \t]*\1){2,}[ \t]*$|\|[^|\n]+\|)/m
const INLINE_MARK =
  /\*\*[^\s*][^*\n]*\*\*|__[^\s_][^_\n]*__|~~[^\s~][^~\n]*~~|`[^\s`][^`\n]*`|\[[^\]\n]+\]\([^)\n]+\)/

export function looksLikeMarkdown(text: string): boolean {
  return BLOCK_MARK.test(text) || INLINE_MARK.test(text)
}

const WEB_ADDRESS = /(https?:\/\/[^\s<>"]*[^\s<>"'.,;:!?)\]])/

/** Each line as a paragraph, with all its blanks. Blank lines only set paragraphs apart. */
function linesAsHtml(text: string): string {
  return text
    .replace(/\n$/, '')
    .replace(/\n(\n+)/g, '$1')
    .split('\n')
    .map(line => {
      const parts = line.split(WEB_ADDRESS).map((part, index) => {
        const html = escapeHtml(part)
        return index % 2 === 1 ? `<a href="${html}">${html}</a>` : html
      })
      return `<p style="white-space: pre-wrap">${parts.join('')}</p>`
    })
    .join('')
}

function escapeHtml(text: string): string {
  return text.replace(/[&<>"]/g, character => `&#${character.charCodeAt(0)};`)
}
