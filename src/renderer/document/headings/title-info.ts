import type { Node } from 'prosemirror-model'
import type { Selection } from 'prosemirror-state'

export interface DocumentTitleInfo {
  /** After the whole block, with what is nested in it. */
  afterPos: number
  contentEnd: number
  contentStart: number
  id: string
  isHeading: boolean
  level: unknown
}

/** The block that a document begins with. */
export function documentTitleInfo(document: Node): DocumentTitleInfo | null {
  const block = document.firstChild?.firstChild
  const content = block?.firstChild
  if (!block || !content || typeof block.attrs.id !== 'string') return null
  // The document's group of blocks begins at 0, and its first block right inside.
  const position = 1
  return {
    afterPos: position + block.nodeSize,
    contentEnd: position + content.nodeSize,
    contentStart: position + 2,
    id: block.attrs.id,
    isHeading: content.type.name === 'heading',
    level: content.attrs.level,
  }
}

/** The title of a document that has one. */
export function titleOf(document: Node): DocumentTitleInfo | null {
  const info = documentTitleInfo(document)
  return info?.isHeading && info.level === 1 ? info : null
}

export function titleBlockEnd(document: Node): number | null {
  return titleOf(document)?.afterPos ?? null
}

export function isInTitle({ $from }: Selection): boolean {
  const title = titleOf($from.doc)
  return title !== null && $from.pos >= title.contentStart && $from.pos <= title.contentEnd
}
