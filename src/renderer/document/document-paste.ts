import type { BlockNoteEditorOptions } from '@blocknote/core'
import { addFiles, pastedFiles } from './added-files.ts'
import type { BlockRecord } from './block-record.ts'
import type { DocumentEditor, PartialDocumentBlock } from './document-schema.ts'
import { htmlToBlocks } from './markdown/html-reader.ts'
import { markdownToBlocks } from './markdown/markdown-reader.ts'

type PasteHandler = NonNullable<BlockNoteEditorOptions<never, never, never>['pasteHandler']>
type PasteContext = Pick<Parameters<PasteHandler>[0], 'defaultPasteHandler' | 'event'>

/** Puts what was copied into a document: files, Markdown, what a page shows, or lines as they are. */
export function handleDocumentPaste(
  editor: DocumentEditor,
  { defaultPasteHandler, event }: PasteContext,
): boolean | undefined {
  const data = event.clipboardData
  const files = pastedFiles(data)
  if (files.length > 0) {
    void addFiles(editor, files, editor.getTextCursorPosition().block, { goesOnBelow: true })
    return true
  }
  const isCode = editor.transact(({ selection }) => selection.$from.parent.type.spec.code === true)
  // The kit knows its own copies, and those of code editors.
  if (!data || isCode || data.types.some(type => ['blocknote/html', 'vscode-editor-data'].includes(type))) {
    return defaultPasteHandler()
  }
  const markdown = data.getData('text/markdown') || data.getData('text/x-markdown')
  const text = (markdown || data.getData('text/plain')).replace(/\r\n?|[\u2028\u2029]/g, '\n')
  const html = data.getData('text/html')
  if (markdown || (looksLikeMarkdown(text) && !hasMarks(html))) {
    pasteBlocks(editor, markdownToBlocks(editor, text, { stripFrontmatter: false }))
  } else {
    const blocks = html ? htmlToBlocks(editor, html) : []
    if (blocks.length > 0) pasteBlocks(editor, blocks)
    else editor.pasteHTML(linesAsHtml(text), true)
  }
  return true
}

/** Text around the cursor becomes part of what is pasted there, which is right for words but not for code or a quote. */
function pasteBlocks(editor: DocumentEditor, pasted: readonly BlockRecord[]): void {
  const { $from, $to } = editor.prosemirrorState.selection
  const isLine = (block: BlockRecord) => block.type === 'paragraph'
  const blocks = [...pasted] as PartialDocumentBlock[]
  const isOneText =
    pasted.length === 1 && Array.isArray(pasted[0]!.content) && pasted[0]!.type !== 'codeBlock'
  if (!isOneText) {
    const line = { type: 'paragraph' } as const
    if ($from.parentOffset > 0 && !isLine(pasted[0]!)) blocks.unshift(line)
    if ($to.parentOffset < $to.parent.content.size && !isLine(pasted.at(-1)!)) blocks.push(line)
  }
  editor.pasteHTML(editor.blocksToFullHTML(blocks), true)
}

/** A page's own marks say more than what its text looks like. */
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
