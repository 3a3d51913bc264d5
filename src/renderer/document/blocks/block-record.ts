/**
 * The editor kit's block records as plain data. The kit's own types follow the schema through five type parameters;
 * code that walks any block tree needs only what is here.
 */

import { isRecord } from '../../../shared/unknown-values.ts'

/** Styles without a value are `true`; colours and abbreviations carry their text. */
export type InlineStyles = Record<string, boolean | string>

export interface TextItem {
  type: 'text'
  text: string
  styles: InlineStyles
}

export interface LinkItem {
  type: 'link'
  href: string
  content: TextItem[]
}

export interface InlineMathItem {
  type: 'inlineMath'
  props: { expression: string }
  content?: undefined
}

/** A picture within a line. */
export interface InlineImageItem {
  type: 'inlineImage'
  props: { caption: string; height: number; href: string; name: string; url: string; width: number }
  content?: undefined
}

export type InlineItem = TextItem | LinkItem | InlineMathItem | InlineImageItem

export interface TableCellRecord {
  type: 'tableCell'
  content: InlineItem[]
  props: {
    colspan: number
    rowspan: number
    backgroundColor: string
    textColor: string
    textAlignment: string
  }
}

export interface TableContentRecord {
  type: 'tableContent'
  columnWidths: (number | undefined)[]
  headerRows: number | undefined
  headerCols: number | undefined
  rows: { cells: TableCellRecord[] }[]
}

export interface BlockRecord {
  id: string
  type: string
  props: Record<string, unknown>
  content: InlineItem[] | TableContentRecord | undefined
  children: BlockRecord[]
}

export function textItem(text: string, styles: InlineStyles = {}): TextItem {
  return { type: 'text', text, styles }
}

function isInlineItem(value: unknown): value is InlineItem {
  if (!isRecord(value)) return false
  if (value.type === 'text') return typeof value.text === 'string' && isRecord(value.styles)
  if (value.type === 'inlineMath') return isRecord(value.props) && typeof value.props.expression === 'string'
  if (value.type === 'inlineImage') return isRecord(value.props) && typeof value.props.url === 'string'
  return value.type === 'link' && typeof value.href === 'string' && Array.isArray(value.content)
    ? value.content.every(part => isInlineItem(part) && part.type === 'text')
    : false
}

/** Inline content as a list, however it was given: the kit also takes text alone, and records may be older or newer. */
export function toInlineItems(content: unknown): InlineItem[] {
  if (typeof content === 'string') return content ? [textItem(content)] : []
  if (!Array.isArray(content)) return []
  if (content.every(isInlineItem)) return content
  return content.flatMap((item): InlineItem[] => {
    if (!isRecord(item)) return toInlineItems(item)
    const { type, text, styles, href, props } = item
    if (type === 'link') {
      const label = toInlineItems(item.content).filter(part => part.type === 'text')
      return [{ type, href: String(href ?? ''), content: label }]
    }
    if (type === 'inlineImage') return [inlineImage(isRecord(props) ? props : {})]
    if (type === 'inlineMath') {
      const expression = isRecord(props) ? String(props.expression ?? '') : ''
      return [{ type, props: { expression }, content: undefined }]
    }
    return typeof text === 'string'
      ? [textItem(text, isRecord(styles) ? (styles as InlineStyles) : {})]
      : toInlineItems(item.content)
  })
}

export function inlineImage(props: Record<string, unknown>): InlineImageItem {
  const text = (name: string) => (typeof props[name] === 'string' ? props[name] : '')
  const size = (name: string) => Math.max(0, Number(props[name]) || 0)
  const names = { caption: text('caption'), href: text('href'), name: text('name'), url: text('url') }
  return {
    type: 'inlineImage',
    props: { ...names, height: size('height'), width: size('width') },
    content: undefined,
  }
}

/** The text of inline content as a person sees it. */
export function inlineText(content: readonly InlineItem[]): string {
  return content
    .map(item => {
      if (item.type === 'text') return item.text
      if (item.type === 'link') return inlineText(item.content)
      return item.type === 'inlineImage' ? item.props.name : item.props.expression
    })
    .join('')
}

const random = new Uint8Array(16 * 256)
let used = random.length

/** As `crypto.randomUUID`, which takes as long as reading the text of a block does. */
function newBlockId(): string {
  if (used === random.length) {
    crypto.getRandomValues(random)
    used = 0
  }
  let id = ''
  for (let place = 0; place < 16; place++) {
    let byte = random[used++]!
    if (place === 6) byte = (byte & 0x0f) | 0x40
    if (place === 8) byte = (byte & 0x3f) | 0x80
    id += (place === 4 || place === 6 || place === 8 || place === 10 ? '-' : '') + HEX[byte]
  }
  return id
}

const HEX = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'))

/** What the schema tells about a block type, as far as making a block of it goes. */
export interface BlockSchemaSource {
  schema: {
    blockSchema: Record<string, { propSchema: Record<string, { default?: unknown }> }>
    styleSchema: Record<string, unknown>
  }
}

export type BlockMaker = (
  type: string,
  props?: Record<string, unknown>,
  content?: BlockRecord['content'],
  children?: BlockRecord[],
) => BlockRecord

/** Makes whole blocks, as the editor would give them back: with an id and every prop that has a default. */
export function createBlockMaker({ schema }: BlockSchemaSource): BlockMaker {
  const defaults = new Map<string, Record<string, unknown>>()
  const defaultsOf = (type: string) => {
    let props = defaults.get(type)
    if (!props) {
      const specs = Object.entries(schema.blockSchema[type]?.propSchema ?? {})
      props = Object.fromEntries(
        specs.filter(([, spec]) => spec.default !== undefined).map(([name, spec]) => [name, spec.default]),
      )
      defaults.set(type, props)
    }
    return props
  }
  return (type, props, content, children = []) => {
    const allProps = { ...defaultsOf(type) }
    for (const name in props) {
      if (props[name] !== undefined) allProps[name] = props[name]
    }
    return { id: newBlockId(), type, props: allProps, content, children }
  }
}
