import { type DocumentBlock, isConvertibleBlock } from '../block-actions.ts'

const BLOCK_TYPE_LABELS: Readonly<Record<string, string>> = {
  bulletListItem: 'Bulleted list',
  callout: 'Callout',
  checkListItem: 'To-do list',
  codeBlock: 'Code',
  divider: 'Divider',
  file: 'File',
  image: 'Image',
  linkPreview: 'Link preview',
  multiTable: 'Database',
  numberedListItem: 'Numbered list',
  paragraph: 'Text',
  pdf: 'PDF',
  quote: 'Quote',
  table: 'Table',
  toggleListItem: 'Toggle',
  video: 'Video',
}

/** What a block's menu calls it. */
export function blockLabel({ props, type }: Pick<DocumentBlock, 'props' | 'type'>): string {
  if (type === 'heading') return `Heading ${(props as { level: number }).level}`
  return BLOCK_TYPE_LABELS[type] ?? type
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
