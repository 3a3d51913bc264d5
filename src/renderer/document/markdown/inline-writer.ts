import type { Token, Tokens } from 'marked'
import { isEqual } from '../../../shared/merge-lists.ts'
import { onOneLine } from '../../../shared/title-text.ts'
import { type InlineImageItem, type InlineItem, type TextItem, textItem } from '../blocks/block-record.ts'
import { withoutColors } from './block-state.ts'
import { type DocumentLexer, MAY_BE_MARKUP } from './document-lexer.ts'
import { asHtml, BLANKS_AT_ENDS, blanksAsEntities, escapeMarkup, itemHtml } from './inline-html.ts'
import { plainText, readInline } from './inline-reader.ts'
import { MARKS, SIGN_CHARACTER } from './marks.ts'
import { storedInline } from './stored-form.ts'

/** A line break belongs to the text before it, but no link is written over its end. */
export function breaksBehindLinks(content: readonly InlineItem[]): readonly InlineItem[] {
  return content.flatMap(item => {
    const last = item.type === 'link' ? item.content.at(-1)! : undefined
    const [breaks] = /(?<=[^\n])\n+$/.exec(last?.text ?? '') ?? []
    if (item.type !== 'link' || !last || !breaks) return [item]
    const text = last.text.slice(0, -breaks.length)
    return [{ ...item, content: item.content.with(-1, { ...last, text }) }, textItem(breaks)]
  })
}

/** Where a text stands decides which of its characters would start something other than text. */
export type TextPlace = 'paragraph' | 'item' | 'quote' | 'heading' | 'cell'

/**
 * "sparing" has HTML only for what needs it, and not for all of a text that does; "html" stands in a block of HTML, where no
 * character is a mark.
 */
export type InlineWay = 'stored' | 'sparing' | 'html'

/**
 * Writes inline content so that it reads back the same. Nothing is escaped on suspicion: what was written is read again,
 * and only what came back as markup gets a backslash. Text that no Markdown mark can hold is written as HTML.
 */
export class InlineWriter {
  constructor(
    private readonly lexer: DocumentLexer,
    private readonly way: InlineWay = 'stored',
  ) {}

  write(content: readonly InlineItem[], place: TextPlace): string {
    const text = this.#write(content, place)
    return place === 'cell' ? text.replace(/\|/g, '\\|') : text
  }

