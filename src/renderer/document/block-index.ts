import { isNodeBlock, nodeToBlock } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { changedPart } from '../../shared/changed-part.ts'
import type { DocumentEditor } from './document-schema.ts'

/**
 * The kit reads a document from its beginning for every block that it looks up, and it looks up every block that it
 * draws: a long document took minutes to open. Here a block is found by its id, and after a change only the blocks that
 * took the place of others are read again.
 */
export function indexBlocks(editor: DocumentEditor): void {
  const blocks = new Map<string, Node>()
  let outermost: readonly Node[] = []
  let read: Node | undefined
  /** A copy has the id of its original until it gets its own. */
  let hasTwins = false

  const visit = (nodes: readonly Node[], act: (id: string, block: Node) => void) => {
    for (const block of nodes) {
      act(block.attrs.id, block)
      block.descendants(node => {
        if (isNodeBlock(node)) act(node.attrs.id, node)
        return !node.isTextblock
      })
    }
  }

  const follow = (document: Node) => {
    if (document === read) return
    read = document
    if (hasTwins) {
      blocks.clear()
      outermost = []
      hasTwins = false
    }
    const now = document.firstChild?.children ?? []
    const { end, oldEnd, start } = changedPart(outermost, now)
    visit(outermost.slice(start, oldEnd), id => blocks.delete(id))
    visit(now.slice(start, end), (id, block) => {
      if (blocks.has(id)) hasTwins = true
      else blocks.set(id, block)
    })
    outermost = now
  }

  editor.getBlock = (block => {
    const id = typeof block === 'string' ? block : block.id
    return editor.transact(({ doc }) => {
      follow(doc)
      const node = blocks.get(id)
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
