/*
 * Joins the text nodes under a root into one searchable string, looks for the query there, and
 * maps each match back to nodes and offsets.
 */
import { GAP, searchedText } from '../../surface/searched-text.ts'

const BLOCKS = 'p, li, pre, td, th, h1, h2, h3, h4, h5, h6, blockquote, summary, button, div'

/** Where a text stands in what is drawn, in its order. A word that is partly bold is still one word. */
export function findText(roots: Iterable<Element>, query: string): StaticRangeInit[] {
  const wanted = searchedText(query)
  return wanted ? [...roots].flatMap(root => findIn(root, wanted)) : []
}

function findIn(root: Element, wanted: string): StaticRangeInit[] {
  const pieces: { node: Node; start: number }[] = []
  let text = ''
  let block: Element | null | undefined
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const own = node.parentElement?.closest(BLOCKS)
    // The gap keeps a match from running from one block into the next.
    if (own !== block) text += GAP
    block = own
    pieces.push({ node, start: text.length })
    // Offsets in this string are handed back as offsets in the node, so `searchedText` has to keep
    // the length.
    text += searchedText(node.nodeValue ?? '')
  }

  const found: StaticRangeInit[] = []
  let piece = 0
  // `piece` only moves forward, so places must be asked for in rising order.
  const pointAt = (place: number) => {
    while (piece + 1 < pieces.length && pieces[piece + 1]!.start <= place) piece += 1
    const { node, start } = pieces[piece]!
    return [node, place - start] as const
  }
  // Going on after the whole match avoids overlaps; an empty `wanted` would never end.
  for (let at = text.indexOf(wanted); at !== -1; at = text.indexOf(wanted, at + wanted.length)) {
    const [startContainer, startOffset] = pointAt(at)
    // Looks up the last character, not the one after it, which may belong to the next node.
    const [endContainer, before] = pointAt(at + wanted.length - 1)
    found.push({ endContainer, endOffset: before + 1, startContainer, startOffset })
  }
  return found
}
