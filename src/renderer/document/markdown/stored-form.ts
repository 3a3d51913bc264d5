import { ASSET_URL_PREFIX, isSupportedMediaUrl } from '../../../shared/document/index.ts'
import { onOneLine } from '../../../shared/title-text.ts'
import { isRecord } from '../../../shared/unknown-values.ts'
import { fenceOf } from '../blocks/block-kinds.ts'
import {
  type BlockMaker,
  type BlockRecord,
  type InlineItem,
  type TableCellRecord,
  type TableContentRecord,
  type TextItem,
  textItem,
  toInlineItems,
} from '../blocks/block-record.ts'
import { canonicalCodeLanguage } from '../blocks/code-languages.ts'
import { forceListItemsLeftAligned, isListItemType } from '../blocks/document-defaults.ts'
import { flattenGalleries } from '../blocks/gallery.ts'
import { isAllowedLinkAddress } from '../blocks/link-address.ts'
import { strictHttpUrl } from '../blocks/link-preview.ts'
import { canonicalMultiTableText } from '../blocks/multi-table-text.ts'
import { COLOR_STYLES } from './block-state.ts'
import { haveSameStyles, InlineBuilder } from './inline-builder.ts'
import { MARKS } from './marks.ts'
import { tableCell } from './table-blocks.ts'
import { quoteBlock, trimInline } from './text-blocks.ts'

/**
 * The blocks as they will be read back. Markdown has no place for some of what blocks can be; it is settled here, before
 * anything is written, because the trailers name blocks by their position in the list that the reader will have.
 */
export function storedForm(blocks: readonly unknown[], make: BlockMaker): BlockRecord[] {
  const records = forceListItemsLeftAligned(flattenGalleries(blocks)).filter(isRecord)
  return storedSiblings(records.map(completeBlock), make, true)
}

/** A callout that is an alert of the text, whose blocks are stored like those around it and not as a whole. */
export function storedAlert(block: BlockRecord, make: BlockMaker): BlockRecord {
  return block.type === 'callout' ? { ...block, children: storedSiblings(block.children, make, true) } : block
}

/** Callers may hold a list that no editor has filled in yet: text as a string, no props, no children. */
function completeBlock(value: Record<string, unknown>): BlockRecord {
  const { id, type, props, content, children } = value
  return {
    id: typeof id === 'string' ? id : '',
    type: typeof type === 'string' ? type : 'paragraph',
    props: isRecord(props) ? props : {},
    content: completeContent(content),
    children: Array.isArray(children) ? children.filter(isRecord).map(completeBlock) : [],
  }
}

function completeContent(content: unknown): BlockRecord['content'] {
  if (content === undefined) return undefined
  return isRecord(content) ? (content as unknown as TableContentRecord) : toInlineItems(content)
}

function storedSiblings(blocks: readonly BlockRecord[], make: BlockMaker, isTop: boolean): BlockRecord[] {
  return withFirstNumbers(blocks.flatMap(block => storedBlock(block, make, isTop)))
}

/** Only the first number of a list is stored; the others follow from it. */
export function withFirstNumbers(blocks: readonly BlockRecord[]): BlockRecord[] {
  return blocks.map((block, index) => {
    if (block.type !== 'numberedListItem') return block
    const { start, ...props } = block.props
    const isCounted = start === undefined || start === null || start === 1
    return isCounted || blocks[index - 1]?.type === 'numberedListItem' ? { ...block, props } : block
  })
}

function storedBlock(block: BlockRecord, make: BlockMaker, isTop: boolean): BlockRecord[] {
  if (fenceOf(block.type)?.holdsBlocks) return [block]
  const children = storedSiblings(
    block.children,
    make,
    isTop && !isListItemType(block.type) && block.type !== 'quote',
  )
  if (isListItemType(block.type)) {
    const content = storedInline(block.content)
    const picture = pictureAlone(content, make)
    return [
      { ...block, ...(picture ? { content: [], children: [picture, ...children] } : { content, children }) },
    ]
  }
  if (block.type === 'quote') {
    const content = storedInline(block.content)
    const own = pictureAlone(content, make) ?? make('paragraph', {}, content)
    const quote = quoteBlock(content.length > 0 ? [own, ...children] : children, make)
    return [{ ...quote, id: block.id, props: block.props }]
  }
  // Below any other block nothing can be nested: what was follows it.
  return [...storedLeaf({ ...block, children: [] }, make, isTop), ...children]
}