  #write(content: readonly InlineItem[], place: TextPlace): string {
    const [first] = content
    if (!first) return ''
    if (this.way === 'html')
      return breaksBehindLinks(content)
        .map(item => itemHtml(item, escapeMarkup))
        .join('')
    if (content.length === 1 && first.type === 'text' && isPlainText(first))
      return escapeLineStart(first.text, place)
    const items = breaksBehindLinks(withoutColors(content))
    return this.#asMarkdown(items, place) ?? asHtml(items)
  }

  /** The same text with nothing left in its last line that could begin a link, a tag or code and end further down. */
  writeApart(text: string, content: readonly InlineItem[]): string {
    const items = breaksBehindLinks(withoutColors(content))
    const lineStart = text.lastIndexOf('\n') + 1
    const apart = text.slice(0, lineStart) + escapeBare(text.slice(lineStart), /[[<`]/)
    return this.#readsBack(apart, items, 'paragraph') ? apart : asHtml(items)
  }

  /** The description of an image, which other programs show as plain text. */
  writeLabel(text: string): string {
    const line = onOneLine(text)
    for (const label of [line, this.#escapeMarkup(line, true)]) {
      // A lone backtick, bracket or tag start could find its partner outside.
      if (
        /`|<[a-z/!?]/i.test(withoutEscapes(label)) ||
        !hasBalancedBrackets(label) ||
        endBackslash(label) !== label
      )
        continue
      if (plainText(this.lexer.inline(label, true)) === line) return label
    }
    return escapeAll(line).replace(/\./g, '\\.')
  }

  #asMarkdown(items: readonly InlineItem[], place: TextPlace): string | undefined {
    if (this.way !== 'sparing' && items.some(needsHtml)) return undefined
    for (const escapes of ['none', 'marks', 'all'] as const) {
      for (const bareLinks of [true, false]) {
        const text = this.#compose(items, place, escapes, bareLinks)
        if (text !== undefined && this.#readsBack(text, items, place)) return text
        if (!items.some(item => item.type === 'link')) break
      }
    }
    return undefined
  }

  #readsBack(text: string, items: readonly InlineItem[], place: TextPlace): boolean {
    // In a cell, a backslash before a pipe is the cell's own escape.
    if (place === 'cell' && /(?:^|[^\\])(?:\\\\)*\\\|/.test(text)) return false
    const read = readInline(this.lexer.inline(text), true) as InlineItem[]
    // Between two bold words the marks may stand around a blank, too.
    const content = this.way === 'sparing' ? storedInline([...read]) : read
    return isEqual(breaksBehindLinks(content), items)
  }

  #compose(
    items: readonly InlineItem[],
    place: TextPlace,
    escapes: Escapes,
    bareLinks: boolean,
  ): string | undefined {
    const lineEnd = place === 'heading' || place === 'cell' ? '<br>' : '\\\n'
    const writeText = (item: TextItem) =>
      needsHtml(item) ? sparingHtml(item) : this.#writeText(item, escapes, lineEnd)
    let text = ''
    for (const [index, item] of items.entries()) {
      if (item.type === 'text') text += writeText(item)
      else if (item.type === 'link') {
        const isBare = bareLinks || (this.way === 'sparing' && escapes !== 'all' && standsApart(items, index))
        text += this.#writeLink(item, escapes, isBare, writeText)
      } else
        text += item.type === 'inlineImage' && !needsHtml(item) ? this.#writeImage(item) : sparingHtml(item)
    }
    if (this.way === 'sparing') text = text.replace(BLANKS_AT_ENDS, blanksAsEntities)
    // Blanks at either end, and a line break there, don't survive as they are.
    if (/^\n|[ \t\n]$|[ \t]<br>|<br>(?:[ \t]|$)/.test(text)) return undefined
    const ended = endBackslash(text.replace(/^[ \t]+/gm, blanksAsEntities))
    return lineEnd === '<br>' ? escapeLineStart(ended, place) : escapeLines(ended, place)
  }

  #writeText({ text, styles }: TextItem, escapes: Escapes, lineEnd: string): string {
    const [style] = Object.keys(styles)
    return text
      .split('\n')
      .map(line => {
        if (!line) return ''
        if (style === 'code') return writeCode(line)
        const written =
          escapes === 'all' ? escapeAll(line) : escapes === 'marks' ? this.#escapeMarkup(line) : line
        const mark = signOf(style) ?? ''
        // A comment that begins here could end at the next one, which the blocks don't show.
        const apart = this.way === 'sparing' ? escapeBare(written, /<(?=!--)/) : written
        return mark + escapeBare(apart, LIKE_TAG) + mark
      })
      .join(lineEnd)
  }

  #writeImage({ props }: InlineImageItem): string {
    const image = this.writeImage(props)
    return props.href ? `[${image}](${writeAddress(props.href)})` : image
  }

  writeImage({ caption, name, url }: { caption: string; name: string; url: string }): string {
    const title = caption && ` "${escapeTitle(caption)}"`
    return `![${this.writeLabel(name)}](${(url || title) && writeAddress(url)}${title})`
  }

  #writeLink(
    { content, href }: Extract<InlineItem, { type: 'link' }>,
    escapes: Escapes,
    bareLinks: boolean,
    writeText: (item: TextItem) => string,
  ): string {
    const [first, ...rest] = content
    const isBare = first && rest.length === 0 && Object.keys(first.styles).length === 0
    if (bareLinks && isBare && [first.text, `http://${first.text}`, `mailto:${first.text}`].includes(href)) {
      return first.text
    }
    // Beside a letter it has to be told where the address ends.
    const isAddress = isBare && /^(?:https?:|[\w.!#$%&'*+/=?^`{|}~-]+@)[^\s<>]+$/.test(first.text)
    if (this.way === 'sparing' && isAddress && [first.text, `mailto:${first.text}`].includes(href))
      return `<${first.text}>`
    let label = content.map(writeText).join('')
    if (escapes === 'marks' && !hasBalancedBrackets(label)) label = escapeBare(label, /[[\]]/)
    return `[${label}](${writeAddress(href)})`
  }

  /** Puts a backslash before each character with which the reader would begin something other than text. */
  #escapeMarkup(text: string, isLabel = false): string {
    let escaped = ''
    let rest = text
    // A text of nothing but marks would be read over and over; there every mark may as well be escaped.
    const rounds = Math.min(60, Math.ceil(MAX_READ_AGAIN / text.length))
    for (let round = 0; round < rounds; round++) {
      const position = findMarkup(this.lexer.inline(escaped + rest, isLabel), escaped.length)
      if (position === undefined) return endBackslash(escaped + rest)
      const index = position - escaped.length
      escaped += `${rest.slice(0, index)}\\${rest[index]}`
      rest = rest.slice(index + 1)
    }
    return endBackslash(escaped + escapeAll(rest))
  }
}

