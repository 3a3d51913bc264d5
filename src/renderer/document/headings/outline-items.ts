import { type BlockRecord, inlineText } from '../blocks/block-record.ts'

/** The headings of a document as its outline lists them. */

export interface OutlineItem {
  id: string
  level: number
  text: string
}

type HeadingBlock = Pick<BlockRecord, 'content' | 'id' | 'props' | 'type'>

const MAX_INDENT = 2

const headingText = ({ content }: HeadingBlock): string =>
  Array.isArray(content) ? inlineText(content).trim() : ''

export function outlineItemOf(block: HeadingBlock, isFirst: boolean): OutlineItem | undefined {
  if (block.type !== 'heading') return undefined
  const stored = Number(block.props.level)
  const level = Number.isFinite(stored) ? Math.min(6, Math.max(1, stored)) : 1
  const text = headingText(block)
  return block.id && text && !(isFirst && level === 1) ? { id: block.id, level, text } : undefined
}

export function outlineItemsOf(blocks: readonly HeadingBlock[]): OutlineItem[] {
  return blocks.flatMap((block, index) => outlineItemOf(block, index === 0) ?? [])
}

export function documentTitleText(blocks: readonly HeadingBlock[]): string | undefined {
  const [first] = blocks
  const isTitle = first?.type === 'heading' && first.props.level === 1
  return (isTitle && headingText(first)) || undefined
}

/** How far each item stands in: below the nearest one above it that has a higher level. */
export function outlineIndentLevels(items: readonly Pick<OutlineItem, 'level'>[]): number[] {
  const above: number[] = []
  return items.map(({ level }) => {
    while (above.length > 0 && above.at(-1)! >= level) above.pop()
    return Math.min(MAX_INDENT, above.push(level) - 1)
  })
}

export function isSameOutline(some: readonly OutlineItem[], others: readonly OutlineItem[]): boolean {
  return (
    some.length === others.length &&
    some.every(({ id, level, text }, index) => {
      const other = others[index]!
      return id === other.id && level === other.level && text === other.text
    })
  )
}
