import { type BlockRecord, type BlockSchemaSource, createBlockMaker } from '../blocks/block-record.ts'
import { DocumentLexer } from '../markdown/document-lexer.ts'
import { parseHtml, readElement } from '../markdown/html-reader.ts'
import { noteColors } from './copied-colors.ts'

export function htmlToBlocks(source: BlockSchemaSource, html: string): BlockRecord[] {
  const root = parseHtml(html)
  noteColors(root)
  tidyCopied(root)
  return readElement(root, {}, { lexer: new DocumentLexer(), make: createBlockMaker(source), source })
}

/** What was copied from a page. How it looked there, which browsers write into it, is the page's and not the text's. */
function tidyCopied(root: Element): void {
  // Before the style is changed: browsers then forget what they don't know in it.
  for (const item of root.querySelectorAll('p[style*="mso-list"]'))
    if (root.contains(item)) readListFrom(item)
  for (const element of root.querySelectorAll<HTMLElement>('[align], [style]')) {
    element.removeAttribute('align')
    element.style.removeProperty('text-align')
  }
  // Browsers end what they copy with a line break of their own.
  for (const element of root.querySelectorAll('.Apple-interchange-newline')) element.remove()
  // The picture of a checkbox.
  for (const element of root.querySelectorAll('li[role=checkbox] > img')) element.remove()
  tidyBlanks(root)
}

const NUMBER = /^\s*\(?(?:(\d+)|[a-z]|[ivxlc]+)[.)]/i
const levelOf = (item: Element | null) =>
  item?.localName === 'p'
    ? /mso-list:[^;]*\blevel(\d)/.exec(item.getAttribute('style') ?? '')?.[1]
    : undefined

/** Word writes the items of a list as paragraphs, each with its level and with its marker as text. */
function readListFrom(first: Element): void {
  if (levelOf(first) === undefined) return
  const place = first.ownerDocument.createComment('')
  first.before(place)
  /** The lists that are open, the outermost first. */
  const open: { level: number; list: Element }[] = []
  for (let item: Element | null = first; item; ) {
    const level = Number(levelOf(item))
    if (!level) break
    const next: Element | null = item.nextElementSibling
    const marker = item.querySelector('[style*="mso-list:Ignore" i], [style*="mso-list: Ignore" i]')
    const [isNumbered, number] = NUMBER.exec(marker?.textContent ?? '') ?? []
    const name = isNumbered ? 'ol' : 'ul'
    marker?.remove()
    while (open.length > 1 && open.at(-1)!.level > level) open.pop()
    let inner = open.at(-1)
    if (!inner || inner.level < level || inner.list.localName !== name) {
      const isDeeper = inner !== undefined && inner.level < level
      if (inner && !isDeeper) open.pop()
      const list = first.ownerDocument.createElement(name)
      if (number) list.setAttribute('start', number)
      const parent = isDeeper ? inner!.list.lastElementChild! : open.at(-1)?.list.lastElementChild
      if (parent) parent.append(list)
      else place.before(list)
      inner = { level, list }
      open.push(inner)
    }
    const entry = first.ownerDocument.createElement('li')
    entry.append(...item.childNodes)
    inner.list.append(entry)
    item.remove()
    item = next
  }
  place.remove()
}

/** Non-breaking blanks that only keep others from being left out. Between two words somebody has meant them. */
function tidyBlanks(root: Element): void {
  // A word processor writes one into each empty line.
  for (const line of root.querySelectorAll('p')) {
    const text = line.textContent ?? ''
    const isEmpty = text.includes('\u00a0') && text.trim() === '' && !line.querySelector('img')
    if (isEmpty) line.replaceChildren(root.ownerDocument.createElement('br'))
  }
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) {
    const text = walker.currentNode as Text
    if (/[^ \t\r\n\f]/.test(text.data) && !text.parentElement?.closest('pre, code')) texts.push(text)
  }
  for (const [index, text] of texts.entries()) {
    let { data } = text
    data = data.replace(/[ \u00a0]{2,}/g, blanks => (blanks.includes('\u00a0') ? ' ' : blanks))
    // At both ends of all they are blanks that were copied along.
    if (index > 0) data = data.replace(/^\u00a0/, ' ')
    if (index < texts.length - 1) data = data.replace(/\u00a0$/, ' ')
    if (data !== text.data) text.data = data
  }
}
