import type { Node } from 'prosemirror-model'
import { GAP, searchedText } from '../../surface/searched-text.ts'

export interface FoundPlace {
  from: number
  to: number
}

/** Each letter at its place from the beginning of the block. */
function textOf(block: Node): string {
  if (block.childCount === 1 && block.firstChild!.isText) return block.firstChild!.text!
  let text = ''
  block.descendants((node, place) => {
    if (node.isText) text = text.padEnd(place, GAP) + node.text
  })
  return text
}

/** Where a text stands in a document, whatever its letters look like and whether or not they are drawn. */
export function findPlaces(document: Node, query: string): FoundPlace[] {
  const wanted = searchedText(query)
  const found: FoundPlace[] = []
  if (!wanted) return found
  document.descendants((node, position) => {
    if (!node.isTextblock) return true
    const text = searchedText(textOf(node))
    for (let at = text.indexOf(wanted); at !== -1; at = text.indexOf(wanted, at + wanted.length)) {
      const from = position + 1 + at
      found.push({ from, to: from + wanted.length })
    }
    return false
  })
  return found
}
