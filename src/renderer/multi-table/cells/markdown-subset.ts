/** The little Markdown that text cells show: flat lists, and within a line pictures, links and bold words. */

export type MarkdownSubsetBlock =
  { type: 'paragraph'; text: string } | { type: 'ordered-list' | 'unordered-list'; items: string[] }

const UNORDERED_ITEM_PATTERN = /^\s*[-*]\s+(\S.*|\s)$/
const ORDERED_ITEM_PATTERN = /^\s*\d+[.)]\s+(\S.*|\s)$/

/** Every line stands for itself; a blank one only ends a list. */
export function parseMarkdownSubset(text: string): MarkdownSubsetBlock[] {
  const blocks: MarkdownSubsetBlock[] = []
  for (const line of text.split(/\r?\n/)) {
    const unordered = UNORDERED_ITEM_PATTERN.exec(line)?.[1]
    const item = unordered ?? ORDERED_ITEM_PATTERN.exec(line)?.[1]
    if (item === undefined) {
      blocks.push({ type: 'paragraph', text: line })
      continue
    }
    const type = unordered === undefined ? 'ordered-list' : 'unordered-list'
    const last = blocks.at(-1)
    if (last?.type === type) last.items.push(item)
    else blocks.push({ type, items: [item] })
  }
  return blocks.filter(block => block.type !== 'paragraph' || block.text.trim() !== '')
}

/** Lines that follow each other are drawn as one: a hundred long texts would need as many elements as they have lines. */
export function joinParagraphs(blocks: readonly MarkdownSubsetBlock[]): MarkdownSubsetBlock[] {
  const joined: MarkdownSubsetBlock[] = []
  for (const block of blocks) {
    const last = joined.at(-1)
    if (block.type === 'paragraph' && last?.type === 'paragraph') last.text += `\n${block.text}`
    else joined.push({ ...block })
  }
  return joined
}

export type InlineMarkdownPart =
  | { type: 'text' | 'bold'; text: string }
  | { type: 'image'; alt: string; url: string }
  | { type: 'link'; text: string; target: string; source: string }

// Within a line. A text full of brackets must not be read to its end from each of them.
const INLINE_MARKDOWN_PATTERN =
  /!\[([^[\]\n]*)\]\((https?:\/\/(?:(?!\]\()[^)\s])+)\)|\[([^[\]\n]+)\]\(((?:(?!\]\()[^)\s])+)\)|(\*\*|__)(.+?)\5/g

export function parseInlineMarkdown(text: string): InlineMarkdownPart[] {
  const parts: InlineMarkdownPart[] = []
  let end = 0
  for (const match of text.matchAll(INLINE_MARKDOWN_PATTERN)) {
    const [source, alt, url, label, target, , bold] = match
    if (match.index > end) parts.push({ type: 'text', text: text.slice(end, match.index) })
    if (url !== undefined) parts.push({ type: 'image', alt: alt ?? '', url })
    else if (target !== undefined) parts.push({ type: 'link', text: label!, target, source })
    else parts.push({ type: 'bold', text: bold! })
    end = match.index + source.length
  }
  if (end < text.length) parts.push({ type: 'text', text: text.slice(end) })
  return parts
}
