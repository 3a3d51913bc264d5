/*
 * Gives Enter and Backspace their own meaning inside callouts and keeps callouts writable after
 * other edits. The key handler answers true when it has dealt with a key and false to pass it on.
 * Two plugins append to finished transactions: one puts an empty line into callouts left without
 * children, the other adds a line below blocks dragged into one. The drag plugin carries the ids
 * of the dragged blocks from the drop event to the transaction that follows.
 */
import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { Plugin, TextSelection } from 'prosemirror-state'
import { Mapping } from 'prosemirror-transform'
import { blocksIn, changedRange, isTextChange } from '../changed-blocks.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { keyExtension } from '../key-extension.ts'

/** An empty line inside a callout makes another one; only the last of several leads out. */
function addLine(editor: DocumentEditor): boolean {
  const { block, parentBlock } = editor.getTextCursorPosition()
  if (parentBlock?.type !== 'callout' || !Array.isArray(block.content) || block.content.length > 0)
    return false
  const { children } = parentBlock
  // In the last of several lines Enter is passed on. A sole empty line is last too, but gets a
  // second line first, so leaving takes one more Enter.
  if (children.length > 1 && children.at(-1)!.id === block.id) return false
  editor.transact(() => {
    const [line] = editor.insertBlocks([{ type: 'paragraph' }], block, 'after')
    editor.setTextCursorPosition(line!, 'start')
  })
  return true
}

/**
 * Works only with the cursor at the very start of a line directly in a callout. Another kind of
 * block turns into a paragraph first, and only the next Backspace joins or removes it.
 */
function removeBackwards(editor: DocumentEditor): boolean {
  const { selection } = editor.prosemirrorState
  const { block, nextBlock, parentBlock, prevBlock } = editor.getTextCursorPosition()
  if (!selection.empty || selection.$from.parentOffset > 0 || parentBlock?.type !== 'callout') return false
  // Lines nested in other lines are taken back as anywhere.
  if (block.type !== 'paragraph') {
    editor.updateBlock(block, { type: 'paragraph' })
    return true
  }
  if (block.content.length > 0 || block.children.length > 0) {
    if (prevBlock) joinWithPrevious(editor)
    // The key counts as dealt with even if nothing was joined, which keeps the first line inside
    // the callout.
    return true
  }
  editor.transact(() => {
    if (!prevBlock && !nextBlock) {
      // The sole line is empty here, so the whole callout goes with it.
      editor.removeBlocks([parentBlock])
      return
    }
    editor.removeBlocks([block])
    if (prevBlock) editor.setTextCursorPosition(prevBlock, 'end')
    else editor.setTextCursorPosition(nextBlock!, 'start')
  })
  return true
}

/** Adds the text to the one before it, where both are texts. */
function joinWithPrevious(editor: DocumentEditor): void {
  editor.transact(transaction => {
    const { $from } = transaction.selection
    // The cursor's parent is the text node; one level up is the container that holds it and any
    // nested blocks. The position before that container has the previous line's container as its
    // nodeBefore.
    const block = $from.node($from.depth - 1)
    const start = $from.before($from.depth - 1)
    const before = transaction.doc.resolve(start).nodeBefore
    const text = before?.firstChild
    // Nested blocks on either side, or a previous block without inline text, leave the document as
    // it is.
    if (block.childCount > 1 || before?.childCount !== 1 || !text?.inlineContent) return
    // The end of the text, and the two nodes around it that end there.
    transaction.delete(start - 2, $from.start()).scrollIntoView()
  })
}

/** A callout that lost what was in it gets a line to write in. */
const isHollow = ({ childCount, firstChild }: Node) => firstChild?.type.name === 'callout' && childCount === 1

/**
 * Any node will do as the argument, since only its schema is used.
 */
function emptyLine({ type: { schema } }: Node): Node {
  const { blockContainer, paragraph } = schema.nodes
  return blockContainer!.create(null, paragraph!.create())
}

