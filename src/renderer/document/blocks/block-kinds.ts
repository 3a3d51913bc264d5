import type { BlockType } from '../../../shared/document/index.ts'
import type { Versions } from '../../../shared/merge-lists.ts'
import type { ReaderContext } from '../markdown/reader-context.ts'
import type { BlockRecord } from './block-record.ts'
import { readFencePayload, writeFencePayload } from './fence-payload.ts'
import type { LinkPreviewProps } from './link-preview.ts'
import { LINK_PREVIEW_LANGUAGE, parseLinkPreviewJson, writeLinkPreviewJson } from './link-preview.ts'
import { type FencedMediaType, MEDIA_FENCES, readMediaFence, writeMediaFence } from './media-fences.ts'
import { canonicalMultiTableText, MULTI_TABLE_LANGUAGE, mergeMultiTableTexts } from './multi-table-text.ts'

/** How a block is stored that Markdown has no form for: as a code block of a language of its own. */
export interface Fence {
  language: string
  /** Whether the blocks in it are stored with it. Otherwise they follow it. */
  holdsBlocks?: boolean
  /** Nothing for a text that is no such block: it stays the code block that it looks like. */
  read: (text: string, context: Pick<ReaderContext, 'make' | 'source'>) => BlockRecord | undefined
  write: (block: BlockRecord) => string
  /** Puts together what two people have made of one such text, or answers nothing. Without it both blocks stay. */
  merge?: (versions: Versions<string>) => string | undefined
}

/** What a block of a document is. Its view stands in the schema. */
interface BlockKind {
  /** Whether it lies on a ground of its own, which would cover the tint of what is selected. */
  hasGround: boolean
  /** What its menu calls it. */
  label: string
  /** `markdown` for what Markdown has a form for: the reader and the writer know that. */
  stored: Fence | 'markdown'
}

const wholeFence = (type: BlockType, language: string): Fence => ({
  holdsBlocks: true,
  language,
  read: (text, { make, source }) => readFencePayload(text, type, source, make),
  write: writeFencePayload,
})

const mediaFence = (type: FencedMediaType): Fence => ({
  language: MEDIA_FENCES[type],
  read(text, { make }) {
    const props = readMediaFence(type, text)
    return props && make(type, props)
  },
  write: ({ props }) => writeMediaFence(type, props),
})

const linkPreviewFence: Fence = {
  language: LINK_PREVIEW_LANGUAGE,
  read(text, { make }) {
    const props = parseLinkPreviewJson(text)
    return props && make('linkPreview', { ...props })
  },
  write: ({ props }) => writeLinkPreviewJson(props as unknown as LinkPreviewProps),
}

const multiTableFence: Fence = {
  language: MULTI_TABLE_LANGUAGE,
  merge: mergeMultiTableTexts,
  read: (text, { make }) => make('multiTable', { document: canonicalMultiTableText(text) }),
  write: ({ props }) => String(props.document),
}

const KINDS = {
  audio: { hasGround: true, label: 'audio', stored: mediaFence('audio') },
  bulletListItem: { hasGround: false, label: 'Bulleted list', stored: 'markdown' },
  callout: { hasGround: true, label: 'Callout', stored: wholeFence('callout', 'callout') },
  checkListItem: { hasGround: false, label: 'To-do list', stored: 'markdown' },
  codeBlock: { hasGround: true, label: 'Code', stored: 'markdown' },
  divider: { hasGround: false, label: 'Divider', stored: 'markdown' },
  file: { hasGround: true, label: 'File', stored: mediaFence('file') },
  heading: { hasGround: false, label: 'Heading', stored: 'markdown' },
  image: { hasGround: true, label: 'Image', stored: 'markdown' },
  linkPreview: { hasGround: true, label: 'Link preview', stored: linkPreviewFence },
  multiTable: { hasGround: true, label: 'Database', stored: multiTableFence },
  numberedListItem: { hasGround: false, label: 'Numbered list', stored: 'markdown' },
  paragraph: { hasGround: false, label: 'Text', stored: 'markdown' },
  pdf: { hasGround: true, label: 'PDF', stored: mediaFence('pdf') },
  quote: { hasGround: false, label: 'Quote', stored: 'markdown' },
  table: { hasGround: true, label: 'Table', stored: 'markdown' },
  toggleListItem: { hasGround: false, label: 'Toggle', stored: wholeFence('toggleListItem', 'toggle') },
  video: { hasGround: true, label: 'Video', stored: mediaFence('video') },
} as const satisfies Record<BlockType, BlockKind>

/** Those that the Markdown writer has to know. */
export type MarkdownBlockType = {
  [Type in BlockType]: (typeof KINDS)[Type]['stored'] extends 'markdown' ? Type : never
}[BlockType]

export const BLOCK_KINDS: Readonly<Record<BlockType, BlockKind>> = KINDS

export function isBlockType(type: unknown): type is BlockType {
  return typeof type === 'string' && Object.hasOwn(KINDS, type)
}

export function fenceOf(type: unknown): Fence | undefined {
  const stored = isBlockType(type) ? BLOCK_KINDS[type].stored : 'markdown'
  return stored === 'markdown' ? undefined : stored
}

const FENCES = new Map(
  Object.keys(KINDS).flatMap(type => {
    const fence = fenceOf(type)
    return fence ? [[fence.language, fence] as const] : []
  }),
)

export const fenceOfLanguage = (language: string): Fence | undefined => FENCES.get(language)