function storedLeaf(block: BlockRecord, make: BlockMaker, isTop: boolean): BlockRecord[] {
  const { props, type } = block
  switch (type) {
    case 'table':
      return [{ ...block, content: storedTable(block.content) }]
    case 'codeBlock': {
      const displayMath = isTop && props.displayMath === true && props.language === 'latex'
      const text = Array.isArray(block.content)
        ? block.content.map(item => (item.type === 'text' ? item.text : ''))
        : []
      const code = text.join('').replace(/\r\n?/g, '\n')
      return [
        {
          ...block,
          props: { ...props, language: canonicalCodeLanguage(String(props.language)), displayMath },
          content: code ? [textItem(code)] : [],
        },
      ]
    }
    case 'image':
      return props.showPreview === false && props.url ? hiddenImage(block, make) : [shownImage(block)]
    case 'audio':
    case 'file':
    case 'pdf':
    case 'video': {
      const url = storedMediaAddress(props.url)
      return url === undefined ? linkInstead(block, make) : [{ ...block, props: { ...props, url } }]
    }
    case 'linkPreview': {
      const url = strictHttpUrl(String(props.url))
      return url === null ? linkInstead(block, make) : [{ ...block, props: { ...props, url } }]
    }
    case 'multiTable':
      return [{ ...block, props: { ...props, document: canonicalMultiTableText(String(props.document)) } }]
    default: {
      if (block.content === undefined) return [block]
      const content = storedInline(block.content)
      const picture = type === 'paragraph' ? pictureAlone(content, make, props) : undefined
      return [picture ? { ...picture, id: block.id } : { ...block, content }]
    }
  }
}

/** A picture that has a line to itself is a block, also where the words beside it were deleted. */
function pictureAlone(
  content: readonly InlineItem[],
  make: BlockMaker,
  { textAlignment }: Record<string, unknown> = {},
): BlockRecord | undefined {
  if (!content.some(({ type }) => type === 'inlineImage')) return undefined
  const [only, ...others] = trimInline(content)
  if (only?.type !== 'inlineImage' || others.length > 0 || only.props.href) return undefined
  const { caption, name, url, width } = only.props
  return make('image', { caption, name, previewWidth: width || undefined, textAlignment, url })
}

function shownImage(block: BlockRecord): BlockRecord {
  const name = onOneLine(String(block.props.name ?? ''))
  return { ...block, props: { ...block.props, name, showPreview: true } }
}

/** An image that shows only its name is stored as what it looks like: a file, or a link. */
function hiddenImage(block: BlockRecord, make: BlockMaker): BlockRecord[] {
  const { backgroundColor, caption, name, url } = block.props
  return String(url).startsWith(ASSET_URL_PREFIX)
    ? [make('file', { backgroundColor, caption, name, url })]
    : linkInstead(block, make)
}

/** People type and paste any address. Undefined for one that the reader would not show media from. */
function storedMediaAddress(url: unknown): string | undefined {
  const address = String(url ?? '')
    .trim()
    .replace(/\s/g, encodeURIComponent)
  return address === '' || isSupportedMediaUrl(address) ? address : undefined
}

/** What can't be stored as the block that it is keeps its name, address and caption. */
function linkInstead({ props }: BlockRecord, make: BlockMaker): BlockRecord[] {
  const { caption, name, title, url } = props as Record<string, string | undefined>
  const label = textItem(name || title || url || '')
  return [
    make('paragraph', {}, storedInline(url ? [{ type: 'link', href: url, content: [label] }] : [label])),
    ...(caption ? [make('paragraph', {}, storedInline([textItem(caption)]))] : []),
  ]
}

/** Neighbours of one style become one text, and a link that would run a script becomes its text. */
export function storedInline(content: BlockRecord['content']): InlineItem[] {
  if (!Array.isArray(content)) return []
  if (content.every(isInStoredForm)) return content
  const safe = content.flatMap(item => (item.type === 'link' && !isLink(item) ? item.content : [item]))
  return withoutLastBlanks(joined(joined(withoutLastBlanks(safe)).flatMap(withBlanksOutside)))
}

/** Nobody sees where a blank leads to, such as one behind a picture that is a link. */
const isLink = ({ content, href }: Extract<InlineItem, { type: 'link' }>) =>
  isAllowedLinkAddress(href) && content.some(({ text }) => /[^ \t\n]/.test(text))

function joined(items: readonly InlineItem[]): InlineItem[] {
  const builder = new InlineBuilder()
  builder.add(items)
  return builder.pieces as InlineItem[]
}

/** Nobody sees whether a blank is bold, and Markdown's signs have to touch the words. */
const isUnseenOnBlanks = (style: string) => MARKS.get(style)?.signs !== undefined

const LAST_BLANKS = /(?<![ \t\n])[ \t\n]+$/

