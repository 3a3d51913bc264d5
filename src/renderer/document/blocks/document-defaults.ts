import { isRecord } from '../../../shared/unknown-values.ts'
import { isBlockType } from './block-kinds.ts'
import { type BlockMaker, type BlockRecord, toInlineItems } from './block-record.ts'
import { normalizeCallouts } from './callout.ts'
import { normalizeCodeBlockLanguages } from './code-languages.ts'
import { ensureDocumentTitleHeading, type TitledBlock } from './document-title.ts'
import { flattenGalleries } from './gallery.ts'

const LIST_ITEM_TYPES = new Set(['bulletListItem', 'checkListItem', 'numberedListItem', 'toggleListItem'])

export function isListItemType(type: unknown): boolean {
  return LIST_ITEM_TYPES.has(type as string)
}

/**
 * A marker and its text stay side by side only on the left. Takes a block, or a list of them, with its children; what
 * needs no change stays the same object.
 */
export function forceListItemsLeftAligned<Value>(value: Value): Value {
  if (Array.isArray(value)) {
    const items = value.map(item => forceListItemsLeftAligned(item))
    return items.some((item, index) => item !== value[index]) ? (items as Value) : value
  }
  if (!isRecord(value)) return value
  const props = isRecord(value.props) ? value.props : undefined
  const isRight = !isListItemType(value.type) || props?.textAlignment === 'left'
  const children = Array.isArray(value.children) ? forceListItemsLeftAligned(value.children) : value.children
  if (isRight && children === value.children) return value
  const block: Record<string, unknown> = { ...value }
  if (children) block.children = children
  if (!isRight) block.props = { ...props, textAlignment: 'left' }
  return block as Value
}

/** A new document: its title and a line to write on. Every call gives records of its own. */
export function createTitledDocumentBlocks(title = 'Untitled'): TitledBlock[] {
  return [
    { type: 'heading', props: { level: 1 }, content: title },
    { type: 'paragraph', content: [] },
  ]
}

/** What only other programs or later versions know stays as its words. Blocks without any can't be shown. */
function withKnownBlocks(blocks: readonly TitledBlock[]): TitledBlock[] {
  return blocks.flatMap(block => {
    const children = Array.isArray(block.children) ? withKnownBlocks(block.children) : []
    if (isBlockType(block.type)) return [children.length > 0 ? { ...block, children } : block]
    const content = toInlineItems(block.content)
    const words = content.length > 0 ? [{ content, id: block.id, type: 'paragraph' }, ...children] : children
    return words.length > 0 ? words : [block]
  })
}

/** Makes a block list of a document on a canvas, whatever was stored there, ready for the editor. */
export function normalizeDocumentShapeBlocks(stored: unknown, make: BlockMaker): TitledBlock[] {
  if (!Array.isArray(stored) || stored.length === 0) return createTitledDocumentBlocks()
  const blocks = normalizeCodeBlockLanguages(withKnownBlocks(flattenGalleries<TitledBlock>(stored)))
  return normalizeCallouts(ensureDocumentTitleHeading(blocks) as BlockRecord[], make)
}
