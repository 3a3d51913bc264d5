/**
 * An agent that is steered while it writes first ends what it was saying. That belongs before the steered message: it
 * would tear a word apart otherwise, or a piece of code, and all that follows would read as code.
 */

const OPEN_CODE = /^ {0,3}(```|~~~)/gm
const SENTENCE_END = /(?:[.!?:…]["')\]*_]*(?=\s)|[。！？]|\n)/
const ENDED = /(?:[.!?:…。！？]["')\]*_]*\s*|\n)$/

function isInCode(text: string): boolean {
  return (text.match(OPEN_CODE)?.length ?? 0) % 2 === 1
}

/** Whether more has to follow this text before another message can. */
export function isUnfinished(text: string): boolean {
  return isInCode(text) || (text !== '' && !ENDED.test(text))
}

/** How much of `next` still belongs to what `said` has begun; all of it, when the end isn't in it. */
export function restLength(said: string, next: string): number {
  if (!isInCode(said)) {
    const end = SENTENCE_END.exec(next)
    return end ? end.index + end[0].length : next.length
  }
  const text = said + next
  for (const fence of text.matchAll(OPEN_CODE)) {
    const end = text.indexOf('\n', fence.index)
    const lineEnd = end === -1 ? text.length : end
    if (lineEnd > said.length && !isInCode(text.slice(0, lineEnd))) return lineEnd - said.length
  }
  return next.length
}
