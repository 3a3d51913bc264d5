/*
 * Grows the selection in steps at each press of the select-all key, and draws what is selected. A
 * press goes from the plugin's key handler to a list of steps worked out anew from the editor
 * state: the ranges around the cursor are tried from the inside out, then the body below the title
 * is added. Nothing is remembered between presses, as the current selection alone tells which step
 * comes next. The last step is a BodySelection, which the same plugin tints block by block and
 * deletes on its own terms. A separate plugin marks selected text by decoration.
 */
import { createExtension } from '@blocknote/core'
import type { Node, ResolvedPos } from 'prosemirror-model'
import {
  type EditorState,
  NodeSelection,
  Plugin,
  PluginKey,
  type Selection,
  TextSelection,
} from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { hasCommand } from '../../controls/system-keys.ts'
import { BLOCK_KINDS, isBlockType } from '../blocks/block-kinds.ts'
import { isFarBlock } from '../far-blocks.ts'
import { isInTitle, titleBlockEnd, titleOf } from '../headings/title-info.ts'
import { BodySelection } from './body-selection.ts'

interface Range {
  from: number
  to: number
}

/**
 * TextSelection.between looks for nearby text and may move its ends out of the range, so a result
 * that reaches beyond it is refused. Where no text can be selected, a range that spans exactly one
 * blockContainer falls back to its content node, which starts one position further in, after the
 * container's opening token.
 */
function selectionIn(document: Node, { from, to }: Range): Selection | undefined {
  const text = TextSelection.between(document.resolve(from), document.resolve(to))
  if (text instanceof TextSelection && !text.empty && text.from >= from && text.to <= to) return text
  const block = document.resolve(from).nodeAfter
  const isWholeBlock = block?.type.name === 'blockContainer' && from + block.nodeSize === to
  return isWholeBlock && NodeSelection.isSelectable(block.firstChild!)
    ? NodeSelection.create(document, from + 1)
    : undefined
}

/** What is around a place, the innermost first: its text, the content of its block, then the blocks around that. */
function rangesAround($place: ResolvedPos): Range[] {
  const ranges: Range[] = []
  // Depth 0 is the document itself and is left out. Text and block content give the range inside
  // their tokens, whole blocks the range with their tokens.
  for (let depth = $place.depth; depth > 0; depth--) {
    const { isTextblock, type } = $place.node(depth)
    if (isTextblock || type.isInGroup('blockContent')) {
      ranges.push({ from: $place.start(depth), to: $place.end(depth) })
    } else if (type.isInGroup('bnBlock')) {
      ranges.push({ from: $place.before(depth), to: $place.after(depth) })
    }
  }
  return ranges
}

/** Everything below the title. */
function bodyRange(document: Node): Range {
  // Both ends lie inside the outermost group: 1 is just after its opening token, and size - 1 just
  // before its closing one.
  return { from: titleBlockEnd(document) ?? 1, to: document.content.size - 1 }
}

function selectBody(document: Node, range: Range): Selection | undefined {
  const $from = document.resolve(range.from)
  const $to = document.resolve(range.to)
  // Without a block between the two places there is no step, so an empty body is never selected.
  return $from.sameParent($to) && $to.index() - $from.index() > 0 ? new BodySelection($from, $to) : undefined
}

const isSameRange = (one: Range, other: Range) => one.from === other.from && one.to === other.to

/** What the select-all key selects at first, and when it is pressed again. */
export function progressiveSelectAllSteps({ doc, selection }: EditorState): Selection[] {
  // Only the start of the selection counts, so a second press finds the same first step again and
  // can go past it.
  const ranges = rangesAround(selection.$from)
  const first = ranges.map(range => selectionIn(doc, range)).find(step => step && !step.empty)
  // From the title the key never goes on to the body.
  const body = isInTitle(selection) ? undefined : selectBody(doc, bodyRange(doc))
  const steps = [first, body].filter(step => step !== undefined)
  return steps.length === 2 && isSameRange(first!, body!) ? [body!] : steps
}

function tintBlocks({ doc, selection }: EditorState): DecorationSet | null {
  if (!(selection instanceof BodySelection)) return null
  const tints: Decoration[] = []
  doc.nodesBetween(selection.from, selection.to, (node, position) => {
    // Returning false also skips everything nested in the block.
    if (isFarBlock(node)) return false
    const end = position + node.nodeSize
    // nodesBetween also visits nodes that merely overlap the range, so a container must lie wholly
    // within it. Nested containers get a tint of their own.
    if (node.type.name === 'blockContainer' && position >= selection.from && end <= selection.to) {
      const type = node.firstChild!.type.name
      const ground = isBlockType(type) && BLOCK_KINDS[type].hasGround ? { 'data-has-ground': '' } : {}
      tints.push(Decoration.node(position, end, { class: 'corvana-body-select-all-block', ...ground }))
    }
    return !node.isTextblock
  })
  return DecorationSet.create(doc, tints)
}

/** The select-all key takes the text around the cursor, then the whole body, and never the title with it. */
export const progressiveSelectAll = createExtension(() => ({
  key: 'progressiveSelectAll',
  prosemirrorPlugins: [
    new Plugin({
      key: new PluginKey('progressiveSelectAll'),
      props: {
        decorations: tintBlocks,
        handleKeyDown(view, event) {
          const { altKey, key, shiftKey } = event
          if (
            view.state.selection instanceof BodySelection &&
            ['Backspace', 'Delete', 'Enter'].includes(key)
          ) {
            // The kit's own way leaves nothing to write on.
            view.dispatch(view.state.tr.deleteSelection().scrollIntoView())
            return true
          }
          // With caps lock on the key arrives as a capital A, hence the lower case.
          if (key.toLowerCase() !== 'a' || altKey || shiftKey || !hasCommand(event)) return false
          const { selection, tr } = view.state
          const steps = progressiveSelectAllSteps(view.state)
          // In an empty title the key is used up with nothing selected. Elsewhere it is left to
          // other handlers.
          if (steps.length === 0) return titleOf(view.state.doc) !== null && isInTitle(selection)
          // The next step must hold the whole selection and differ from it. With text at 10 to 20
          // and a body from 8 to 60, a cursor at 12 leads to 10 to 20, then to 8 to 60. A third
          // press finds no step but still counts as handled, so no other handler widens the
          // selection.
          const next = steps.find(
            step => step.from <= selection.from && step.to >= selection.to && !isSameRange(step, selection),
          )
          if (next) view.dispatch(tr.setSelection(next))
          return true
        },
      },
    }),
  ],
  runsBefore: ['default'],
}))

/** Selected text stays marked while a menu or another part of the window has the keyboard. */
export const persistentSelectionHighlight = createExtension(() => ({
  key: 'persistentSelectionHighlight',
  prosemirrorPlugins: [
    new Plugin({
      key: new PluginKey('persistentSelectionHighlight'),
      props: {
        decorations({ doc, selection }) {
          // A cursor, a selected node and a BodySelection get no mark here.
          if (!(selection instanceof TextSelection) || selection.empty) return null
          const { from, to } = selection
          const mark = Decoration.inline(from, to, { class: 'corvana-persistent-selection' })
          return DecorationSet.create(doc, [mark])
        },
      },
    }),
  ],
}))
