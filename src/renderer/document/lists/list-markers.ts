/*
 * Shows the numbers of numbered list items as node decorations held in plugin state, apart from
 * the document's own content. When a transaction changes the document, the drawn markers are first
 * moved to their new positions. Unless it was a text change, each list group is then counted from
 * its beginning, but markers are compared and redrawn only from the change on. The input rules
 * work the other way: a typed marker becomes an item with a start value, if its style is the one
 * for the cursor's depth.
 */
import { createExtension } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { isListItemType } from '../blocks/document-defaults.ts'
import { changedRange, isTextChange } from '../changed-blocks.ts'
import {
  type ListMarkerStyle,
  listMarkerStyle,
  orderedListMarkerText,
  readAlphaMarker,
  readRomanMarker,
} from './marker-text.ts'

const key = new PluginKey<DecorationSet>('orderedListMarker')

/** From here on Roman numbers need more room than the column of markers has. */
const FIRST_WIDE_ROMAN = 14

function drawMarker(position: number, item: Node, number: number, depth: number): Decoration {
  const style = listMarkerStyle(depth)
  const marker = orderedListMarkerText(number, depth)
  const isWide = style === 'lower-roman' && number >= FIRST_WIDE_ROMAN
  const attributes = {
    'data-list-marker': marker,
    'data-list-marker-style': style,
    ...(isWide && { 'data-list-marker-offset': 'wide' }),
  }
  // The last argument is the decoration's spec, where updateMarkers later reads back what was
  // drawn.
  return Decoration.node(position, position + item.nodeSize, attributes, { depth, marker })
}

/** Brings the markers up to date from a change on, as far as its lists reach. */
function updateMarkers(drawn: DecorationSet, document: Node, from: number, to: number): DecorationSet {
  const added: Decoration[] = []
  const removed: Decoration[] = []

  const visitGroup = (group: Node, start: number, depth: number): void => {
    let number = 0
    let isInRun = false
    let position = start
    for (let index = 0; index < group.childCount; index++) {
      const block = group.child(index)
      const item = block.firstChild!
      const isItem = item.type.name === 'numberedListItem'
      const isBelow = position > to
      // Past the change, a block that is no numbered item ends the last run the change could have
      // renumbered.
      if (isBelow && !isItem) return
      const first = Number(item.attrs.start) > 0 ? Number(item.attrs.start) : 1
      // Only the first item of a run uses its start: after a 3 comes 4, whatever start that next
      // item has.
      if (isItem) number = isInRun ? number + 1 : first
      isInRun = isItem
      // Earlier blocks are counted but not compared, because the numbers after them depend on
      // theirs.
      if (position + block.nodeSize >= from) {
        const itemStart = position + 1
        const old = drawn.find(itemStart, itemStart + item.nodeSize, () => true)
        const marker = isItem ? orderedListMarkerText(number, depth) : undefined
        // Depth is compared too, since "i" is the ninth item at depth 1 and the first at depth 2.
        const isRight = old.length === 1 && old[0]!.spec.marker === marker && old[0]!.spec.depth === depth
        // If this number is unchanged, so are those that follow it in the run.
        if (isBelow && isRight) return
        if (!isRight) {
          removed.push(...old)
          if (isItem) added.push(drawMarker(itemStart, item, number, depth))
        }
        const nested = block.childCount > 1 && !isBelow ? block.lastChild! : undefined
        if (nested) {
          const nestedDepth = isListItemType(item.type.name) ? depth + 1 : depth
          // The nested group ends just before the block's closing token, and the last + 1 steps
          // inside it.
          visitGroup(nested, position + block.nodeSize - 1 - nested.nodeSize + 1, nestedDepth)
        }
      }
      position += block.nodeSize
    }
  }

  const top = document.firstChild
  if (top) visitGroup(top, 1, 0)
  const kept = removed.length > 0 ? drawn.remove(removed) : drawn
  return added.length > 0 ? kept.add(document, added) : kept
}

function followChange(transaction: Transaction, drawn: DecorationSet, before: EditorState): DecorationSet {
  if (!transaction.docChanged) return drawn
  // Mapping comes first, because updateMarkers looks up old markers by their positions in the new
  // document.
  const mapped = drawn.map(transaction.mapping, transaction.doc)
  if (isTextChange(transaction, before.doc)) return mapped
  const { from, to } = changedRange(transaction)
  return updateMarkers(mapped, transaction.doc, from, to)
}

const typingStyle = ({ selection: { $from } }: EditorState): ListMarkerStyle => {
  let groups = 0
  for (let depth = 0; depth <= $from.depth; depth++) {
    if ($from.node(depth).type.name === 'blockGroup') groups++
  }
  // A cursor inside a single group is at depth 0.
  return listMarkerStyle(groups - 1)
}

function markerRule(find: RegExp, style: ListMarkerStyle, read: (letters: string) => number | undefined) {
  return {
    find,
    replace: ({ editor, match }: { editor: { prosemirrorState: EditorState }; match: RegExpMatchArray }) => {
      const state = editor.prosemirrorState
      const value = read(match[1]!)
      const isHeading = state.selection.$from.parent.type.name === 'heading'
      // "i. " matches both rules, so depth decides: it starts at 9 at depth 1 and at 1 at depth 2.
      if (value === undefined || isHeading || typingStyle(state) !== style) return undefined
      return { type: 'numberedListItem', props: { start: value === 1 ? undefined : value } }
    },
  }
}

/** Numbered lists count 1., a. or i. by their depth, and start from such a marker when it is typed there. */
export const orderedListMarker = createExtension(() => ({
  key: 'orderedListMarker',
  inputRules: [
    markerRule(/^\s?([a-z]{1,2})\.\s$/, 'lower-alpha', readAlphaMarker),
    markerRule(/^\s?([ivxlcdm]+)\.\s$/, 'lower-roman', readRomanMarker),
  ],
  prosemirrorPlugins: [
    new Plugin<DecorationSet>({
      key,
      props: { decorations: state => key.getState(state) },
      state: {
        init: (_, { doc }) => updateMarkers(DecorationSet.empty, doc, 0, doc.content.size),
        apply: followChange,
      },
    }),
  ],
}))
