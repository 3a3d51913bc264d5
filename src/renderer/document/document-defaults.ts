import { isRecord } from './block-record.ts'

const LIST_ITEM_TYPES = new Set(['bulletListItem', 'checkListItem', 'numberedListItem', 'toggleListItem'])

export function isListItemType(type: unknown): boolean {
  return LIST_ITEM_TYPES.has(type as string)
}

/** A marker and its text stay side by side only on the left. Takes a block, or a list of them, with its children. */
export function forceListItemsLeftAligned<Value>(value: Value): Value {
  if (Array.isArray(value)) return value.map(item => forceListItemsLeftAligned(item)) as Value
  if (!isRecord(value)) return value
  const block: Record<string, unknown> = { ...value }
  if (Array.isArray(value.children)) block.children = forceListItemsLeftAligned(value.children)
  if (isListItemType(value.type)) {
    block.props = { ...(isRecord(value.props) && value.props), textAlignment: 'left' }
  }
  return block as Value
}
