/*
 * Turns galleries stored as JSON text into plain image blocks, and dissolves column lists that
 * hold nothing but images. The text is checked completely before any picture is taken from it. The
 * walk goes through children first, so a gallery within a column is already images when its column
 * list is judged.
 */
import { isRecord } from '../../../shared/unknown-values.ts'

/** A row of pictures of an older form of documents. It is read into image blocks and never written. */
export interface GalleryDocument {
  columns: { block: { id?: string; props: Record<string, unknown>; type: 'image' }; width: number }[]
  version: 1
}

/**
 * Shared by all refused texts, so callers must not change it.
 */
const EMPTY_GALLERY: GalleryDocument = { columns: [], version: 1 }

export function readGalleryDocument(text: string): GalleryDocument {
  let stored: unknown
  try {
    stored = JSON.parse(text)
  } catch {
    return EMPTY_GALLERY
  }
  if (!isRecord(stored) || stored.version !== 1 || !Array.isArray(stored.columns)) return EMPTY_GALLERY
  const columns: GalleryDocument['columns'] = []
  for (const column of stored.columns) {
    // One bad column refuses the whole gallery, including the columns read before it.
    if (!isRecord(column) || !isRecord(column.block)) return EMPTY_GALLERY
    const { block, width } = column
    const { id, props, type } = block
    // JSON can still give Infinity, as 1e999 does, so being a number isn't enough.
    if (typeof width !== 'number' || !Number.isFinite(width) || width <= 0) return EMPTY_GALLERY
    if (type !== 'image' || !isRecord(props) || typeof props.url !== 'string') return EMPTY_GALLERY
    const hasId = typeof id === 'string' && id !== ''
    columns.push({ block: { ...(hasId && { id }), props: { ...props }, type }, width })
  }
  return { columns, version: 1 }
}

export function isGalleryBlock(
  value: unknown,
): value is { type: 'gallery'; props: { document: string } & Record<string, unknown> } {
  return (
    isRecord(value) &&
    value.type === 'gallery' &&
    isRecord(value.props) &&
    typeof value.props.document === 'string'
  )
}

/** Puts the pictures of galleries, and of columns that hold nothing else, in their place; at every depth. */
export function flattenGalleries<Block>(blocks: readonly Block[]): Block[] {
  return blocks.flatMap(block => {
    if (isGalleryBlock(block)) {
      return readGalleryDocument(block.props.document).columns.map(column => column.block as Block)
    }
    if (!isRecord(block) || !Array.isArray(block.children) || block.children.length === 0) {
      return isRecord(block) && block.type === 'columnList' ? [] : [block]
    }
    const children = flattenGalleries<unknown>(block.children)
    if (block.type === 'columnList') {
      const contents = children.flatMap(column =>
        isRecord(column) && Array.isArray(column.children) ? column.children : [],
      )
      // Columns with image a and a gallery of b and c leave a, b, c in a row. One paragraph among
      // them keeps the column list, while a list without contents disappears.
      if (contents.every(content => isRecord(content) && content.type === 'image')) return contents as Block[]
    }
    // Comparing the children alone would miss one lost at the end: [a, empty gallery] becomes [a],
    // and a still matches. An unchanged block stays the same object.
    const isUnchanged = children.every((child, index) => child === (block.children as unknown[])[index])
    return [
      isUnchanged && children.length === block.children.length ? block : ({ ...block, children } as Block),
    ]
  })
}
