/** A title is made of how a text begins, which may be any file's. */
const MAX_READ_LENGTH = 10_000

/** Each run of blanks is looked at once, however long a stranger made it. */
export function onOneLine(text: string): string {
  return text.replace(/\s+/g, blanks => (/[\r\n]/.test(blanks) ? ' ' : blanks))
}

/** Plain text for a title: Markdown marks and web addresses go, the words stay on one line. */
export function cleanTitleText(text: string): string {
  return text
    .slice(0, MAX_READ_LENGTH)
    .replace(/!?\[([^[\]]*)\]\(\s*https?:\/\/[^)[]*\)/gi, '$1')
    .replace(/^[ \t]*(?:(?:[-*+]|\d+[.)]|#{1,6}|>)[ \t]+)+/gm, '')
    .replace(/https?:\/\/\S+/gi, '')
    .replace(/[*_`]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
}