/** What gets a backslash: what is markup in its own line, or all that could be with another one. */
type Escapes = 'none' | 'marks' | 'all'

const MARKUP = new RegExp(`${/[\\`[\]<>&$!:@]/.source}|${SIGN_CHARACTER.source}`, 'g')
const escapeAll = (text: string) => text.replace(MARKUP, '\\$&')

/** So many characters are read again, at most, to write a text with few backslashes. */
const MAX_READ_AGAIN = 300_000

/** A last backslash would escape whatever is written after the text. */
function endBackslash(text: string): string {
  return /(?<!\\)\\*$/.exec(text)![0].length % 2 === 1 ? `${text}\\` : text
}

/** We show a tag that nobody knows as text, but other programs show nothing in its place. */
const LIKE_TAG = /<(?=\/?[A-Za-z][A-Za-z\d-]*(?:\s[^<>]*)?>)/

const signOf = (style = '') => MARKS.get(style)?.signs?.[0]

function isPlainText({ text, styles }: TextItem): boolean {
  return !MAY_BE_MARKUP.test(text) && Object.keys(styles).every(style => style.endsWith('Color'))
}

function needsHtml(item: InlineItem): boolean {
  if (item.type === 'inlineMath') return true
  if (item.type === 'inlineImage') return item.props.width > 0 || item.props.height > 0
  if (item.type === 'link') return item.content.some(needsHtml)
  const styles = Object.keys(item.styles)
  return (
    item.text.includes('\u00a0') ||
    styles.length > 1 ||
    styles.some(style => style !== 'code' && !signOf(style))
  )
}

/** Where the first markup at or after `from` begins, in tokens that were read from the start of the text. */
function findMarkup(tokens: Token[], from: number): number | undefined {
  let offset = 0
  for (const token of tokens) {
    const end = offset + token.raw.length
    if (end > from) {
      if (token.type === 'text') {
        const entity = /&(?:#\d{1,7}|#x[\da-f]{1,6}|[a-z][a-z\d]*);/gi
        entity.lastIndex = Math.max(0, from - offset)
        const match = entity.exec(token.raw)
        if (match) return offset + match.index
      } else if (offset >= from) {
        return offset + markupStart(token)
      } else if (token.type !== 'escape') {
        // Its first character was just escaped, so something inside it is what remains.
        return from
      }
    }
    offset = end
  }
  return undefined
}

/** A bare address has no mark in front: its colon, dot or "@" makes it one. */
function markupStart(token: Token): number {
  const link = token as Tokens.Link
  if (token.type !== 'link' || token.raw.startsWith('[') || token.raw.startsWith('<')) return 0
  return Math.max(0, link.raw.search(/:|@|(?<=^www)\./i))
}

function writeCode(code: string): string {
  const runs = new Set(code.match(/`+/g)?.map(run => run.length))
  let length = 1
  while (runs.has(length)) length++
  const fence = '`'.repeat(length)
  const isPadded = /^`|`$/.test(code) || (/^ .* $/.test(code) && code.trim() !== '')
  return isPadded ? `${fence} ${code} ${fence}` : fence + code + fence
}