function withBlanksOutside(item: InlineItem): InlineItem[] {
  if (item.type === 'link')
    return [{ ...item, content: joined(item.content.flatMap(withBlanksOutside)) as TextItem[] }]
  if (item.type !== 'text') return [item]
  const before = /^[ \t\n]*/.exec(item.text)![0]
  const text = item.text.slice(before.length).replace(LAST_BLANKS, '')
  const after = item.text.slice(before.length + text.length)
  const names = Object.keys(item.styles)
  if (!(before || after) || !names.some(isUnseenOnBlanks) || names.includes('code')) return [item]
  const styles = Object.fromEntries(Object.entries(item.styles).filter(([name]) => !isUnseenOnBlanks(name)))
  return [textItem(before, styles), textItem(text, item.styles), textItem(after, styles)]
}

/** Blanks that were typed last wait for the next word. */
function withoutLastBlanks(items: InlineItem[]): InlineItem[] {
  const last = items.at(-1)
  // The editor counts a line end behind a link to the link.
  if (last?.type === 'link' && last.content.at(-1)?.text.endsWith('\n')) {
    const label = last.content.at(-1)!
    const text = label.text.replace(/\n+$/, '')
    const content = [...last.content.slice(0, -1), ...(text ? [{ ...label, text }] : [])]
    return [...items.slice(0, -1), { ...last, content }]
  }
  if (last?.type !== 'text' || !/[ \t\n]$/.test(last.text)) return items
  // A line end isn't seen in any style.
  const text = last.text.replace(hasUnseenBlanks(last) ? LAST_BLANKS : /\n$/, '')
  if (text === last.text) return items
  return text ? [...items.slice(0, -1), { ...last, text }] : withoutLastBlanks(items.slice(0, -1))
}

/** Colours stand beside the text, which has no such blanks. */
function hasUnseenBlanks({ styles }: TextItem): boolean {
  return Object.keys(styles).every(name => isUnseenOnBlanks(name) || COLOR_STYLES.has(name))
}

/** Most content is: then it need not be built again, which is most of what a save would do. */
function isInStoredForm(item: InlineItem, index: number, content: readonly InlineItem[]): boolean {
  const before = content[index - 1]
  if (item.type === 'text') {
    const { styles, text } = item
    if (text === '' || text[0] === '\n' || text.includes('\r')) return false
    const isLast = index === content.length - 1
    if (/^[ \t]|[ \t\n]$/.test(text) && (isLast || Object.keys(styles).some(isUnseenOnBlanks))) return false
    if (before?.type === 'text' && haveSameStyles(before.styles, styles)) return false
    return !Object.values(styles).includes(false)
  }
  if (item.type === 'inlineMath' || item.type === 'inlineImage') return true
  const { content: label, href } = item
  if (before?.type === 'link' && before.href === href) return false
  return label.length > 0 && isLink(item) && label.every(isInStoredForm)
}

/** A grid of single cells: a merged cell keeps its text in its first place. Header columns have no Markdown. */
function storedTable(content: BlockRecord['content']): TableContentRecord {
  const table = content as TableContentRecord
  const rows: TableCellRecord[][] = (table.rows ?? []).map(() => [])
  for (const [rowIndex, row] of (table.rows ?? []).entries()) {
    let column = 0
    for (const value of row.cells as unknown[]) {
      while (rows[rowIndex]![column]) column++
      const cell = isRecord(value) ? (value as unknown as TableCellRecord) : undefined
      const props = { ...tableCell({ content: [] }).props, ...cell?.props }
      const stored = storedInline(toInlineItems(cell ? cell.content : value))
      for (let down = 0; down < props.rowspan && rowIndex + down < rows.length; down++) {
        for (let across = 0; across < props.colspan; across++) {
          const isFirst = down === 0 && across === 0
          rows[rowIndex + down]![column + across] = {
            type: 'tableCell',
            content: isFirst ? stored : [],
            props: { ...props, colspan: 1, rowspan: 1 },
          }
        }
      }
    }
  }
  const columnCount = Math.max(1, ...rows.map(row => row.length))
  return {
    type: 'tableContent',
    columnWidths: Array.from(
      { length: columnCount },
      (_, column) => table.columnWidths?.[column] ?? undefined,
    ),
    headerRows: table.headerRows ? 1 : undefined,
    // Of a single row that is a header, the editor says that all its columns are.
    headerCols: table.headerCols && rows.length > 1 ? 1 : undefined,
    rows: rows.map(cells => ({
      cells: Array.from({ length: columnCount }, (_, column) => cells[column] ?? tableCell({ content: [] })),
    })),
  }
}
