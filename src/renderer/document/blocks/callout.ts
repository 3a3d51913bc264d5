import { type BlockMaker, type BlockRecord, toInlineItems } from './block-record.ts'

export const DEFAULT_CALLOUT_EMOJI = '💡'

/** GitHub's alerts, as the callouts that they are read into. */
const ALERT_EMOJIS: Record<string, string> = {
  NOTE: '\u2139\ufe0f',
  TIP: '💡',
  IMPORTANT: '🟣',
  WARNING: '\u26a0\ufe0f',
  CAUTION: '🔴',
}
const ALERT_MARKER = /^\s*\[!(NOTE|TIP|IMPORTANT|WARNING|CAUTION)\](?:[ \t\n]+|$)/

export function readAlertMarker(text: string): { emoji: string; length: number } | undefined {
  const match = ALERT_MARKER.exec(text)
  return match ? { emoji: ALERT_EMOJIS[match[1]!]!, length: match[0].length } : undefined
}

/** The alert that is read as a callout with this emoji. */
export function alertMarkerFor(emoji: unknown): string | undefined {
  const kind = Object.keys(ALERT_EMOJIS).find(kind => ALERT_EMOJIS[kind] === emoji)
  return kind && `[!${kind}]`
}

/**
 * A callout's text lives in its children, and it always has one to type in. Other blocks pass unchanged; what needs no
 * change stays the same object.
 */
export function normalizeCallouts(blocks: BlockRecord[], make: BlockMaker): BlockRecord[] {
  return blocks.map(block => {
    let children = block.children?.length ? normalizeCallouts(block.children, make) : (block.children ?? [])
    if (block.type !== 'callout') {
      const isUnchanged = children.every((child, index) => child === block.children[index])
      return isUnchanged ? block : { ...block, children }
    }
    const ownText = toInlineItems(block.content)
    if (ownText.length > 0) children = [make('paragraph', {}, ownText), ...children]
    if (children.length === 0) children = [make('paragraph', {}, [])]
    return { ...block, content: undefined, children }
  })
}
