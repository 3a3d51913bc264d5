import { changedPart } from '../../../shared/changed-part.ts'
import { isEqual } from '../../../shared/merge-lists.ts'
import type { BlockRecord, TableContentRecord } from '../blocks/block-record.ts'
import { isSpanningTable } from '../table/table-content.ts'

interface AnyBlock {
  content?: unknown
  id: string
  type?: unknown
}

/** A table's text, with what it was read as and how the editor holds it. */
interface WrittenTable<Shown> {
  blocks: BlockRecord[]
  shown: readonly Shown[]
  text: string
}

interface EditedTable {
  blocks: BlockRecord[]
  text: string
}

const gridOf = ({ content }: AnyBlock) => content as TableContentRecord

/**
 * Makes an edit in a table by its changed rows alone: `edit` is given a table of them and its head, since it would need a
 * second for all of a large one. Answers that part, too, which says as much of the edit as the whole.
 */
export function editRows<Shown extends AnyBlock>(
  { blocks, shown, text }: WrittenTable<Shown>,
  now: readonly Shown[],
  edit: (part: WrittenTable<Shown>, now: Shown[]) => EditedTable | undefined,
): (EditedTable & { part: EditedTable }) | undefined {
  const [stored] = blocks
  const [old, next] = [shown[0], now[0]]
  if (blocks.length > 1 || now.length > 1) return undefined
  if (stored?.type !== 'table' || old?.type !== 'table' || next?.type !== 'table') return undefined
  const [{ rows: oldRows, ...oldLook }, { rows: newRows, ...look }] = [gridOf(old), gridOf(next)]
  const isAlike = isEqual(oldLook, look) && ![old, next].some(table => isSpanningTable(gridOf(table)))
  const { headerRows = 0, rows } = gridOf(stored)
  // The first line is the header, and empty where the table has none. The second one tells of the columns.
  const lines = text.split('\n')
  if (!isAlike || lines.length !== 2 + rows.length - headerRows) return undefined

  const { end, oldEnd, start } = changedPart(oldRows.slice(headerRows), newRows.slice(headerRows), isEqual)
  const partOf = <Block extends AnyBlock>(table: Block, last: number): Block => {
    const { rows, ...grid } = gridOf(table)
    const taken = [...rows.slice(0, headerRows), ...rows.slice(headerRows + start, headerRows + last)]
    return { ...table, content: { ...grid, rows: taken } }
  }
  const part = edit(
    {
      blocks: [partOf(stored, oldEnd)],
      shown: [partOf(old, oldEnd)],
      text: [...lines.slice(0, 2), ...lines.slice(2 + start, 2 + oldEnd)].join('\n'),
    },
    [partOf(next, end)],
  )
  if (!part) return undefined
  const [header, columns, ...edited] = part.text.split('\n')
  const isHeadKept = columns === lines[1] && (headerRows > 0 || header === lines[0])
  if (!isHeadKept || edited.length !== end - start) return undefined
  const [table] = part.blocks
  const partRows = gridOf(table!).rows
  const content = {
    ...gridOf(stored),
    rows: [
      ...partRows.slice(0, headerRows),
      ...rows.slice(headerRows, headerRows + start),
      ...partRows.slice(headerRows),
      ...rows.slice(headerRows + oldEnd),
    ],
  }
  return {
    blocks: [{ ...table!, content }],
    part,
    text: [header, columns, ...lines.slice(2, 2 + start), ...edited, ...lines.slice(2 + oldEnd)].join('\n'),
  }
}
