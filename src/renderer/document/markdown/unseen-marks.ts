import type { Token, Tokens } from 'marked'
import type { DocumentLexer } from './document-lexer.ts'
import { writeAddress } from './inline-writer.ts'

/** What stands in a text and in no block. */

const CODE_TEXT = '(?:(?!\\n[ \\t]*\\n)[^`])+'
/** Code between backticks, which may hold a few others, and ends with its paragraph at the latest. */
const CODE = `(?<!\`)(\`+)(?!\`)${CODE_TEXT}(?:(?!\\1(?!\`))\`+${CODE_TEXT}){0,3}(?<!\`)\\1(?!\`)`
/** Before a sign that no backslash takes away. Two of them are one that is shown. */
const UNESCAPED = String.raw`(?<!(?<!\\)\\(?:\\\\)*)`
export const COMMENT = '<!--(?:(?!<!--|-->)[\\s\\S])*-->'
/** A ">" that begins a line begins a quote. */
export const TAG = `</?[a-z][\\w-]*(?:\\s(?:"[^"]*"|'[^']*'|[^<>"'])*(?<!\\n))?>`

const NAME = /\s(?:id|name|title)\s*=\s*(?:"[^"]*"|'[^']*')/i
const UNSEEN = new RegExp(`${CODE}|${UNESCAPED}(?:(${COMMENT}|<a [^<>]*></a>)|(${TAG}))`, 'gi')

/** What no block shows of a line: comments, what is told of words under the pointer, and anchors to which other lines lead. */
export function unseenIn(text: string): string[] {
  if (!text.includes('<')) return []
  return [...text.matchAll(UNSEEN)].flatMap(([, , unseen, tag]) => {
    const [name] = (!/^<(?:abbr|img)/i.test(tag ?? '') && NAME.exec(tag ?? '')) || []
    // Our own one, which only keeps two things apart.
    if (unseen === '<!-- -->') return []
    return unseen ?? (name ? `<a${name}></a>` : [])
  })
}

/** An anchor may be part of another tag. */
export const partToFind = (unseen: string) => (unseen.startsWith('<a') && NAME.exec(unseen)?.[0]) || unseen

const MARKS = new RegExp(
  `${CODE}|${COMMENT}|${UNESCAPED}(${TAG})|^[ \\t>]*(\`{3,}(?![^\\n]*\`)|~{3,})([^\\n]*)`,
  'gim',
)
const SINGLE = /^<(?:br|hr|img|input|source|wbr)\b|\/>$/i

/**
 * Tags and fences without their other half. We read a text in spite of them, but other programs show what follows in
 * another way, or not at all.
 */
export function unpairedMarks(text: string): string[] {
  if (!/<|```|~~~/.test(text)) return []
  const open: string[] = []
  const lonely: string[] = []
  let fence: string | undefined
  for (const [, , tag, signs, info] of text.matchAll(MARKS)) {
    if (signs) {
      if (!fence) fence = signs
      else if (signs.startsWith(fence) && !info!.trim()) fence = undefined
    } else if (tag && !fence && !SINGLE.test(tag)) {
      const name = /[\w-]+/.exec(tag)![0].toLowerCase()
      const isOther = (other: string) => /[\w-]+/.exec(other)![0].toLowerCase() === name
      if (!tag.startsWith('</')) open.push(tag)
      else if (open.some(isOther)) lonely.push(...open.splice(open.findLastIndex(isOther)).slice(1))
      else lonely.push(tag)
    }
  }
  return [...lonely, ...open, ...(fence ? [fence] : [])]
}

/** In our own marks links have neither titles nor labels. So they lead where they did in the way in which they did. */
export function withTheirAddresses(text: string, theirs: string, lexer: DocumentLexer): string {
  if (!text.includes('](') || !/\]\[|"|'|\]:/.test(theirs)) return text
  let result = text
  for (const { href, raw, text: label, title, type } of linksIn(lexer.inline(theirs))) {
    const ours = `](${writeAddress(href)}${type === 'image' && title ? ` "${title}"` : ''})`
    const start = raw.endsWith(')') ? raw.lastIndexOf('](') : raw.lastIndexOf('][')
    const address = start === -1 || raw.endsWith('[]') ? `][${label}]` : raw.slice(start)
    result = result.replaceAll(`[${label}${ours}`, () => raw).replaceAll(ours, () => address)
  }
  return result
}

function linksIn(tokens: readonly Token[]): (Tokens.Link | Tokens.Image)[] {
  return tokens.flatMap(token => {
    const own = token.type === 'link' || token.type === 'image' ? [token as Tokens.Link] : []
    return [...own, ...linksIn((token as Tokens.Generic).tokens ?? [])]
  })
}
