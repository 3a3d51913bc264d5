import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { AddMarkStep, RemoveMarkStep, ReplaceStep } from 'prosemirror-transform'

/**
 * Plugins that draw something beside blocks look only at what a change has touched: a long document is read through once,
 * when it opens.
 */

export interface PlacedBlock {
  node: Node
  position: number
}

/** What changed, in the new document, up to the edges of the blocks beside it. */
export function changedRange({ doc, mapping }: Pick<Transaction, 'doc' | 'mapping'>): {
  from: number
  to: number
} {
  let from = doc.content.size
  let to = 0
  for (const [index, map] of mapping.maps.entries()) {
    const later = mapping.slice(index + 1)
    map.forEach((_oldStart, _oldEnd, start, end) => {
      from = Math.min(from, later.map(start, -1))
      to = Math.max(to, later.map(end, 1))
    })
  }
  return from > to
    ? { from: 0, to: 0 }
    : { from: Math.max(0, from - 1), to: Math.min(doc.content.size, to + 1) }
}

/** Only letters and their looks changed, within texts that stay. */
export function isTextChange({ steps }: Transaction, before: Node): boolean {
  return (
    steps.length === 1 &&
    steps.every(step => {
      if (step instanceof AddMarkStep || step instanceof RemoveMarkStep) return true
      if (!(step instanceof ReplaceStep) || step.slice.openStart + step.slice.openEnd > 0) return false
      const from = before.resolve(step.from)
      const isInline = step.slice.content.firstChild?.isInline ?? true
      return isInline && from.parent.isTextblock && from.sameParent(before.resolve(step.to))
    })
  )
}

/** The blocks that a range touches, however deep. */
export function blocksIn(document: Node, from: number, to: number): PlacedBlock[] {
  const blocks: PlacedBlock[] = []
  document.nodesBetween(from, to, (node, position) => {
    if (node.type.name === 'blockContainer') blocks.push({ node, position })
    return !node.isTextblock
  })
  return blocks
}
