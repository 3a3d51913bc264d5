import { isPlaceholderDocumentTitle } from '../../../shared/document/index.ts'

/** Every document's first block is its title, a heading of level 1. These rules keep it so. */

/** As much of a block record as the rules look at; content may be text or a list of inline items. */
export interface TitledBlock {
  id?: string
  type?: string
  props?: Record<string, unknown>
  content?: unknown
  children?: unknown
}

const TITLE_HEADING = { type: 'heading', props: { level: 1 }, content: [] }

/** Links and formulas count as nothing in a title: other programs know it as plain text. */
function titleText({ content }: TitledBlock): string {
  if (typeof content === 'string') return content
  if (!Array.isArray(content)) return ''
  return content
    .map(item => (typeof item === 'string' ? item : typeof item?.text === 'string' ? item.text : ''))
    .join('')
}

export function isTitleHeading(block: TitledBlock | undefined): boolean {
  return block?.type === 'heading' && block.props?.level === 1
}

/** What is left of a heading that was typed without a text. */
export function isHashOnlyParagraph(block: TitledBlock | undefined): boolean {
  return block?.type === 'paragraph' && titleText(block) === '#'
}

function withoutLeadingHashes<Block extends TitledBlock>(blocks: readonly Block[]): Block[] {
  const start = blocks.findIndex(block => !isHashOnlyParagraph(block))
  return start === -1 ? [] : blocks.slice(start)
}

export function documentTitleOf(blocks: readonly TitledBlock[]): string {
  const [first] = blocks
  return first?.type === 'heading' ? titleText(first).trim() : ''
}

/** The title that a text brings along, unless it is one that was never chosen. */
export function adoptableLeadingTitle(blocks: readonly TitledBlock[]): string | undefined {
  const title = isTitleHeading(blocks[0]) ? documentTitleOf(blocks) : ''
  return isPlaceholderDocumentTitle(title) ? undefined : title
}

export interface AppendTitleRequest {
  appendedBlocks: readonly TitledBlock[]
  requestedTitle?: string
  /** The document has no title of its own yet. */
  titleAdoptable: boolean
}

export function resolveAppendTitle({ appendedBlocks, requestedTitle, titleAdoptable }: AppendTitleRequest): {
  dropsLeadingHeading: boolean
  title?: string
} {
  if (!titleAdoptable) return { dropsLeadingHeading: false }
  const candidate = adoptableLeadingTitle(appendedBlocks)
  const title = requestedTitle ?? candidate
  const dropsLeadingHeading = candidate !== undefined && candidate === title
  return title === undefined ? { dropsLeadingHeading } : { dropsLeadingHeading, title }
}

export function ensureDocumentTitleHeading<Block extends TitledBlock>(blocks: readonly Block[]): Block[] {
  const [first, ...rest] = blocks
  if (first?.type === 'heading') {
    const heading = isTitleHeading(first) ? first : { ...first, props: { ...first.props, level: 1 } }
    return [heading, ...(titleText(first).trim() === '' ? withoutLeadingHashes(rest) : rest)]
  }
  const title = structuredClone(TITLE_HEADING) as unknown as Block
  return isHashOnlyParagraph(first) ? [title, ...withoutLeadingHashes(rest)] : [title, ...blocks]
}

/** A leading heading of a lower level is the document's own text and stays below the title. */
export function setDocumentTitle<Block extends TitledBlock>(
  blocks: readonly Block[],
  title: string | readonly unknown[],
): Block[] {
  const [first] = blocks
  const hasTitle = isTitleHeading(first) || isHashOnlyParagraph(first)
  const titled = hasTitle ? blocks : [structuredClone(TITLE_HEADING) as unknown as Block, ...blocks]
  const [heading, ...rest] = ensureDocumentTitleHeading(titled)
  return [{ ...heading!, type: 'heading', props: { ...heading!.props, level: 1 }, content: title }, ...rest]
}
