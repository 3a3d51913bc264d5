/*
 * Draws hints in empty blocks as ProseMirror decorations, from two plugins. The first keeps those
 * of lists in its state: it goes through the whole document once, then moves them along with each
 * change and looks again only at the changed range. The second works out the hint at the cursor
 * from the current state and keeps nothing.
 */
import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { blocksIn, changedRange } from './changed-blocks.ts'

const key = new PluginKey<DecorationSet>('documentPlaceholders')

/** These say what they are for as long as they are empty. */
const PLACEHOLDERS: Readonly<Record<string, string>> = {
  bulletListItem: 'List',
  checkListItem: 'To-do',
  numberedListItem: 'List',
  toggleListItem: 'Toggle',
}
const LINE_PLACEHOLDER = 'Type / to run a command'

/**
 * The text is in the spec as well as in the attribute, so that `update` can read it back and
 * compare.
 */
const placeholderAt = (position: number, content: Node, text: string): Decoration =>
  Decoration.node(position, position + content.nodeSize, { 'data-placeholder': text }, { placeholder: text })

/**
 * Expects `drawn` to be mapped to this document already, since it looks hints up by their present
 * positions.
 */
function update(drawn: DecorationSet, document: Node, from: number, to: number): DecorationSet {
  const added: Decoration[] = []
  const removed: Decoration[] = []
  for (const { node, position } of blocksIn(document, from, to)) {
    const content = node.firstChild!
    // The content begins one position inside its block: at 11 for a block at 10.
    const start = position + 1
    const isEmpty = content.isTextblock && content.content.size === 0
    const text = PLACEHOLDERS[content.type.name]
    const old = drawn.find(start, start + content.nodeSize)
    if (isEmpty && text) {
      // A hint that is right already stays as it is, so the set needn't change for it.
      if (old.length === 1 && old[0]!.spec.placeholder === text) continue
      added.push(placeholderAt(start, content, text))
    }
    removed.push(...old)
  }
  const kept = removed.length > 0 ? drawn.remove(removed) : drawn
  return added.length > 0 ? kept.add(document, added) : kept
}

function follow(transaction: Transaction, drawn: DecorationSet): DecorationSet {
  if (!transaction.docChanged) return drawn
  const { from, to } = changedRange(transaction)
  // Mapping comes first, or the old hints would be sought where they stood before the change.
  return update(drawn.map(transaction.mapping, transaction.doc), transaction.doc, from, to)
}

/** The empty line with the cursor tells how to insert something. */
function linePlaceholder({ doc, selection: { $from, empty } }: EditorState): DecorationSet | null {
  const { parent } = $from
  if (!empty || !parent.isTextblock || parent.content.size > 0) return null
  // Neither type is in PLACEHOLDERS, so no block gets two hints.
  if (parent.type.name !== 'paragraph' && parent.type.name !== 'quote') return null
  return DecorationSet.create(doc, [placeholderAt($from.before(), parent, LINE_PLACEHOLDER)])
}

/** The kit finds empty blocks with selectors that make every new block restyle the whole document. */
export const documentPlaceholders = createExtension(({ editor }: { editor: BlockNoteEditor }) => ({
  key: 'documentPlaceholders',
  prosemirrorPlugins: [
    new Plugin<DecorationSet>({
      key,
      props: { decorations: state => key.getState(state) },
      state: {
        init: (_, { doc }) => update(DecorationSet.empty, doc, 0, doc.content.size),
        apply: follow,
      },
    }),
    new Plugin({ props: { decorations: state => (editor.isEditable ? linePlaceholder(state) : null) } }),
  ],
}))
