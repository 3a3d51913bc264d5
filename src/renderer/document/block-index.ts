import { isNodeBlock, nodeToBlock } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import type { DocumentEditor } from './document-schema.ts'

/**
 * The kit reads a document from its beginning for every block that it looks up, and it looks up every block that it
 * draws: a long document took minutes to open. One reading serves all look-ups until the document changes.
 */
export function indexBlocks(editor: DocumentEditor): void {
  let indexed: Node | undefined
  let blocks = new Map<string, Node>()

  const indexOf = (document: Node) => {
    if (document === indexed) return blocks
    indexed = document
    blocks = new Map()
    document.descendants(node => {
      if (isNodeBlock(node) && !blocks.has(node.attrs.id)) blocks.set(node.attrs.id, node)
      return !node.isTextblock
    })
    return blocks
  }

  editor.getBlock = (block => {
    const id = typeof block === 'string' ? block : block.id
    return editor.transact(({ doc }) => {
      const node = indexOf(doc).get(id)
      return node && nodeToBlock(node, doc.type.schema)
    })
  }) as DocumentEditor['getBlock']
}

/** Where a block begins. */
export function blockPosition(document: Node, id: string): number | undefined {
  let found: number | undefined
  document.descendants((node, position) => {
    if (found === undefined && node.attrs.id === id && node.type.isInGroup('bnBlock')) found = position
    return found === undefined && !node.isTextblock
  })
  return found
}
