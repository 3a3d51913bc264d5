/** Front matter belongs to the file, not to the document: editors carry it along untouched. */
export interface FrontMatterParts {
  /** With its closing line and that line's line feed; empty when the text has none. */
  frontmatter: string
  body: string
}

const BYTE_ORDER_MARK = '\ufeff'
const OPENING_LINE = /^---[ \t]*\r?$/
const CLOSING_LINE = /^(?:---|\.\.\.)[ \t]*\r?$/

export function splitFrontMatter(markdown: string): FrontMatterParts {
  const none = { frontmatter: '', body: markdown }
  let lineStart = markdown.startsWith(BYTE_ORDER_MARK) ? 1 : 0
  let lineEnd = markdown.indexOf('\n', lineStart)
  if (lineEnd === -1 || !OPENING_LINE.test(markdown.slice(lineStart, lineEnd))) return none
  while (lineEnd !== -1) {
    lineStart = lineEnd + 1
    lineEnd = markdown.indexOf('\n', lineStart)
    const line = markdown.slice(lineStart, lineEnd === -1 ? undefined : lineEnd)
    if (CLOSING_LINE.test(line)) {
      const end = lineEnd === -1 ? markdown.length : lineEnd + 1
      return { frontmatter: markdown.slice(0, end), body: markdown.slice(end) }
    }
  }
  return none
}

/**
 * The front matter with the blank line that people put below it. That line is no paragraph of the document's; kept here,
 * it is still there after a save.
 */
export function splitDocumentHead(markdown: string): FrontMatterParts {
  const { frontmatter, body } = splitFrontMatter(markdown)
  const blankLine = frontmatter ? (/^\r?\n/.exec(body)?.[0] ?? '') : ''
  return { frontmatter: frontmatter + blankLine, body: body.slice(blankLine.length) }
}

export function joinFrontMatter(frontmatter: string, body: string): string {
  if (!frontmatter || !body) return frontmatter || body
  return frontmatter.endsWith('\n') ? frontmatter + body : `${frontmatter}\n${body}`
}
