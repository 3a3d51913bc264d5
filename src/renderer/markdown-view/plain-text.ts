/** Longer texts and deeper lists than anybody reads would hold the window up while they are parsed and drawn. */
const MAX_LENGTH = 200_000
const MAX_DEPTH = 100

/** What stands before a line's words: indentation, and the marks of lists and quotes that the line begins. */
const LINE_START = /^(?:[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])(?=[ \t]|$)))*[ \t]*/gm
const MARK_OR_INDENTATION = /[->+*.)]|\t| {2}/g

/** Whether a text is shown as it was written, without its Markdown. */
export function isShownPlain(text: string): boolean {
  if (text.length > MAX_LENGTH) return true
  for (const [start] of text.matchAll(LINE_START)) {
    if (start.length > MAX_DEPTH && start.match(MARK_OR_INDENTATION)!.length > MAX_DEPTH) return true
  }
  return false
}
