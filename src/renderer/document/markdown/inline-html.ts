import type { InlineImageItem, InlineItem, InlineStyles } from '../blocks/block-record.ts'
import { MARKS, SIGN_CHARACTER } from './marks.ts'

/** Inline HTML in which no character is left that Markdown could take for a mark. */
export function asHtml(items: readonly InlineItem[]): string {
  // Elsewhere these two are harmless, but here "2)" begins a list and ":" a definition.
  const html = items
    .map(item => itemHtml(item))
    .join('')
    .replace(/^(\d*)([):])/, (_, digits, mark) => `${digits}&#${mark.charCodeAt(0)};`)
  // Blanks at the ends of a line would be cut off; a line of blanks or a lone line break would be no text at all.
  const kept = html.replace(BLANKS_AT_ENDS, blanksAsEntities)
  return /^(?:&nbsp;|&#32;|&#9;|\s|<br>)*$/.test(kept) ? `<span>${kept}</span>` : kept
}

export const BLANKS_AT_ENDS = /(?<![ \t])[ \t]+(?=\\\n|<br>|$)|(?<=^|\\\n|<br>)[ \t]+/g

export function blanksAsEntities(blanks: string): string {
  return blanks.replace(/ /g, '&#32;').replace(/\t/g, '&#9;')
}

export function itemHtml(item: InlineItem, escapeText = escapeHtmlText): string {
  if (item.type === 'inlineMath') {
    return `<span data-corvana-inline-math="${escapeAttribute(item.props.expression)}"></span>`
  }
  if (item.type === 'inlineImage') return imageHtml(item.props)
  if (item.type === 'link') {
    return `<a href="${escapeAttribute(item.href)}">${item.content.map(part => itemHtml(part, escapeText)).join('')}</a>`
  }
  return styledHtml(escapeText(item.text), item.styles)
}

function imageHtml({ caption, height, href, name, url, width }: InlineImageItem['props']): string {
  const attributes = { src: url, alt: name, title: caption, width: width || '', height: height || '' }
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== '')
    .map(([key, value]) => ` ${key}="${escapeAttribute(String(value))}"`)
  const image = `<img${written.join('')}>`
  return href ? `<a href="${escapeAttribute(href)}">${image}</a>` : image
}

function styledHtml(text: string, styles: InlineStyles): string {
  const { abbreviation } = styles
  const inner =
    typeof abbreviation === 'string' ? `<abbr title="${escapeAttribute(abbreviation)}">${text}</abbr>` : text
  const elements = [...MARKS].flatMap(([style, { element }]) => (styles[style] ? element : []))
  return elements.reduceRight((html, element) => `<${element}>${html}</${element}>`, inner)
}

const HTML_ENTITIES: Record<string, string> = {
  '\n': '<br>',
  '\u00a0': '&nbsp;',
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/** The dollar sign would make a formula, the colon of "://" a link. */
const MARKUP = new RegExp(`${/[\n\u00a0&<>"'\\`[\]{}#.!|$-]|:(?=\/\/)/.source}|${SIGN_CHARACTER.source}`, 'g')

const escapeHtmlText = (text: string) => text.replace(MARKUP, escapeCharacter)

/** Of several blanks HTML shows one. */
export const escapeMarkup = (text: string) =>
  text.replace(/[\n\u00a0&<>]/g, escapeCharacter).replace(/(?<= ) /g, '&nbsp;')

function escapeAttribute(text: string): string {
  // A pipe would end a table's cell.
  return text.replace(/[&<>"'|]/g, escapeCharacter).replace(/\n/g, '&#10;')
}

function escapeCharacter(character: string): string {
  return HTML_ENTITIES[character] ?? `&#${character.charCodeAt(0)};`
}
