/*
 * Draws web addresses in table cells as links by means of decorations, so that the document itself
 * holds no link mark. The plugin's state is the set of decorations: it is built from the whole
 * document once, and after that each change to the document has just the textblocks it touched
 * looked at again. The rest of the set is mapped to its new positions.
 */
import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { normalizeTypedUrl } from '../blocks/link-preview.ts'
import { changedRange } from '../changed-blocks.ts'

const key = new PluginKey<DecorationSet>('corvanaDocumentTableUrlDecorations')

/** A cell that holds nothing but a web address shows it as a link. Its text stays as it was written. */
function linkIn(cell: Node, position: number): Decoration | undefined {
  // Text with differing marks is split into several nodes, so an address that is partly bold, for
  // example, is not taken for one.
  const text = cell.childCount === 1 ? cell.firstChild! : undefined
  if (!text?.isText || text.marks.some(({ type }) => type.name === 'link' || type.name === 'code'))
    return undefined
  const address = text.text!.trim()
  const href = /^https?:\/\//i.test(address) ? normalizeTypedUrl(address) : null
  if (href === null) return undefined
  const start = position + 1 + text.text!.indexOf(address)
  return Decoration.inline(start, start + address.length, {
    'data-document-table-auto-link': '',
    'data-inline-content-type': 'link',
    href,
    nodeName: 'a',
    rel: 'noopener noreferrer nofollow',
    target: '_blank',
  })
}

function linksIn(document: Node, from: number, to: number): Decoration[] {
  const links: Decoration[] = []
  document.nodesBetween(from, to, (node, position) => {
    if (node.type.name === 'tableParagraph') {
      const link = linkIn(node, position)
      if (link) links.push(link)
    }
    // The text inside a textblock needs no visit, as linkIn looks at the whole cell.
    return !node.isTextblock
  })
  return links
}

function follow(transaction: Transaction, drawn: DecorationSet): DecorationSet {
  // A mere move of the cursor keeps the same set.
  if (!transaction.docChanged) return drawn
  const { doc, mapping } = transaction
  const changed = changedRange(transaction)
  // A link in a cell ends where its text does.
  let { from, to } = changed
  // Widened to whole textblocks, because one letter typed anywhere in a cell decides whether all
  // of it is still an address. The walk itself keeps to the range it was given.
  doc.nodesBetween(from, to, (node, position) => {
    if (node.isTextblock) {
      from = Math.min(from, position)
      to = Math.max(to, position + node.nodeSize)
    }
    return !node.isTextblock
  })
  const kept = drawn.map(mapping, doc)
  // Old links are looked up in the same widened range that is searched for new ones. With a
  // narrower one, a link could be drawn twice.
  const old = kept.find(from, to)
  const links = linksIn(doc, from, to)
  return old.length + links.length === 0 ? kept : kept.remove(old).add(doc, links)
}

export const documentTableLinks = () =>
  new Plugin<DecorationSet>({
    key,
    props: { decorations: state => key.getState(state) },
    state: {
      init: (_, { doc }) => DecorationSet.create(doc, linksIn(doc, 0, doc.content.size)),
      apply: follow,
    },
  })
