import { joinFrontMatter, splitFrontMatter } from './front-matter.ts'

/** A document's title is the first level-1 heading of its Markdown. */

const PLACEHOLDER_TITLE = /^(?:new note(?: \d+)?|untitled(?: \(\d+\))?)$/i

/** Blank lines before the heading, the heading line's text, and its line end. */
const LEADING_HEADING = /^(\ufeff?(?:[ \t]*\r?\n)*)( {0,3}#(?:[ \t][^\r\n]*)?)(\r?\n|$)/
const EMPTY_LEADING_HEADING = /^\ufeff?(?:[ \t]*\r?\n)*[ \t]*#[ \t]*(?:\r?\n|$)/

/** Names that the application gives by itself: they count as no title. */
export function isPlaceholderDocumentTitle(title: string): boolean {
  const trimmed = title.trim()
  return trimmed === '' || PLACEHOLDER_TITLE.test(trimmed)
}

export function escapeMarkdownTitle(title: string): string {
  // A heading is one line: a line break would push the rest of the title into the body.
  return title.replace(/\s*[\r\n]+\s*/g, ' ').replace(/[\\`*_{}[\]<>]/g, '\\$&')
}

export function setMarkdownTitle(markdown: string, title: string): string {
  const { frontmatter, body } = splitFrontMatter(markdown)
  const heading = `# ${escapeMarkdownTitle(title.trim())}`
  const existing = LEADING_HEADING.exec(body)
  if (existing) {
    const [matched, before, , lineEnd] = existing
    return joinFrontMatter(frontmatter, before + heading + (lineEnd || '\n') + body.slice(matched.length))
  }
  return joinFrontMatter(frontmatter, body ? `${heading}\n\n${body}` : `${heading}\n`)
}

/** As `setMarkdownTitle`, but a document whose title was left empty on purpose keeps it empty. */
export function ensureMarkdownTitle(markdown: string, title: string): string {
  return EMPTY_LEADING_HEADING.test(splitFrontMatter(markdown).body)
    ? markdown
    : setMarkdownTitle(markdown, title)
}

/** The text of a new document. */
export function markdownForTitle(title: string): string {
  return setMarkdownTitle('', isPlaceholderDocumentTitle(title) ? '' : title)
}

/** A document created with text of its own keeps that text's heading unless a title was asked for. */
export function retitleMarkdownIfTitled(
  markdown: string,
  requestedTitle: string | undefined,
  title: string,
): string {
  return requestedTitle?.trim() ? setMarkdownTitle(markdown, title) : markdown
}

/** Whether a document still holds nothing but the title that it was made with. */
export function isUntouchedDocument(markdown: string, title: string): boolean {
  const text = markdown.trim()
  return ['', '#', '# Untitled', markdownForTitle(title).trim()].includes(text)
}