export const calloutNestedEnter = keyExtension(
  'calloutNestedEnter',
  (editor, view, { altKey, ctrlKey, isComposing, key, metaKey, shiftKey }) => {
    // Keys with a modifier, and keys that belong to an input method's composition, are left to
    // others.
    if (altKey || ctrlKey || isComposing || metaKey || shiftKey || !view.editable) return false
    if (!(view.state.selection instanceof TextSelection) || !view.state.selection.empty) return false
    if (key === 'Enter') return addLine(editor)
    return key === 'Backspace' && removeBackwards(editor)
  },
  ['default', 'nodeSelectionKeyboard'],
)

export const calloutContentRecovery = createExtension(() => ({
  key: 'calloutContentRecovery',
  prosemirrorPlugins: [
    new Plugin({
      appendTransaction(transactions, before, { doc, tr }) {
        const changes = transactions.filter(({ docChanged }) => docChanged)
        if (changes.length === 0 || (changes.length === 1 && isTextChange(changes[0]!, before.doc)))
          return null
        // Joins the steps of all the changes into one mapping, so that the range covers everything
        // they touched.
        const mapping = new Mapping(changes.flatMap(change => change.mapping.maps))
        const { from, to } = changedRange({ doc, mapping })
        const hollow = blocksIn(doc, from, to).filter(({ node }) => isHollow(node))
        // Goes from the last to the first, so that an insertion doesn't shift the positions still
        // to come.
        for (const { node, position } of hollow.toReversed()) {
          const group = doc.type.schema.nodes.blockGroup!.create(null, emptyLine(node))
          // One before the container's end is inside it, right behind the callout node. The
          // container then has two children and is no longer hollow, so the next round finds
          // nothing to add.
          tr.insert(position + node.nodeSize - 1, group)
        }
        const [first] = hollow
        if (!first) return null
        // For a container at 10 of size 3 the group goes in at 12 and its line opens at 13; 14 is
        // inside that line, and the nearest text position is 15.
        return tr.setSelection(TextSelection.near(tr.doc.resolve(first.position + first.node.nodeSize + 1)))
      },
    }),
  ],
}))

/** After blocks were dragged into a callout, writing goes on in a new line below them. */
export const calloutDropTrailingParagraph = createExtension(
  ({ editor: anyEditor }: { editor: BlockNoteEditor }) => {
    const editor = anyEditor as unknown as DocumentEditor
    // Filled by handleDrop, which runs before the drop's transaction, and emptied by the first
    // drop transaction that reads it, so a line is added once.
    let dropped = new Set<string>()
    return {
      key: 'calloutDropTrailingParagraph',
      prosemirrorPlugins: [
        new Plugin({
          appendTransaction(transactions, _before, { doc, tr }) {
            if (dropped.size === 0 || !transactions.some(one => one.getMeta('uiEvent') === 'drop'))
              return null
            const ids = dropped
            dropped = new Set()
            let end = 0
            // Finds the furthest end among the dropped blocks that now lie directly in a callout.
            // It stays 0 if they landed elsewhere, and then nothing is added.
            doc.descendants((node, position, parent) => {
              const isInCallout =
                parent?.type.name === 'blockGroup' &&
                doc.resolve(position).node(-1).firstChild?.type.name === 'callout'
              if (isInCallout && ids.has(node.attrs.id)) end = Math.max(end, position + node.nodeSize)
              return !node.isTextblock
            })
            if (end === 0) return null
            // The handle takes the keyboard from the text when it is let go.
            setTimeout(() => editor.focus(), 50)
            tr.insert(end, emptyLine(doc))
            return tr.setSelection(TextSelection.near(tr.doc.resolve(end + 1)))
          },
          props: {
            handleDrop(_view, _event, slice, isMoved) {
              dropped = new Set()
              // Only moved blocks are noted; a dragged copy gets no line.
              if (!isMoved) return false
              slice.content.descendants(node => {
                if (node.type.name === 'blockContainer') dropped.add(node.attrs.id)
                // Goes into groups but not into containers, so just the outermost dragged blocks
                // are noted, not those nested in them.
                return node.type.name === 'blockGroup'
              })
              // False lets the editor carry out the drop itself.
              return false
            },
          },
        }),
      ],
    }
  },
)
