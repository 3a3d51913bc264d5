import { type BlockNoteEditor, createExtension } from '@blocknote/core'
import { Fragment, type Node, Slice } from 'prosemirror-model'
import { NodeSelection, Plugin, Selection, type Transaction } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import type { DocumentEditor } from '../document-schema.ts'
import { deleteOverTable } from '../table/table-edges.ts'
import { type Cells, cellsOf, fillCells, isInCell, tableOf } from './copied-cells.ts'

/**
 * The one way into a text for whatever is pasted below the title: it takes the place of what is selected, and the cursor
 * stands behind it. Where a slice is open, its first and last words go on with the line that they are pasted in.
 */
export function placeCopied(editor: DocumentEditor, { content, openEnd, openStart }: Slice): void {
  const copied = new Slice(withWholeEdges(content), openStart, openEnd)
  const cells = cellsOf(copied)
  const table = cells && tableOf(cells, editor.pmSchema)
  const words = wordsOf(copied, cells)
  // The cursor may then stand beside the table. Undo takes it back with the rest.
  const deletion = table && !words ? editor.transact(deleteOverTable) : undefined
  const { selection } = editor.prosemirrorView.state
  const isOverCells = selection instanceof CellSelection
  const filling = isOverCells ? (table ?? words ?? linesOf(copied)) : words ? undefined : table
  if (filling && isInCell(selection)) {
    fillCells(editor, filling, deletion)
    return
  }
  const blocks = table ? new Slice(Fragment.from(table), 0, 0) : copied
  editor.transact(transaction => {
    clearSelected(transaction)
    const { $from } = transaction.selection
    const takesKind = $from.parent.type.name === 'paragraph' && $from.parent.content.size === 0
    if (isInCell(transaction.selection)) putWords(transaction, words ?? linesOf(copied))
    else if (words && !(takesKind && hasKind(copied))) putWords(transaction, words)
    else putBlocks(transaction, blocks)
    transaction.scrollIntoView().setMeta('paste', true)
    if (deletion) transaction.setMeta('appendedTransaction', deletion)
  })
}

/** The kit's own copies come this way, which it has read by then. */
export const pastedInPlace = createExtension(({ editor }: { editor: BlockNoteEditor }) => ({
  key: 'pastedInPlace',
  prosemirrorPlugins: [
    new Plugin({
      props: {
        handlePaste(_view, _event, slice) {
          if (slice.size > 0) placeCopied(editor as unknown as DocumentEditor, slice)
          return true
        },
      },
    }),
  ],
  runsBefore: ['default'],
}))

type Edge = 'firstChild' | 'lastChild'

/** The line of text that blocks begin or end with, and how deep it lies in them. */
function lineAt(blocks: Fragment, edge: Edge): { depth: number; line: Node } | undefined {
  let line = blocks[edge]
  for (let depth = 1; line; depth++) {
    if (line.isTextblock) return line.type.name === 'tableParagraph' ? undefined : { depth, line }
    // What is nested in a block stands behind its own words.
    line = line[edge]
  }
  return undefined
}

/** What is one piece of text, or the text of one cell, and goes on in the middle of a line. */
function wordsOf({ content, openEnd, openStart }: Slice, cells?: Cells): Fragment | undefined {
  if (cells) {
    const isOne = cells.width === 1 && cells.height === 1
    return isOne ? cells.rows[0]!.firstChild!.firstChild!.content : undefined
  }
  if (content.firstChild!.isInline) return content
  const [first, last] = [lineAt(content, 'firstChild'), lineAt(content, 'lastChild')]
  const isOpen = first && openStart >= first.depth && openEnd >= first.depth
  return isOpen && first.line === last?.line ? first.line.content : undefined
}

/** It comes as a heading or an item, and makes one of an empty line. */
function hasKind({ content }: Slice): boolean {
  const line = lineAt(content, 'firstChild')?.line
  return line !== undefined && line.type.name !== 'paragraph'
}

/** For a cell, which holds no blocks. */
function linesOf({ content }: Slice): Fragment {
  let words = Fragment.empty
  content.descendants(node => {
    if (!node.isTextblock) return true
    const { hardBreak } = node.type.schema.nodes
    words = words.append(words.size > 0 ? Fragment.from(hardBreak!.create()) : words).append(node.content)
    return false
  })
  return words
}

function putWords(transaction: Transaction, words: Fragment): void {
  transaction.replaceSelection(new Slice(words, 0, 0))
}

