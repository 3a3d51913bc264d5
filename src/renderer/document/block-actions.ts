import { NodeSelection } from 'prosemirror-state'
import { CellSelection, TableMap } from 'prosemirror-tables'
import type { DocumentEditor, PartialDocumentBlock } from './document-schema.ts'

/** What a document's menus do to blocks. Each acts on the selected blocks when the given one is among them. */

export type DocumentBlock = DocumentEditor['document'][number]

type TableContent = Extract<DocumentBlock, { type: 'table' }>['content']

export interface BlockConvertTarget {
  label: string
  props?: Record<string, boolean | number | string>
  type: string
}

export const BLOCK_CONVERT_TARGETS: readonly BlockConvertTarget[] = [
  { label: 'Text', type: 'paragraph' },
  { label: 'Heading 1', type: 'heading', props: { level: 1 } },
  { label: 'Heading 2', type: 'heading', props: { level: 2 } },
  { label: 'Heading 3', type: 'heading', props: { level: 3 } },
  { label: 'Bullet list', type: 'bulletListItem' },
  { label: 'Numbered list', type: 'numberedListItem' },
  { label: 'Todo list', type: 'checkListItem', props: { checked: false } },
  { label: 'Quote', type: 'quote' },
  { label: 'Code', type: 'codeBlock', props: { language: 'typescript' } },
]

const CONVERTIBLE_TYPES = new Set(BLOCK_CONVERT_TARGETS.map(({ type }) => type))

export function isConvertibleBlock({ type }: { type: string }): boolean {
  return CONVERTIBLE_TYPES.has(type)
}

/** The selected blocks when they include this one, else this one alone. */
export function blockActionTargets(editor: DocumentEditor, block: DocumentBlock): DocumentBlock[] {
  const selected = editor.getSelection()?.blocks ?? []
  return selected.some(({ id }) => id === block.id) ? selected : [block]
}

export function convertBlocks(
  editor: DocumentEditor,
  block: DocumentBlock,
  { props, type }: BlockConvertTarget,
): void {
  const targets = blockActionTargets(editor, block).filter(isConvertibleBlock)
  editor.transact(() => {
    for (const { id } of targets) editor.updateBlock(id, { props, type } as PartialDocumentBlock)
  })
}

function withoutIds({ id: _, ...block }: DocumentBlock): PartialDocumentBlock {
  return { ...block, children: block.children.map(withoutIds) } as PartialDocumentBlock
}

export function duplicateBlocks(editor: DocumentEditor, block: DocumentBlock): void {
  const targets = blockActionTargets(editor, block)
  editor.insertBlocks(targets.map(withoutIds), targets.at(-1)!, 'after')
}

export function copyBlocks(editor: DocumentEditor, block: DocumentBlock): void {
  if (blockActionTargets(editor, block).length === 1) selectBlockNode(editor, block.id)
  editor.focus()
  // The only way to copy as the user's own key would: the editor's listeners write what is selected.
  document.execCommand('copy')
}

function selectBlockNode(editor: DocumentEditor, id: string): void {
  editor.transact(transaction => {
    const position = blockPosition(transaction.doc, id)
    if (position !== undefined) transaction.setSelection(NodeSelection.create(transaction.doc, position))
  })
}

/** Where a block begins. */
export function blockPosition(document: DocumentNode, id: string): number | undefined {
  let found: number | undefined
  document.descendants((node, position) => {
    if (found === undefined && node.attrs.id === id && node.type.isInGroup('bnBlock')) found = position
    return found === undefined && !node.isTextblock
  })
  return found
}

type DocumentNode = DocumentEditor['prosemirrorState']['doc']

/** An empty line above or below, with the cursor in it. */
export function insertLineBeside(
  editor: DocumentEditor,
  block: DocumentBlock,
  side: 'after' | 'before',
): void {
  editor.transact(() => {
    const [line] = editor.insertBlocks([{ type: 'paragraph' }], block, side)
    editor.setTextCursorPosition(line!, 'start')
  })
}

/** The document's first block stays; a title loses its text. */
export function deleteBlocks(editor: DocumentEditor, block: DocumentBlock): void {
  const [first] = editor.document
  const targets = blockActionTargets(editor, block)
  const removed = targets.filter(({ id }) => id !== first?.id)
  editor.transact(() => {
    if (removed.length < targets.length && first?.type === 'heading') {
      editor.updateBlock(first, { content: [] })
    }
    editor.removeBlocks(removed)
  })
}

export function toggleTableHeader(editor: DocumentEditor, block: DocumentBlock, side: 'col' | 'row'): void {
  if (block.type !== 'table') return
  const name = side === 'row' ? 'headerRows' : 'headerCols'
  const content = { ...block.content, [name]: block.content[name] ? undefined : 1 }
  editor.transact(() => keepingCells(editor, block.id, () => updateTable(editor, block, content)))
}

/** Columns in their proportions as wide as the text, or by their content where nothing was measured. */
export function fitTableToWidth(
  editor: DocumentEditor,
  block: DocumentBlock,
  measured?: { available: number; columns: readonly number[] },
): void {
  if (block.type !== 'table') return
  const columnWidths = measured
    ? distributeColumnWidths(measured.columns, measured.available)
    : block.content.columnWidths.map(() => undefined)
  updateTable(editor, block, { ...block.content, columnWidths })
}

export function distributeColumnWidths(
  measured: readonly number[],
  available: number,
): (number | undefined)[] {
  const isWidth = (width: number) => Number.isFinite(width) && width > 0
  const valid = measured.filter(isWidth)
  if (!(available > 0) || valid.length === 0) return measured.map(() => undefined)
  const mean = valid.reduce((sum, width) => sum + width, 0) / valid.length
  const widths = measured.map(width => (isWidth(width) ? width : mean))
  const scale = available / widths.reduce((sum, width) => sum + width, 0)
  return widths.map(width => width * scale)
}

function updateTable(editor: DocumentEditor, { id }: DocumentBlock, content: TableContent): void {
  editor.updateBlock(id, { type: 'table', content } as PartialDocumentBlock)
}

/** A change of the whole table puts new cells in place of those that are selected. */
function keepingCells(editor: DocumentEditor, tableId: string, change: () => void): void {
  const tableAt = (document: DocumentNode) => {
    const start = blockPosition(document, tableId)
    const table = start === undefined ? undefined : document.nodeAt(start + 1)
    return table?.type.name === 'table' ? { map: TableMap.get(table), start: start! + 2 } : undefined
  }
  const cells = editor.transact(({ doc, selection }) => {
    const table = tableAt(doc)
    if (!table || !(selection instanceof CellSelection)) return undefined
    const { $anchorCell, $headCell } = selection
    if ($anchorCell.start(-1) !== table.start) return undefined
    return [$anchorCell, $headCell].map(({ pos }) => table.map.findCell(pos - table.start))
  })
  change()
  if (!cells) return
  editor.transact(transaction => {
    const table = tableAt(transaction.doc)
    if (!table) return
    const { height, map, width } = table.map
    const [anchor, head] = cells.map(({ left, top }) => {
      return table.start + map[Math.min(top, height - 1) * width + Math.min(left, width - 1)]!
    })
    transaction.setSelection(CellSelection.create(transaction.doc, anchor!, head))
  })
}
