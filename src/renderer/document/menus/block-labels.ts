/*
 * Holds the wording of a block's menu: the name of a block, the ways to show a link, and prompts
 * about the current block.
 */
import { type DocumentBlock, isConvertibleBlock } from '../block-actions.ts'
import { BLOCK_KINDS } from '../blocks/block-kinds.ts'

/** What a block's menu calls it. */
export function blockLabel({ props, type }: Pick<DocumentBlock, 'props' | 'type'>): string {
  // Headings of every level share one type, so the level comes from the props: level 2 gives
  // "Heading 2".
  if (type === 'heading') return `Heading ${(props as { level: number }).level}`
  return BLOCK_KINDS[type].label
}

export const isTextLikeBlock = isConvertibleBlock

export const LINK_PREVIEW_STYLES = [
  { display: 'link', label: 'URL' },
  { display: 'mention', label: 'Mention' },
  { display: 'card', label: 'Bookmark' },
] as const

export const BLOCK_MENU_SKILLS = [
  { label: 'Improve writing', prompt: 'Improve the writing in the current block.' },
  { label: 'Proofread', prompt: 'Proofread the current block.' },
  { label: 'Explain', prompt: 'Explain the current block.' },
  { label: 'Expand', prompt: 'Expand the current block.' },
]