export function writeAddress(address: string): string {
  const encoded = address
    .replace(/[\r\n\t]/g, character => encodeURIComponent(character))
    .replace(/&(?=#?\w+;)/g, '&amp;')
  const isBare = encoded !== '' && !/[\s<>\\()\u0000-\u001f]/.test(encoded)
  return isBare ? encoded : `<${encoded.replace(/[<>\\]/g, '\\$&')}>`
}

function escapeTitle(title: string): string {
  return title
    .replace(/["\\]/g, '\\$&')
    .replace(/&(?=#?\w+;)/g, '&amp;')
    .replace(/\n/g, '&#10;')
}

function withoutEscapes(text: string): string {
  return text.replace(/\\[\s\S]/g, '')
}

/** Escapes these characters where nothing has escaped them yet. */
function escapeBare(text: string, characters: RegExp): string {
  return text.replace(new RegExp(`\\\\[\\s\\S]|${characters.source}`, 'g'), match =>
    match.length > 1 ? match : `\\${match}`,
  )
}

function hasBalancedBrackets(text: string): boolean {
  let depth = 0
  for (const [bracket] of withoutEscapes(text).matchAll(/[[\]]/g)) {
    depth += bracket === '[' ? 1 : -1
    if (depth < 0) return false
  }
  return depth === 0
}

const ALERT_START = /^\[!(?:NOTE|TIP|IMPORTANT|WARNING|CAUTION)\]/
const INLINE_TAGS = ['a', 'abbr', 'img', 'span', ...[...MARKS.values()].map(({ element }) => element)]

const BLOCK_START = new RegExp(
  [
    '#{1,6}(?=[ \\t]|$)', // heading
    '[-+*](?=[ \\t]|$)', // list item
    '>',
    '`{3,}|~{3,}', // code
    '([-*_])(?:[ \\t]*\\1){2,}[ \\t]*$', // divider
    '(?:=+|-+)[ \\t]*$', // underline of a heading
    '[|:-][|: \\t-]*$', // second row of a table
    `<(?!https?://|[^\\s<>]+@|(?:${INLINE_TAGS.join('|')})\\b[^<>]*>)[a-z/!?]`, // block of HTML
    '\\[(?:\\\\.|[^\\]\\\\])*(?:\\]:|\\\\?$)', // address of a label, which may end on a later line
    ':(?=[ \\t])', // definition of a term
    '\\$\\$', // formula
  ]
    .map(pattern => `(?:${pattern})`)
    .join('|'),
  'iy',
)

/** Keeps the first characters of a line from making a block of it. */
function escapeLineStart(text: string, place: TextPlace): string {
  if (place === 'cell') return text
  if (place === 'heading') return text.replace(/(^|[ \t])(#+)$/, '$1\\$2')
  if (place === 'item' && /^\[[ xX]\](?:[ \t]|$)/.test(text)) return `\\${text}`
  if (place === 'quote' && ALERT_START.test(text)) return `\\${text}`
  const number = /^(\d{1,9})([.)])(?=[ \t]|$)/.exec(text)
  if (number) return `${number[1]}\\${text.slice(number[1]!.length)}`
  BLOCK_START.lastIndex = 0
  return BLOCK_START.test(text) ? `\\${text}` : text
}

function escapeLines(text: string, place: TextPlace): string {
  return text
    .split('\n')
    .map((line, index) => escapeLineStart(line, index === 0 || place !== 'item' ? place : 'paragraph'))
    .join('\n')
}

/** A bare address ends with a blank, or with marks before one, and begins behind a blank, which a line can't begin with. */
function standsApart(items: readonly InlineItem[], index: number): boolean {
  const textOf = (start: number, end: number) =>
    items
      .slice(Math.max(0, start), end)
      .map(item => (item.type === 'text' ? item.text : 'x'))
      .join('')
  return (
    /(?:^|[\n(]|[^\s][ \t]+)$/.test(textOf(index - 2, index)) &&
    /^[,.;:!?)]*(?:[ \t]|$)/.test(textOf(index + 1, index + 3))
  )
}

/** What other programs know, where it is read as the same here. */
function sparingHtml(item: InlineItem): string {
  if (item.type === 'inlineMath') return `$${item.props.expression}$`
  // Of footnotes beside each other the numbers are one text.
  const isFootnote = item.type === 'text' && item.styles.superscript && /^(?:\[[^[\]\s]+\])+$/.test(item.text)
  return isFootnote ? item.text.replaceAll('[', '[^') : itemHtml(item)
}
