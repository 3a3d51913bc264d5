import type { Tokens } from 'marked'
import { type DocumentLexer, showBlanks } from './document-lexer.ts'
import { writeAddress } from './inline-writer.ts'

/** What stands in a text and in no block. */

export const COMMENT = '<!--(?:(?!<!--|-->)[\\s\\S])*-->'
/** A ">" that begins a line begins a quote. */
export const TAG = `</?[a-z][\\w-]*(?:\\s(?:"[^"]*"|'[^']*'|[^<>"'])*(?<!\\n))?>`

const NAME = /\s(?:id|name|title)\s*=\s*(?:"[^"]*"|'[^']*')/i
const OPEN_FENCE = /^ {0,3}(`{3,}|~{3,})(?![\s\S]*\n[ \t]*\1)/
const MARKS = new RegExp(`(${COMMENT}|<a [^<>]*></a>)|(${TAG})|(\`{3,}|~{3,})`, 'gi')

/** Comments, tags and fences that nothing closes. What looks like one in code is none. */
function marksIn(text: string, lexer: DocumentLexer) {
  if (!/<|```|~~~/.test(text)) return []
  const marks = lexer.all(text).map(({ raw, type }) => {
    if (type === 'code') return OPEN_FENCE.exec(raw)?.[1] ?? ' '
    return type === 'html' ? showBlanks(raw) : ' '
  })
  return [...marks.join('').matchAll(MARKS)]
}

/** What no block shows of a line: comments, what is told of words under the pointer, and anchors to which other lines lead. */
export function unseenIn(text: string, lexer: DocumentLexer): string[] {
  return marksIn(text, lexer).flatMap(([, unseen, tag]) => {
    const [name] = (!/^<(?:abbr|img)/i.test(tag ?? '') && NAME.exec(tag ?? '')) || []
    // Our own one, which only keeps two things apart.
    if (unseen === '<!-- -->') return []
    return unseen ?? (name ? `<a${name}></a>` : [])
  })
}

/** An anchor may be part of another tag. */
export const partToFind = (unseen: string) => (unseen.startsWith('<a') && NAME.exec(unseen)?.[0]) || unseen

const SINGLE = /^<(?:br|hr|img|input|source|wbr)\b|\/>$/i

/**
 * Tags and fences without their other half. We read a text in spite of them, but other programs show what follows in
 * another way, or not at all.
 */
export function unpairedMarks(text: string, lexer: DocumentLexer): string[] {
  const open: string[] = []
  const lonely: string[] = []
  for (const [, , tag, fence] of marksIn(text, lexer)) {
    if (fence) lonely.push(fence)
    if (!tag || SINGLE.test(tag)) continue
    const name = /[\w-]+/.exec(tag)![0].toLowerCase()
    const isOther = (other: string) => /[\w-]+/.exec(other)![0].toLowerCase() === name
    if (!tag.startsWith('</')) open.push(tag)
    else if (open.some(isOther)) lonely.push(...open.splice(open.findLastIndex(isOther)).slice(1))
    else lonely.push(tag)
  }
  return [...lonely, ...open]
}

/** In our own marks links have neither titles nor labels. So they lead where they did in the way in which they did. */
export function withTheirAddresses(text: string, theirs: string, lexer: DocumentLexer): string {
  if (!text.includes('](') || !/\]\[|"|'|\]:/.test(theirs)) return text
  let result = text
  for (const token of lexer.all(theirs)) {
    if (token.type !== 'link' && token.type !== 'image') continue
    const { href, raw, text: label, title, type } = token as Tokens.Link | Tokens.Image
    const ours = `](${writeAddress(href)}${type === 'image' && title ? ` "${title}"` : ''})`
    const start = raw.endsWith(')') ? raw.lastIndexOf('](') : raw.lastIndexOf('][')
    const address = start === -1 || raw.endsWith('[]') ? `][${label}]` : raw.slice(start)
    result = result.replaceAll(`[${label}${ours}`, () => raw).replaceAll(ours, () => address)
  }
  return result
}