/** A picture that is selected leaves an empty line. */
export function clearSelected(transaction: Transaction): void {
  const { doc, selection } = transaction
  if (!(selection instanceof NodeSelection) || selection.node.isInline) {
    if (!deleteOverTable(transaction)) transaction.deleteSelection()
    return
  }
  const { from, node, to } = selection
  if (node.type.name === 'blockContainer') {
    // “Copy” in its menu has selected it, and nobody pastes a block over itself.
    standBelow(transaction, to)
    return
  }
  transaction.replaceWith(from, to, doc.type.schema.nodes.paragraph!.create())
  transaction.setSelection(Selection.near(transaction.doc.resolve(from + 1)))
}

/** A selection may end within a table, and leave cells without their text. */
function withWholeEdges(blocks: Fragment): Fragment {
  const whole = (node: Node): Node =>
    node.isLeaf || node.isTextblock
      ? node
      : (node.type.createAndFill(node.attrs, withWholeEdges(node.content), node.marks) ?? node)
  const last = blocks.childCount - 1
  if (last < 0) return blocks
  const first = blocks.replaceChild(0, whole(blocks.firstChild!))
  return last === 0 ? first : first.replaceChild(last, whole(blocks.lastChild!))
}

/** The blocks of a slice, and how far it is open, counted from them. */
function blocksOf({ content, openEnd, openStart }: Slice): Slice {
  const { firstChild } = content
  if (firstChild!.type.name === 'blockGroup')
    return new Slice(firstChild!.content, openStart - 1, openEnd - 1)
  if (firstChild!.type.name === 'blockContainer') return new Slice(content, openStart, openEnd)
  const { blockContainer } = firstChild!.type.schema.nodes
  return new Slice(Fragment.fromArray(content.content.map(node => blockContainer!.create(null, node))), 0, 0)
}

function putBlocks(transaction: Transaction, copied: Slice): void {
  const { content, openEnd, openStart } = blocksOf(copied)
  const [first, last] = [lineAt(content, 'firstChild'), lineAt(content, 'lastChild')]
  const { $from } = transaction.selection
  const hasWordsBefore = $from.parentOffset > 0
  const hasRest = $from.parentOffset < $from.parent.content.size
  const hasNested = $from.node(-1).childCount > 1
  // Whole lines end where the next one begins. That one is left out, or the line that they are pasted above would be one of
  // its kind, and the first of them one of the kind that stood there.
  const areWholeLines =
    content.childCount > 1 && first?.depth === 2 && last?.depth === 2 && last.line.content.size === 0
  if (areWholeLines && openEnd >= last.depth && !hasWordsBefore && hasRest) {
    transaction.insert($from.before(-1), content.cut(0, content.size - content.lastChild!.nodeSize))
    return
  }
  const goesOn = first && openStart >= first.depth && (hasWordsBefore || first.line.type.name === 'paragraph')
  // With nothing behind the cursor, it stands in the last line, and so does what is nested below.
  const leadsOn = last && (openEnd >= last.depth || !hasRest)
  const stepCount = transaction.steps.length
  transaction.replace(
    goesOn || hasWordsBefore ? $from.pos : $from.before(-1),
    $from.pos,
    new Slice(content, goesOn ? first.depth : 0, leadsOn ? last.depth : 0),
  )
  const replacement = transaction.mapping.slice(stepCount)
  if (leadsOn || hasRest || hasNested) {
    const end = replacement.map($from.pos)
    transaction.setSelection(Selection.near(transaction.doc.resolve(end)))
  } else {
    let end = 0
    replacement.maps.at(-1)!.forEach((_from, _to, _start, newEnd) => {
      end = newEnd
    })
    standBelow(transaction, end)
  }
}

/** Who has pasted a table or a picture goes on in an empty line below it. */
function standBelow(transaction: Transaction, end: number): void {
  const { doc } = transaction
  const $end = doc.resolve(end)
  const place = $end.parent.type.name === 'blockGroup' ? end : $end.after()
  const next = doc.nodeAt(place)
  const { blockContainer, paragraph } = doc.type.schema.nodes
  const isEmptyLine = next?.childCount === 1 && next.firstChild!.type === paragraph && next.textContent === ''
  if (!isEmptyLine) transaction.insert(place, blockContainer!.create(null, paragraph!.create()))
  transaction.setSelection(Selection.near(transaction.doc.resolve(place + 2)))
}
